/**
 * In coins. Lifts what is stored a hair below its half: 1.005 is, and so are 15 percent of 14.50, or a sum of weights.
 * The tax authority rounds them up.
 */
const hair = 1e-6

/** Money as it is shown and paid: halves up, to the currency's decimals. */
export function roundMoney(amount: number, decimals = 2): number {
  const factor = 10 ** decimals
  return Math.round(amount * factor + hair) / factor
}

export const round2 = (amount: number): number => roundMoney(amount)

/** Amounts and quantities as they travel and are stored: four decimals. */
export const round4 = (amount: number): number => Math.round(amount * 10_000) / 10_000
