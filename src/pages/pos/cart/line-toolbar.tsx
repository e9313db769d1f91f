import { memo, useMemo } from 'react'
import { withEnglish } from '#src/core/language/language.ts'
import { formatQty } from '#src/core/numbers.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import { usePosFeatures } from '#src/domain/settings/pos-settings.ts'
import { ExtensionSlot } from '#src/extensions/slot-host.tsx'
import type { CartLineContext } from '#src/extensions/slots.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon, type IconProps } from '#src/ui/icon.tsx'
import { toast } from '#src/ui/toast.tsx'
import { posAddProductBridge } from '../layout/add-product-bridge.ts'
import { slotLineDetail } from '../layout/slot-lines.ts'
import type { LineActions } from './use-line-actions.ts'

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

const toolTones = {
  neutral: 'text-secondary hover:text-primary-ink',
  primary: 'text-primary-ink',
  success: 'border-success/30 bg-success-light text-primary-ink',
  warning: 'border-warning/40 bg-warning-light text-warning-ink',
  danger: 'text-danger hover:bg-danger-light',
}

interface ToolProps {
  icon: IconProps['name']
  label: string
  onClick: () => void
  tone?: keyof typeof toolTones
  touch: boolean
}

function Tool({ icon, label, onClick, tone = 'neutral', touch }: ToolProps) {
  return (
    <button
      type="button"
      onClick={onClick}
      className={classNames(
        'touch-target inline-flex flex-col items-center justify-center rounded-md border border-border bg-surface px-2 font-semibold text-2xs leading-4 transition-colors hover:border-accent-ink active:bg-accent-light',
        touch ? 'h-12 min-w-14' : 'h-10 min-w-12',
        toolTones[tone],
      )}
    >
      <Icon name={icon} size={touch ? 18 : 15} />
      {label}
    </button>
  )
}

function LineExtensions({ line, compact }: { line: CartLine; compact: boolean }) {
  const ctx = useMemo<CartLineContext>(
    () => ({
      line: slotLineDetail(line),
      compact,
      patchLine(patch) {
        const refusal = cartStore.getState().patchLine(line.lineId, patch)
        if (refusal) toast.error(refusal)
      },
      addProduct(productId, quantity) {
        const { addById } = posAddProductBridge.getState()
        if (addById) addById(productId, quantity)
        else toast.error('الإضافة غير متاحة الآن')
      },
    }),
    [line, compact],
  )
  return <ExtensionSlot name="pos.cartLine" ctx={ctx} />
}
