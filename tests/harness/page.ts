/*
 * Builds the page twice, the second time with the journeys' till.
 */
import { buildPage } from '../../scripts/page.ts'

export default function buildForJourneys(): void {
  buildPage()
  buildPage('tests/journeys/till')
}
