import { round4 } from '#src/core/rounding.ts'

/** Without the tiny rests that adding decimals leaves. */
export const sumOf = <Row>(rows: readonly Row[], amount: (row: Row) => number): number =>
  round4(rows.reduce((sum, row) => sum + amount(row), 0))
