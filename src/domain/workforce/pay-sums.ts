interface PaidOut {
  paid: number
  advances: number
}

interface Extras {
  bonuses: number
  deductions: number
}

/** What has left the till for somebody's month. Whoever pays says what they knew of it. */
export const moneyOut = (pay: PaidOut | undefined): number => (pay?.paid ?? 0) + (pay?.advances ?? 0)

/** What somebody's movements add to the month beside salary and commission. */
export const extras = (pay: Extras | undefined): number => (pay?.bonuses ?? 0) - (pay?.deductions ?? 0)
