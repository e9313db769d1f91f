/** "دقيقة" for 1, "دقيقتين" for 2, "5 دقائق" for 3 to 10, "11 دقيقة" for every other count. */
export function arabicCountPhrase(count: number, singular: string, dual: string, plural: string): string {
  if (count === 1) return singular
  if (count === 2) return dual
  return `${count} ${count >= 3 && count <= 10 ? plural : singular}`
}
