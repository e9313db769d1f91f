import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { newId } from '#src/core/new-id.ts'
import { useApi } from '#src/core/runtime.tsx'
import { zatcaService } from '#src/domain/einvoice/zatca-service.ts'
import { isQueryPending, QueryLoadState, queryDisplayError } from '#src/ui/query-state.tsx'
import { ErrorState } from '#src/ui/states.tsx'
import { showFailure } from './show-failure.ts'
import { ZatcaDocumentsCard } from './zatca-documents-card.tsx'
import { ZatcaStatusCard } from './zatca-status-card.tsx'
import { type UnitDraft, ZatcaUnitForm } from './zatca-unit-form.tsx'

/** Where the owner of a Saudi store connects it to the tax authority and watches its signed documents. */
export function ZatcaTab(typed: UnitDraft) {
  const api = useApi()
  // A key of its own each time: what is typed over a kept answer would undo what somebody else has saved since.
  const [opened] = useState(newId)
  const query = useQuery({
    queryKey: ['zatca', 'settings', opened],
    queryFn: async () => {
      const [summary, documents] = await Promise.all([
        zatcaService.statusSummary(api),
        zatcaService.listInvoices(api, { limit: 25 }),
      ])
      return { summary, documents }
    },
    gcTime: 0,
  })
  if (!query.data) {
    if (isQueryPending(query)) return <QueryLoadState q={query} full />
    return <ErrorState error={queryDisplayError(query)} onRetry={() => void query.refetch()} />
  }
  const { summary, documents } = query.data
  const reload = async () => {
    const { error } = await query.refetch()
    if (error) showFailure('تعذّر تحميل بيانات زاتكا')(error)
  }
  return (
    <div className="flex flex-col gap-4">
      <ZatcaStatusCard summary={summary} />
      <ZatcaUnitForm summary={summary} reload={reload} {...typed} />
      <ZatcaDocumentsCard
        rows={documents}
        pending={summary.counts.pending}
        loading={query.isRefetching}
        reload={reload}
      />
    </div>
  )
}
