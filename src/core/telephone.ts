import { normalizeDigits } from './numbers.ts'

/** What Arabic programs put round dates, amounts and telephone numbers, and nobody sees. */
export const directionMarks = /[\u200e\u200f\u202a-\u202e\u2066-\u2069\ufeff]/g

/**
 * What is kept of a telephone number: one that was copied out of a chat has signs that nobody sees, and Arabic phones write
 * digits of their own. The database does the same with every number that it is given (`app.telephone`).
 */
export const telephoneSigns = (typed: string): string =>
  normalizeDigits(typed.replace(directionMarks, '').replaceAll('\u00a0', ' '))
