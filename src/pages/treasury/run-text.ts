import { toldTogether } from '#src/core/language/language.ts'
import type { DepreciationRunResult } from '#src/domain/accounting/fixed-assets.ts'

/** With how many months or assets were left out. */
export const runText = ({ skipped }: DepreciationRunResult, text: string): string =>
  toldTogether(text, skipped.length > 0 && `تُخطّي ${skipped.length}`)
