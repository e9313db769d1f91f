import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useSetting } from '#src/core/app-store.ts'
import { todayIso } from '#src/core/dates.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type JournalFilter, journalEntriesApi, type LedgerLinesQuery } from './journal.ts'

/** What `useAction` refreshes after any posting to the ledger: all reports are read again with it. */
export const journalQueries = [['journal_entries'], ['journal_entry_lines'], ['activity_log'], ['rpc']]

export function useJournalEntries(filter: JournalFilter, page: number, pageSize: number) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('journal_entries', { filter, page, pageSize }),
    queryFn: () => journalEntriesApi.list(api, { filter, limit: pageSize, offset: page * pageSize }),
    placeholderData: keepPreviousData,
  })
}

export function useEntryLines(entryId: string | null | undefined) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('journal_entry_lines', entryId),
    queryFn: () => journalEntriesApi.lines(api, entryId ?? ''),
    enabled: Boolean(entryId),
  })
}

export function useJournalEntry(id: string | null | undefined) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.one('journal_entries', id ?? ''),
    queryFn: () => journalEntriesApi.byId(api, id ?? ''),
    enabled: Boolean(id),
  })
}

export function useHasReversal(entryId: string | null | undefined) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('journal_entries', { reversalOf: entryId }),
    queryFn: () => journalEntriesApi.hasReversal(api, entryId ?? ''),
    enabled: Boolean(entryId),
  })
}

/** The entries that one document has posted, with their lines. */
export function useSourceEntries(sourceId: string) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('journal_entries', { source: sourceId }),
    queryFn: () => journalEntriesApi.bySource(api, sourceId),
  })
}

/** Whether the books take nothing of that day any more: for the field in which it is typed. */
export function useIsDateLocked(date: string): boolean {
  const api = useApi()
  const lockedUntil = useSetting('acct.lock_date')
  const { data: isInClosedPeriod } = useQuery({
    queryKey: queryKeys.list('fiscal_periods', { locked: date }),
    queryFn: () => journalEntriesApi.isDateLocked(api, date),
    enabled: date !== '',
    staleTime: 30_000,
  })
  return date !== '' && (date <= lockedUntil.slice(0, 10) || isInClosedPeriod === true)
}

export function useLedgerLines(query: LedgerLinesQuery) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('ledger_lines', query),
    queryFn: () => journalEntriesApi.ledgerLines(api, query),
    placeholderData: keepPreviousData,
  })
}

/** Why the books take nothing of a day that was typed; `isLocked` comes from `useIsDateLocked`. */
export function bookingDateFault(day: string, isLocked: boolean): string | null {
  if (!day) return 'اختر التاريخ'
  if (day > todayIso()) return 'لا يمكن الترحيل بتاريخ لاحق لتاريخ اليوم'
  return isLocked ? 'التاريخ يقع في فترة مالية مقفلة — اختر تاريخاً آخر' : null
}
