import type { MouseEvent } from 'react'
import type { ProductProps } from './catalogue-look.ts'
import { isUnavailable, pressEffect } from './product-face.ts'

/** What a product does in rows and tiles: a press sells it or offers others, the right button asks how many. */
export function productButton({ product, look, onPress, onOptions }: ProductProps) {
  const effect = pressEffect(product, look.features)
  const titles = { add: 'نقرة: إضافة · زر الفأرة الأيمن: كمية مخصّصة', alternatives: 'البدائل المتاحة' }
  return {
    type: 'button' as const,
    'data-entry': true,
    tabIndex: -1,
    disabled: effect === null,
    title: effect ? titles[effect] : undefined,
    onClick: () => onPress(product),
    onContextMenu: (event: MouseEvent) => {
      event.preventDefault()
      if (!isUnavailable(product)) onOptions(product)
    },
  }
}
