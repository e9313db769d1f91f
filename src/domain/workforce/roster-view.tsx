import { ComplianceReport } from './compliance-report.tsx'
import { WeeklyRosterBoard } from './weekly-roster-board.tsx'

/** The staff's week, or how its days went: for every page that shows them. Its parts stand directly in the page. */
export const RosterView = ({ view }: { view: 'roster' | 'compliance' }) =>
  view === 'compliance' ? <ComplianceReport /> : <WeeklyRosterBoard />
