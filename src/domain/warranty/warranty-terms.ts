/** The same day so many months later, or the last one of a shorter month. Half a month counts as a whole one. */
export function addMonthsClamped(date: Date, months: number): Date {
  const end = new Date(date)
  end.setDate(1)
  end.setMonth(end.getMonth() + Math.round(months))
  const lastDay = new Date(end.getFullYear(), end.getMonth() + 1, 0).getDate()
  end.setDate(Math.min(date.getDate(), lastDay))
  return end
}

/** The local day on which a warranty ends, `YYYY-MM-DD`. */
export function warrantyEndDate(soldAt: Date, months: number): string {
  const end = addMonthsClamped(soldAt, months)
  const twoDigits = (value: number) => String(value).padStart(2, '0')
  return `${end.getFullYear()}-${twoDigits(end.getMonth() + 1)}-${twoDigits(end.getDate())}`
}

/** What a sale says of its warranties, in `meta.warranty`: each product once. */
export interface WarrantyLine {
  product_id: string
  product_name: string
  months: number
}

export function parseWarrantyLines(value: unknown): WarrantyLine[] {
  return Array.isArray(value) ? value.filter(isWarrantyLine) : []
}

function isWarrantyLine(line: unknown): line is WarrantyLine {
  const { product_id, product_name, months } = Object(line) as Record<string, unknown>
  return (
    typeof product_id === 'string' &&
    typeof product_name === 'string' &&
    typeof months === 'number' &&
    months > 0 &&
    Number.isFinite(months)
  )
}
