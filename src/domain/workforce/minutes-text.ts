/** `45 د`, `2 س` or `2 س 5 د`. */
export function minutesText(minutes: number): string {
  // Rounded before it is split, so 119.6 gives 2 hours, not 1 hour 60.
  const whole = Math.max(0, Math.round(minutes))
  const hours = Math.floor(whole / 60)
  const rest = whole % 60
  if (hours === 0) return `${rest} د`
  return rest > 0 ? `${hours} س ${rest} د` : `${hours} س`
}
