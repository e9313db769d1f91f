/*
 * Joins the product search with the notices below it and, on tablets, the connection badge and the
 * switch to the extensions. Typing, submitting and clearing go to `entry`, while the search store
 * tells whether a lookup is waiting and which barcode was not found. Defining a new product starts
 * from the search box or from the notice, and both write `quickProduct` to the till store.
 */
import type { RefObject } from 'react'
import { useViewport } from '#src/core/use-viewport.ts'
import { cleanCode } from '#src/domain/catalogue/pos-catalogue.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import type { CodeEntry } from '../scan/code-entry.ts'
import { PosSearchBox } from '../scan/pos-search-box.tsx'
import { searchStore, useSearch } from '../scan/search-store.ts'
import { OfflineBadge } from './offline-badge.tsx'
import { TillNotice } from './till-notice.tsx'
import { tillStore, useTill } from './till-store.ts'
import { usePosLook } from './use-pos-look.ts'
import type { TillActions } from './use-till-actions.ts'

interface SearchRowProps {
  entry: CodeEntry
  actions: TillActions
  inputRef: RefObject<HTMLInputElement | null>
  /**
   * Governs both ways to define a product: without it the box gets no quick-add handler and the
   * missing barcode notice is not drawn.
   */
  canDefine: boolean
  sidePanelLabel: string | null
}

export function SearchRow({ entry, actions, inputRef, canDefine, sidePanelLabel }: SearchRowProps) {
  const { phone, narrow, short } = useViewport()
  const { layout } = usePosLook()
  const isWaiting = useSearch((search) => search.isWaiting)
  const showsExtensions = useTill((till) => till.sideTab === 'extensions')
  // `narrow` alone would take in phones as well, which have their own badge and tabs.
  const isTablet = narrow && !phone
  return (
    <div className="flex items-start gap-2">
      <div className="flex min-w-0 flex-1 flex-col gap-1.5">
        <PosSearchBox
          inputRef={inputRef}
          onChange={entry.type}
          onSubmit={entry.submit}
          onClear={entry.reset}
          searchFocus={layout.searchFocus}
          dense={short && !narrow}
          waiting={isWaiting}
          onQuickAdd={canDefine ? defineTyped : undefined}
          onCameraScan={() => tillStore.setState({ cameraOpen: true })}
        />
        {canDefine && <MissingBarcodeNotice />}
        <TillNotice />
      </div>
      {isTablet && <OfflineBadge onOpen={() => actions.openDialog('connection')} />}
      {isTablet && sidePanelLabel !== null && (
        <Button
          icon="apps"
          aria-pressed={showsExtensions}
          variant={showsExtensions ? 'primary' : 'outline'}
          onClick={() => tillStore.setState({ sideTab: showsExtensions ? 'products' : 'extensions' })}
          className="min-h-12"
        >
          {sidePanelLabel}
        </Button>
      )}
    </div>
  )
}

/** A number is most likely a barcode, anything else a name. */
function defineTyped(): void {
  // Reads the text at the moment of the press, so this can be a plain function outside the
  // component, without a subscription.
  const { text } = searchStore.getState()
  const code = cleanCode(text)
  // Takes four or more digits and nothing else. If cleaning leaves them as they are, '6291' goes
  // in as the barcode, while '123' and 'Tea 500' become names. The name is taken from the typed
  // text, trimmed, and not from the cleaned code.
  const isBarcode = /^\d{4,}$/.test(code)
  tillStore.setState({
    quickProduct: { barcode: isBarcode ? code : '', name: isBarcode ? '' : text.trim() },
  })
}

function MissingBarcodeNotice() {
  const code = useSearch((search) => search.missingBarcode)
  // Covers both null and empty text. The close button sets null, which hides the notice until
  // another barcode is put there.
  if (!code) return null
  return (
    <div
      role="status"
      className="flex items-center gap-2 rounded-lg border border-warning/40 bg-warning-light py-1 ps-3 pe-1 text-sm text-warning-ink"
    >
      <span className="min-w-0 flex-1">
        الباركود <b className="num">{code}</b> غير معرّف
      </span>
      <Button
        size="sm"
        variant="primary"
        onClick={() => tillStore.setState({ quickProduct: { barcode: code, name: '' } })}
      >
        + تعريفه وبيعه فوراً
      </Button>
      <IconButton
        icon="close"
        title="إخفاء تنبيه الباركود"
        onClick={() => searchStore.setState({ missingBarcode: null })}
      />
    </div>
  )
}
