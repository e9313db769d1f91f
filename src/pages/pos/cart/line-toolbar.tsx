/*
 * Draws the buttons for one cart line and passes each press on to the `actions` it is given. Steps
 * and removal go out with the line's id, while the other buttons call `ask` with a prompt kind and
 * the whole line, so whether a prompt opens is decided elsewhere. After the built-in buttons comes
 * a slot for extensions, whose context can patch this line in the cart store or add a product
 * through a bridge store. Refusals from either of these come up as a toast.
 */
import { memo, useMemo } from 'react'
import { withEnglish } from '#src/core/language/language.ts'
import { formatQty } from '#src/core/numbers.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import { usePosFeatures } from '#src/domain/settings/pos-settings.ts'
import { ExtensionSlot } from '#src/extensions/slot-host.tsx'
import type { CartLineContext } from '#src/extensions/slots.ts'
import { LineTool as Tool } from '#src/ui/line-tool.tsx'
import { toast } from '#src/ui/toast.tsx'
import { posAddProductBridge } from '../layout/add-product-bridge.ts'
import { slotLineDetail } from '../layout/slot-lines.ts'
import type { LineActions } from './use-line-actions.ts'

/**
 * `memo` compares these props one by one by identity, so the toolbar skips a redraw only while
 * `line` and `actions` stay the same objects.
 */
export interface LineToolbarProps {
  line: CartLine
  actions: LineActions
  /** Larger buttons, for fingers. */
  touch: boolean
  /** On a phone the card itself has the steps and the bin. */
  card?: boolean
  /** Little room for what extensions draw. */
  compact: boolean
}

/** Everything that can be done with the chosen line. */
export const LineToolbar = memo(function LineToolbar(props: LineToolbarProps) {
  const { line, actions, touch, card = false, compact } = props
  const { lineId, freeQty, batchPicks, serials, note } = line
  // Serials need both this setting and the line's own `trackSerial`, whereas the batch button
  // depends on the line alone.
  const features = usePosFeatures()
  return (
    <div role="toolbar" aria-label="خيارات البند" className="flex flex-wrap items-stretch gap-1">
      {!card && (
        <>
          <Tool
            icon="add"
            label={withEnglish('زيادة', 'More')}
            tone="primary"
            touch={touch}
            onClick={() => actions.step(lineId, 1)}
          />
          <Tool
            icon="remove"
            label={withEnglish('إنقاص', 'Less')}
            touch={touch}
            onClick={() => actions.step(lineId, -1)}
          />
        </>
      )}
      <Tool icon="numbers" label="كمية" touch={touch} onClick={() => actions.ask('qty', line)} />
      <Tool icon="sell" label="سعر" touch={touch} onClick={() => actions.ask('price', line)} />
      <Tool icon="discount" label="خصم" touch={touch} onClick={() => actions.ask('discount', line)} />
      <Tool
        icon="loyalty"
        label={freeQty > 0 ? `مجاني (${formatQty(freeQty)})` : 'مجاني'}
        tone={freeQty > 0 ? 'warning' : undefined}
        touch={touch}
        onClick={() => actions.ask('free', line)}
      />
      {line.trackBatch && (
        <Tool
          icon="layers"
          label={batchPicks.length > 0 ? `دفعات (${batchPicks.length})` : 'اختيار الدفعة'}
          tone={batchPicks.length > 0 ? 'success' : undefined}
          touch={touch}
          onClick={() => actions.ask('batches', line)}
        />
      )}
      {features.serials && line.trackSerial && (
        <Tool
          icon="qr_code"
          label={serials.length > 0 ? `سيريال (${serials.length})` : 'سيريال'}
          tone={serials.length > 0 ? 'success' : undefined}
          touch={touch}
          onClick={() => actions.ask('serials', line)}
        />
      )}
      <Tool
        icon="edit_note"
        label={note ? 'تعديل الملاحظة' : 'ملاحظة'}
        tone={note ? 'warning' : undefined}
        touch={touch}
        onClick={() => actions.ask('note', line)}
      />
      <LineExtensions line={line} compact={compact} />
      {!card && (
        <span className="ms-auto flex">
          <Tool
            icon="delete"
            label="حذف"
            tone="danger"
            touch={touch}
            onClick={() => actions.remove(lineId)}
          />
        </span>
      )}
    </div>
  )
})

function LineExtensions({ line, compact }: { line: CartLine; compact: boolean }) {
  // Keeps its identity until the line or `compact` changes, so a redraw for another reason hands
  // the slot the same context. Both callbacks belong to the line they were made for.
  const ctx = useMemo<CartLineContext>(
    () => ({
      line: slotLineDetail(line),
      compact,
      patchLine(patch) {
        // The store is read at the time of the call, and the line is named by its id, because its
        // place may have shifted since the context was made. A non-empty answer is the text of the
        // refusal.
        const refusal = cartStore.getState().patchLine(line.lineId, patch)
        if (refusal) toast.error(refusal)
      },
      addProduct(productId, quantity) {
        // Looked up anew at each call, since the bridge may hold no `addById` at that moment. Then
        // nothing is added and the cashier is told so.
        const { addById } = posAddProductBridge.getState()
        if (addById) addById(productId, quantity)
        else toast.error('الإضافة غير متاحة الآن')
      },
    }),
    [line, compact],
  )
  return <ExtensionSlot name="pos.cartLine" ctx={ctx} />
}
