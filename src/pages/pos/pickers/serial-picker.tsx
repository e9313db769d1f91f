/*
 * Lets the cashier choose exactly as many serial numbers as a line sells, by ticking rows or by
 * scanning. SerialPicker is mounted only while the dialog is open, so each opening starts with a
 * fresh search and selection. Both ways of choosing end in pick, which writes the selection to the
 * state for drawing and to a ref for code that runs after a wait. confirm compares that ref with
 * the quantity, then hands the pieces out and closes.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { formatDate } from '#src/core/dates.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { serialAvailabilityApi } from '#src/domain/catalogue/availability.ts'
import type { SerialNumber } from '#src/domain/catalogue/stock-records.ts'
import { Modal } from '#src/ui/modal.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { EmptyState, LoadingBlock } from '#src/ui/states.tsx'
import { TickList } from '#src/ui/tick-rows.tsx'
import { TillButton } from '#src/ui/till-button.tsx'

export interface SerialPickerDialogProps {
  open: boolean
  onClose: () => void
  productId: string
  productName: string
  /** How many have to be ticked. */
  qty: number
  /** Pieces that are in the cart by their numbers: they begin ticked. */
  scanned?: readonly SerialNumber[]
  /** In the order in which they were ticked. */
  onPicked: (serials: SerialNumber[]) => void
}

/** Says which pieces a line sells. */
export const SerialPickerDialog = ({ open, ...rest }: SerialPickerDialogProps) =>
  open ? <SerialPicker {...rest} /> : null

/**
 * Keyed by the serial's id. A Map keeps the order of insertion, and that is the order of ticking
 * which onPicked promises.
 */
type Picked = ReadonlyMap<string, SerialNumber>

function SerialPicker(props: Omit<SerialPickerDialogProps, 'open'>) {
  const { onClose, productId, productName, qty, scanned = [], onPicked } = props
  const api = useApi()
  const [search, setSearch] = useState('')
  // Read once, at mounting: two scanned for a quantity of three begin ticked, while three for a
  // quantity of two begin with none.
  const [picked, setPicked] = useState<Picked>(
    // Of more than are still wanted, the cashier says which stay.
    () => new Map(scanned.length > qty ? [] : scanned.map((serial) => [serial.id, serial])),
  )
  // The next piece may be scanned before the answer for the last one has come.
  const latest = useRef(picked)
  const [refusal, setRefusal] = useState('')
  // The former list stays in view while the next search loads. The 'always' mode sends the query
  // even when the browser counts as offline, where it would else be paused.
  const {
    data: serials = [],
    error,
    isLoading,
  } = useQuery({
    queryKey: queryKeys.list('serial_numbers', { productId, search }),
    queryFn: () => serialAvailabilityApi.available(api, productId, search),
    placeholderData: keepPreviousData,
    networkMode: 'always',
  })

  // The one place that changes the selection: set without the ref, a scan still waiting for its
  // answer would build on an old selection and lose a piece.
  function pick(next: Picked): void {
    latest.current = next
    setPicked(next)
  }

  /** `ids` hold what was ticked before, then what is new. */
  function tick(ids: ReadonlySet<string>): void {
    const listed = new Map(serials.map((serial) => [serial.id, serial]))
    // Looks among the ticked first, because a piece ticked under an earlier search may not be in
    // the present list. An id found in neither is dropped.
    const next = [...ids].flatMap((id) => picked.get(id) ?? listed.get(id) ?? [])
    // With a quantity of 2 and two ticked, a third gives 3 > 2 on both sides and is refused. The
    // second comparison lets pieces be unticked even if more than the quantity were ticked.
    const isTooMany = next.length > qty && next.length > picked.size
    setRefusal(isTooMany ? `العدد المطلوب ${qty} فقط` : '')
    if (!isTooMany) pick(new Map(next.map((serial) => [serial.id, serial])))
  }

  /** A scanned serial is ticked, wherever it stands in the list. Once all are, one more Enter confirms. */
  async function tickScanned(code: string): Promise<void> {
    // Asks for this very code, since the list on screen may still belong to an earlier search. An
    // empty field asks nothing.
    const found = code ? await serialAvailabilityApi.available(api, productId, code) : []
    // Only the exact serial counts, whatever else the search brings.
    const scanned = found.find((serial) => serial.serial === code)
    // Read after the wait, so that it includes what was ticked in the meantime.
    const now = latest.current
    const isNew = scanned !== undefined && !now.has(scanned.id)
    // For a quantity of 2, the first two new serials are ticked and a third new one is refused.
    // With both ticked, Enter on an empty field or a serial already ticked confirms.
    if (now.size < qty && isNew) pick(new Map(now).set(scanned.id, scanned))
    else if (isNew) setRefusal(`العدد المطلوب ${qty} فقط`)
    else if (now.size === qty && (scanned || code === '')) confirm()
  }

  function confirm(): void {
    // From the ref and not from `picked`: tickScanned may call this from an earlier drawing, whose
    // state is out of date.
    const { current: chosen } = latest
    if (chosen.size === qty) {
      onPicked([...chosen.values()])
      onClose()
    } else {
      // Too few or too many: the dialog stays open with the selection as it was.
      setRefusal(`اختر ${qty} رقماً — المختار ${chosen.size}`)
    }
  }

  return (
    <Modal
      open
      onClose={onClose}
      title={`اختيار أرقام تسلسلية — ${productName}`}
      footer={
        <>
          <TillButton onClick={onClose}>إلغاء</TillButton>
          <TillButton
            variant="primary"
            disabled={serials.length === 0 && picked.size === 0}
            onClick={confirm}
          >
            تأكيد
          </TillButton>
        </>
      }
    >
      <div className="flex flex-col gap-3">
        <SearchInput
          autoFocus
          placeholder="ابحث برقم تسلسلي"
          value={search}
          onChange={setSearch}
          // The next scan takes the place of this one.
          onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.select()}
          onEnter={(code) => void tickScanned(code).catch(() => setRefusal('تعذّر تحميل الأرقام التسلسلية'))}
        />
        {isLoading && <LoadingBlock />}
        {error && <Notice kind="danger">تعذّر تحميل الأرقام التسلسلية</Notice>}
        {!isLoading && !error && (
          <div className="max-h-[40dvh] overflow-y-auto">
            <TickList
              label={`المطلوب ${qty} · المختار ${picked.size}`}
              rows={serials}
              rowKey={(serial) => serial.id}
              value={new Set(picked.keys())}
              onChange={tick}
              empty={
                <EmptyState
                  title="لا توجد أرقام متاحة لهذا الصنف"
                  hint="استلم أرقاماً من شاشة الأرقام التسلسلية"
                />
              }
            >
              {(serial) => (
                <span className="flex flex-wrap items-center justify-between gap-x-3">
                  <span className="num font-mono font-semibold">{serial.serial}</span>
                  {serial.warranty_until && (
                    <span className="text-secondary text-xs">
                      {`الضمان حتى ${formatDate(serial.warranty_until)}`}
                    </span>
                  )}
                </span>
              )}
            </TickList>
          </div>
        )}
        {refusal && <Notice kind="danger">{refusal}</Notice>}
      </div>
    </Modal>
  )
}
