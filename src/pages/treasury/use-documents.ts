import { useQuery, useQueryClient } from '@tanstack/react-query'
import type { ApiClient } from '#src/core/api-client.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { journalQueries } from '#src/domain/accounting/use-journal.ts'
import { isConnectivityError } from '#src/offline/failures.ts'
import type { OutboxKind, OutboxOp } from '#src/offline/outbox-op.ts'
import { useWaitingDocuments } from '#src/offline/use-waiting-documents.ts'
import { useOfflineState } from '#src/ui/query-state.tsx'

/** What changes with a voucher or an expense: its list, the ledger with all reports, what people owe, a drawer. */
export const documentQueries = [
  ['vouchers'],
  ['expenses'],
  ['customers'],
  ['suppliers'],
  ['shifts'],
  ...journalQueries,
]

interface Documents<Row, Params, Page> {
  name: 'vouchers' | 'expenses'
  kind: OutboxKind
  /** The filters and the page. */
  params: Params & { page: number }
  /** Those of the newest documents, which the device keeps for a time without a connection. */
  first: Params
  read: (api: ApiClient) => Promise<Page>
  queued: (op: OutboxOp) => Row
  matching: (rows: readonly Row[]) => readonly Row[]
}

/** A page of documents. Those that wait on this device come first, without a connection before those that it holds. */
export function useDocuments<Row extends { id: string }, Params extends object, Page extends { rows: Row[] }>(
  documents: Documents<Row, Params, Page>,
) {
  const { name, kind, params, first, read, queued, matching } = documents
  const api = useApi()
  const queries = useQueryClient()
  const meta = { list: JSON.stringify(first) }
  const query = useQuery({
    queryKey: queryKeys.list(name, params),
    queryFn: () => read(api),
    // Receipts never stand in for payments.
    placeholderData: (before, of) => (of?.meta?.list === meta.list ? before : undefined),
    meta,
  })
  const { blocked } = useOfflineState(query)
  const isCutOff = blocked || (query.data === undefined && isConnectivityError(query.error))
  const newest = isCutOff ? queries.getQueryData<Page>(queryKeys.list(name, first)) : undefined
  const page = isCutOff ? undefined : query.data

  const posted = isCutOff ? matching(newest?.rows ?? []) : page?.rows
  const known = new Set(posted?.map(({ id }) => id))
  const allWaiting = useWaitingDocuments(kind, documentQueries)
    .map(queued)
    .filter(({ id }) => !known.has(id))
  const waiting = matching(allWaiting)
  const waitingIds = new Set(allWaiting.map(({ id }) => id))
  return {
    // What the device holds stands for the answer, and is told to be old.
    query: newest
      ? { ...query, data: newest, error: null, isPending: false, isPlaceholderData: false }
      : query,
    rows: posted && (params.page === 0 ? [...waiting, ...posted] : posted),
    /** The server's answer; absent while only this device can be asked. */
    page,
    /** What counts beside the server's sums, and without a connection all that is known. */
    here: isCutOff ? [...waiting, ...(posted ?? [])] : waiting,
    /** The same, whatever the filter. */
    allHere: [...allWaiting, ...(newest?.rows ?? [])],
    isWaiting: ({ id }: Row) => waitingIds.has(id),
  }
}
