import { useMemo, useState } from 'react'
import type { PosLayout } from '#src/access/business-types.ts'
import { useMoney } from '#src/core/app-store.ts'
import { densityScale, type PosDensity } from '#src/core/device-prefs.ts'
import { ProductPicture } from '#src/domain/catalogue/product-picture.tsx'
import type { QuickKey } from '#src/domain/catalogue/quick-keys.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import { usePosProductsByIds } from '#src/domain/catalogue/use-catalogue.ts'
import { useQuickKeys } from '#src/domain/catalogue/use-quick-keys.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { isOut, outText } from '../catalogue/product-face.ts'
import { QuickKeysDialog } from './quick-keys-dialog.tsx'

export interface QuickKeysBarProps {
  layout: PosLayout
  density: PosDensity
  /** The screen is narrow. */
  touch: boolean
  onAdd: (product: PosProduct) => unknown
}

/** The store's pinned products: one press sells one. */
export function QuickKeysBar({ layout, density, touch, onAdd }: QuickKeysBarProps) {
  const { keys, canEdit } = useQuickKeys()
  const { data, isLoading } = usePosProductsByIds(keys.map((key) => key.product_id))
  const products = useMemo(() => new Map(data?.map((product) => [product.id, product])), [data])
  const [managing, setManaging] = useState(false)
  if (keys.length === 0) return null

  const scale = densityScale(density)
  const pictures = layout.imageTiles === true
  const minHeight = Math.round((touch ? 56 : pictures ? 64 : 44) * scale)
  const minWidth = Math.round((pictures ? 88 : 76) * scale)
  return (
    <div
      // A wheel has no other way along a row without a scroll bar.
      onWheel={({ currentTarget, deltaX, deltaY }) => {
        const isRtl = getComputedStyle(currentTarget).direction === 'rtl'
        if (deltaX === 0) currentTarget.scrollLeft += isRtl ? -deltaY : deltaY
      }}
      className="scroll-hidden flex shrink-0 gap-1.5 overflow-x-auto p-0.5"
      style={{ fontSize: 11 * scale }}
    >
      {keys.map((key) => (
        <QuickKeyButton
          key={key.product_id}
          quickKey={key}
          product={products.get(key.product_id)}
          loading={isLoading}
          pictures={pictures}
          size={{ minHeight, minWidth }}
          onAdd={onAdd}
        />
      ))}
      {canEdit && (
        <button
          type="button"
          title="إدارة المفاتيح السريعة"
          aria-label="إدارة المفاتيح السريعة"
          onClick={() => setManaging(true)}
          className="flex w-11 shrink-0 items-center justify-center rounded-lg border border-border-strong/60 border-dashed text-secondary hover:border-accent-ink hover:text-primary"
          style={{ minHeight }}
        >
          <Icon name="dashboard_customize" size={18} />
        </button>
      )}
      {managing && <QuickKeysDialog products={products} onClose={() => setManaging(false)} />}
    </div>
  )
}

interface QuickKeyButtonProps {
  quickKey: QuickKey
  product: PosProduct | undefined
  loading: boolean
  pictures: boolean
  size: { minHeight: number; minWidth: number }
  onAdd: QuickKeysBarProps['onAdd']
}

function QuickKeyButton({ quickKey, product, loading, pictures, size, onAdd }: QuickKeyButtonProps) {
  const money = useMoney()
  const price = product && money.format(product.sell_price)
  const out = product !== undefined && isOut(product)
  return (
    <button
      type="button"
      disabled={!product && !loading}
      aria-disabled={!product || out}
      title={product ? `${product.name} — ${price}` : 'الصنف غير متاح'}
      translate={product && 'no'}
      // The search box keeps the focus, so that the next scan is typed into it.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => {
        if (product && !out) void onAdd(product)
      }}
      className="flex shrink-0 flex-col items-center justify-center gap-0.5 rounded-lg border border-border bg-surface px-2 py-1 font-bold shadow-xs hover:border-accent-ink active:bg-accent-light aria-disabled:bg-surface-variant aria-disabled:text-hint"
      style={size}
    >
      {pictures && product && (
        <ProductPicture product={product} className="size-[2.6em] rounded-md" iconSize={14} />
      )}
      <Name className="max-w-30 leading-tight">{quickKey.label ?? product?.name ?? '…'}</Name>
      {product && (
        <span className={classNames('leading-tight', out ? 'text-danger' : 'num font-normal text-secondary')}>
          {out ? outText() : price}
        </span>
      )}
    </button>
  )
}
