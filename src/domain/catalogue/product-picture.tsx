import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import type { ProductRecord } from './records.ts'

export interface ProductPictureProps {
  product: Pick<ProductRecord, 'image_url' | 'image_path'>
  /** Size and shape: the place is the same with a picture, without one, and until it has come. */
  className: string
  iconSize?: number
}

export function ProductPicture({ product, className, iconSize = 16 }: ProductPictureProps) {
  const address = product.image_url || product.image_path
  return (
    <span
      className={classNames(
        'relative flex shrink-0 items-center justify-center overflow-hidden bg-surface-variant text-border-strong/70',
        className,
      )}
    >
      <Icon name="inventory_2" size={iconSize} />
      {address && (
        <img
          key={address}
          src={address}
          alt=""
          loading="lazy"
          decoding="async"
          draggable={false}
          // A cut-out picture must not let the icon through, which stands there until it has loaded.
          onLoad={({ currentTarget }) => {
            currentTarget.style.background = 'var(--color-white)'
          }}
          onError={({ currentTarget }) => {
            currentTarget.hidden = true
          }}
          className="absolute inset-0 size-full object-cover"
        />
      )}
    </span>
  )
}
