/*
 * Runs a search for parts and shows its hits as buttons that add to the cart. `usePartSearch` owns
 * the request and reports its errors as toasts; `PartHits` draws the query it is given, so a
 * caller passes the result of the one to the other. Which hits are marked as in the cart is worked
 * out from the cart of the panel's context.
 */
import { type UseQueryResult, useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatQty } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import type { SidePanelContext } from '#src/extensions/slots.ts'
import { Spinner } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { toast } from '#src/ui/toast.tsx'
import type { FitmentProductHit } from './fitment-service.ts'
import { parseOemNumbers } from './vehicles.ts'

/** A search for parts; null searches nothing. It is repeated after each sale, for what the sale has taken. */
export function usePartSearch<Asked extends object>(
  asked: Asked | null,
  find: (asked: Asked) => Promise<FitmentProductHit[]>,
): UseQueryResult<FitmentProductHit[]> {
  // `find` is not part of the key, so `asked` has to tell searches apart by itself: two different
  // `find` functions with an equal `asked` would share one cached answer.
  const query = useQuery({
    queryKey: queryKeys.list('products', { parts: asked }),
    // The empty list satisfies the type for null; `enabled` already keeps such a query from
    // running by itself.
    queryFn: () => (asked ? find(asked) : []),
    enabled: asked !== null,
    // The network may be back before anybody has noticed.
    networkMode: 'always',
    retry: false,
  })
  const { error } = query
  // In an effect that depends on the error, so that one failure gives one toast and not another
  // with each render.
  useEffect(() => {
    if (error) toast.error(error)
  }, [error])
  return query
}

interface PartHitsProps {
  query: UseQueryResult<FitmentProductHit[]>
  ctx: SidePanelContext
}

export function PartHits({ query: { data: hits, isLoading }, ctx }: PartHitsProps) {
  if (isLoading) {
    return (
      <p className="flex items-center justify-center gap-2 py-6 text-secondary text-sm">
        <Spinner /> جارٍ البحث…
      </p>
    )
  }
  // No data and not loading means that nothing was asked or that the search failed. Neither may
  // show the text for no matching parts, which is for an empty answer.
  if (!hits) return null
  if (hits.length === 0) {
    return (
      <p className="py-6 text-center text-hint text-sm">
        لا قطع متوافقة — أضِف التوافق/أرقام OEM في نموذج الصنف
      </p>
    )
  }
  // Compares by product, so a hit is marked however many lines of the cart hold it. A marked hit
  // can still be pressed and adds one more.
  const inCart = new Set(ctx.cart.map((line) => line.productId))
  return (
    <ul className="flex flex-col gap-1.5">
      {hits.map((hit) => (
        <li key={hit.id}>
          <PartHit hit={hit} isInCart={inCart.has(hit.id)} onAdd={() => ctx.addProduct(hit.id, 1)} />
        </li>
      ))}
    </ul>
  )
}

function PartHit({ hit, isInCart, onAdd }: { hit: FitmentProductHit; isInCart: boolean; onAdd: () => void }) {
  const money = useMoney()
  // Part numbers `A1` and `B2` show as `A1 · B2`. With no numbers the joined text is empty, and
  // the barcode takes its place; with neither, the line is left out.
  const numbers = parseOemNumbers(hit.attrs.oem_numbers).join(' · ') || hit.barcode
  // A service has no stock to run out of. For goods, 0 and below count as out, which turns the
  // quantity red but does not disable the button.
  const isOut = !hit.is_service && hit.stock_qty <= 0
  return (
    <button
      type="button"
      onClick={onAdd}
      className={classNames(
        'flex w-full items-center gap-3 rounded-lg border px-3 py-2 text-start transition-colors hover:border-accent-ink',
        isInCart ? 'border-accent/35 bg-accent-light' : 'border-border bg-surface',
      )}
    >
      <span className="min-w-0 flex-1">
        <span className="flex min-w-0 font-semibold text-sm">
          <Name>{hit.name}</Name>
        </span>
        {numbers && (
          <bdi
            dir="ltr"
            translate="no"
            className="block truncate text-secondary text-xs [text-align:-webkit-match-parent]"
          >
            {numbers}
          </bdi>
        )}
      </span>
      <span className="flex shrink-0 flex-col items-end">
        <b className="num text-sm">{money.number(hit.sell_price)}</b>
        <span className={classNames('text-xs', isOut ? 'font-semibold text-danger' : 'text-secondary')}>
          {hit.is_service ? (
            'خدمة'
          ) : (
            <>
              <span className="num">{formatQty(hit.stock_qty)}</span> <Name written>{hit.unit ?? ''}</Name>
            </>
          )}
        </span>
      </span>
      <Icon name={isInCart ? 'check' : 'add'} size={18} className="shrink-0 text-accent-ink" />
    </button>
  )
}
