import type { DepreciationRunResult } from '#src/domain/accounting/fixed-assets.ts'

/** With how many months or assets were left out. */
export const runText = ({ skipped }: DepreciationRunResult, text: string): string =>
  skipped.length > 0 ? `${text} — تُخطّي ${skipped.length}` : text
