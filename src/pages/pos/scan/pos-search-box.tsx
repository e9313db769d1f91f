/*
 * Joins an uncontrolled input to the search store and puts the camera, quick-add and size buttons
 * beside it. Typing leaves through onChange and Enter through onSubmit, while a text set in the
 * store is written straight into the DOM element by a subscription. The input is therefore never
 * given a value prop.
 */
import { type RefObject, useLayoutEffect } from 'react'
import { usePosFeatures } from '#src/domain/settings/pos-settings.ts'
import { Button } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { scannedPart } from '#src/ui/scan-watch.ts'
import { SearchBox } from '#src/ui/search-input.tsx'
import { DensityMenu } from './density-menu.tsx'
import { searchStore } from './search-store.ts'

export interface PosSearchBoxProps {
  onChange: (text: string) => void
  /** Enter, with the text as it stands then. */
  onSubmit: (text: string) => void
  onClear: () => void
  inputRef: RefObject<HTMLInputElement | null>
  searchFocus?: 'barcode' | 'name'
  dense?: boolean
  /** A code is being looked up on the server. */
  waiting?: boolean
  onQuickAdd?: () => void
  onCameraScan?: () => void
}

/**
 * The one input through which codes and names come into the till. Its text lives in the input and in the search store,
 * not in React: a key draws nothing.
 */
export function PosSearchBox({
  onChange,
  onSubmit,
  onClear,
  inputRef,
  searchFocus = 'barcode',
  dense = false,
  waiting = false,
  onQuickAdd,
  onCameraScan,
}: PosSearchBoxProps) {
  const { barcode } = usePosFeatures()
  // A layout effect, so the stored text is in the input before the first paint. The unsubscribe
  // function it returns ends the subscription on unmount.
  useLayoutEffect(() => {
    const show = ({ text }: { text: string }) => {
      const input = inputRef.current
      // Assigning a different value throws the cursor to the end, so the input is written only
      // when it doesn't already show the text.
      if (input && input.value !== text) input.value = text
    }
    // Subscribing reports later changes only; a text that is already in the store has to be shown
    // by hand.
    show(searchStore.getState())
    return searchStore.subscribe((search, before) => {
      show(search)
      const input = inputRef.current
      // Only the step from unused to used selects the text, so the next key replaces it. If the
      // cursor is elsewhere at that moment, onFocus does the selecting when it returns.
      if (search.isUsed && !before.isUsed && document.activeElement === input) input?.select()
    })
  }, [inputRef])
  const scans = barcode && searchFocus === 'barcode'
  const named = barcode ? 'بحث بالاسم أو الباركود...' : 'بحث بالاسم...'
  const square = dense ? 'h-10 w-9 px-0' : 'h-12 w-9 px-0'
  return (
    <div className="flex items-center gap-1">
      <SearchBox
        ref={inputRef}
        icon={scans ? 'barcode' : 'search'}
        aria-label="بحث"
        data-takes-scans
        aria-busy={waiting}
        placeholder={scans ? 'امسح الباركود أو ابحث بالاسم...' : named}
        inputMode={scans ? 'text' : 'search'}
        onChange={(event) => onChange(event.target.value)}
        onFocus={(event) => {
          if (searchStore.getState().isUsed) event.target.select()
        }}
        onKeyDown={(event) => {
          // An Enter that confirms an input-method composition picks a word and must not submit
          // it.
          if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
          event.preventDefault()
          onSubmit(scannedPart(event.currentTarget.value))
        }}
        onClear={onClear}
        className={classNames(
          // Only a text can be cleared; the style sheet knows first whether there is one.
          'flex-1 [&>input:placeholder-shown~button]:hidden [&>input:placeholder-shown]:pe-1 [&>input]:font-semibold [&>input]:placeholder:text-xs',
          dense ? '[&>input]:min-h-10' : '[&>input]:min-h-12',
          waiting && 'animate-pulse',
        )}
      />
      {barcode && onCameraScan && (
        <Button
          icon="qr_code_scanner"
          title="مسح الباركود بالكاميرا"
          aria-label="مسح الباركود بالكاميرا"
          onClick={onCameraScan}
          className={square}
        />
      )}
      {onQuickAdd && (
        <Button
          icon="add"
          title="تعريف صنف سريع وإضافته للفاتورة"
          aria-label="إضافة صنف سريع"
          onClick={onQuickAdd}
          className={square}
        />
      )}
      <DensityMenu dense={dense} />
    </div>
  )
}
