/*
 * Decides at checkout whether the cart's prescription counts for this sale, and shares the outcome
 * with the checkout. The parts of bundles are looked up and weighed together with the cart's own
 * lines. A prescription that covers them gives its number, patient and doctor; without one, the
 * items that need it are named in a notice, which turns into a block when the store demands
 * prescriptions. A draft linked through the search becomes the cart's prescription, which is read
 * here again and goes through the same test.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { useApi } from '#src/core/runtime.tsx'
import { bundlePartIds } from '#src/domain/catalogue/bundles.ts'
import { rxBlockReason, rxRequirementMode } from '#src/domain/catalogue/medical.ts'
import { posProductLookup } from '#src/domain/catalogue/product-lookup.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { useSharedCheckoutValues } from '#src/extensions/use-checkout-values.ts'
import { Button } from '#src/ui/button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { QueryLoadState } from '#src/ui/query-state.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import {
  linkPrescription,
  prescriptionCoversCart,
  prescriptionOnlyLines,
  unlinkPrescription,
  useCartPrescription,
} from '../cart-prescription.ts'
import { isDispensable, type Prescription, prescriptionsService } from '../prescriptions.ts'

/** The prescription on which this sale is made, or what in the cart still needs one. */
export default function RxCheckoutExtra({ ctx }: SlotProps<'pos.checkoutExtra'>) {
  const api = useApi()
  const partIds = bundlePartIds(ctx.cart)
  const parts = useQuery({
    queryKey: ['pos-products', 'parts', partIds],
    queryFn: () => posProductLookup.byIds(api, partIds),
    enabled: partIds.length > 0,
    networkMode: 'always',
  })
  // What is inside a bundle is handed over like anything else.
  const cart = [
    ...ctx.cart,
    ...(parts.data ?? []).map(({ id, name, attrs }) => ({ productId: id, productName: name, attrs })),
  ]
  // The selector gives a plain boolean, so other changes to the settings leave this value as it
  // was.
  const isRequired = useAppStore(({ settings }) => rxRequirementMode(settings) === 'block')
  const mayLink = useHasPermission('prescriptions')
  const noted = useCartPrescription()
  // A prescription that does not cover the cart is treated as none at all: its number, patient and
  // doctor are not passed on, and the items are listed as still needing one.
  const rx = prescriptionCoversCart(noted, cart) ? noted : null
  const names = rx ? [] : prescriptionOnlyLines(cart).map(({ productName }) => productName)
  // Takes both the store's rule and at least one uncovered item. With two such items and no rule,
  // the reason stays null and the sale only carries a warning.
  const blocked = isRequired && names.length > 0 ? rxBlockReason(names) : null
  // Without a prescription the keys are still given, as null, and not left out. The patient, the
  // doctor and the block reason each stand in a group marked `yields`; the prescription's own
  // fields do not.
  const values = [
    {
      values: {
        prescription_id: rx?.rxId ?? null,
        rx_number: rx?.rxNumber ?? null,
        prescription_seen: rx?.seen ?? null,
      },
    },
    { values: { patient_id: rx?.patientId ?? null, patient_name: rx?.patientName ?? null }, yields: true },
    { values: { doctor_id: rx?.doctorId ?? null, doctor_name: rx?.doctorName ?? null }, yields: true },
    { values: { block_reason: blocked }, yields: true },
  ]
  // Until the parts have arrived the cart is judged without them, so the list of names may still
  // grow; `loading` tells the checkout so. With no parts the query is disabled and does not count
  // as loading. As a hook, this has to stay above the early returns.
  useSharedCheckoutValues(ctx, values, { loading: parts.isLoading, warns: names.length > 0 })

  // Takes the place of both the notice and the search. The button to unlink appears only for a
  // prescription marked `linked`.
  if (rx) {
    return (
      <div className="flex min-h-12 min-w-0 items-center gap-2 rounded-xl border border-success/35 bg-success-light px-4 py-1.5 text-sm">
        <Icon name="medication" size={18} className="text-success-ink" />
        <span className="shrink-0 font-semibold">{withEnglish('الوصفة', 'Prescription')}</span>
        <b className="num">{rx.rxNumber ?? '—'}</b>
        {rx.patientName && <Name className="min-w-0 text-secondary">{rx.patientName}</Name>}
        {rx.linked && (
          <Button size="sm" className="ms-auto" onClick={() => unlinkPrescription(rx)}>
            فكّ الربط
          </Button>
        )}
      </div>
    )
  }
  // No prescription counts and none is needed, so nothing is drawn, though the values above have
  // been shared.
  if (names.length === 0) return null
  return (
    <div className="flex flex-col gap-2">
      <Notice kind={blocked ? 'danger' : 'warning'}>
        {blocked ?? `تحتاج وصفة طبية: ${names.join('، ')}`}
      </Notice>
      {mayLink && <DraftSearch />}
    </div>
  )
}

function DraftSearch() {
  const api = useApi()
  const [text, setText] = useState('')
  // Spaces around the text neither start a search nor make a new cache entry.
  const wanted = text.trim()
  const query = useQuery({
    queryKey: ['prescriptions', { status: 'draft', search: wanted }],
    queryFn: () => prescriptionsService.drafts(api, wanted),
    enabled: wanted !== '',
    // What was found a minute ago may have been dispensed since.
    staleTime: 0,
    networkMode: 'always',
  })
  // Filtered again after the search, so the message for no matches also appears when drafts were
  // found but none can be dispensed.
  const drafts = (query.data ?? []).filter(isDispensable)

  // Clearing the text also hides the results and disables the query.
  function link(draft: Prescription): void {
    linkPrescription(draft)
    setText('')
  }

  return (
    <>
      <SearchInput
        value={text}
        onChange={setText}
        placeholder="ربط وصفة مسودة (رقم الوصفة أو المريض)"
        aria-label="ربط وصفة مسودة"
      />
      {wanted !== '' && (
        <div className="flex flex-col">
          {query.isPending && <QueryLoadState q={query} />}
          {query.error && !query.data && (
            <p role="alert" className="py-3 text-center text-danger text-sm">
              تعذّر تحميل الوصفات
            </p>
          )}
          {query.data && drafts.length === 0 && (
            <p className="py-3 text-center text-hint text-sm">لا وصفات مسودة مطابقة</p>
          )}
          {drafts.map((draft) => (
            <button
              key={draft.id}
              type="button"
              onClick={() => link(draft)}
              className="flex min-h-12 items-center gap-3 rounded-lg px-3 text-start text-sm -outline-offset-2 hover:bg-surface-variant"
            >
              <b className="num">{draft.rx_number}</b>
              <span className="flex min-w-0 flex-1">
                <Name>{draft.patient_name || '—'}</Name>
              </span>
              <span className="text-secondary text-xs">{`${draft.items.length} دواء`}</span>
            </button>
          ))}
        </div>
      )}
    </>
  )
}
