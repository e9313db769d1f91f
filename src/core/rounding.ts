/** Just enough to lift an amount that is stored a hair below its half, such as 1.005. */
const hair = 2 ** -52

/** Money as it is shown and paid: halves up, to the currency's decimals. */
export function roundMoney(amount: number, decimals = 2): number {
  const factor = 10 ** decimals
  return Math.round((amount + hair) * factor) / factor
}

export const round2 = (amount: number): number => roundMoney(amount)

/** Amounts and quantities as they travel and are stored: four decimals. */
export const round4 = (amount: number): number => Math.round(amount * 10_000) / 10_000
