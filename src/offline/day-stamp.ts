/** The device's own calendar day as it stands in provisional numbers: `250314`. */
export function dayStamp(time: number): string {
  const date = new Date(time)
  return [date.getFullYear() % 100, date.getMonth() + 1, date.getDate()]
    .map((part) => String(part).padStart(2, '0'))
    .join('')
}
