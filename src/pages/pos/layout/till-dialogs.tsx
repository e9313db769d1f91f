/*
 * Mounts the dialogs of the till in one place and opens them by what the till store says. The
 * named ones share the field `dialog`, while the camera, the quick product and the slot after a
 * sale each have a field of their own. Closing writes back to the store, and results go out
 * through the props: codes to entry.submit, sales to onSold and a new product to addProduct.
 */
import { useStore } from 'zustand'
import { QuickProductDialog } from '#src/domain/catalogue/quick-product-dialog.tsx'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import { RefundExchangeDialog } from '#src/domain/sales/refund-dialog/refund-exchange-dialog.tsx'
import { ExtensionSlot } from '#src/extensions/slot-host.tsx'
import { OfflineStatusDialog } from '#src/offline/status-dialog.tsx'
import { CameraBarcodeScanner } from '#src/print/camera-barcode-scanner.tsx'
import { useAfterRefund } from '#src/print/refund-receipt.ts'
import { DishDialog } from '../catalogue/dish-dialog.tsx'
import { CheckoutDialog, type CheckoutOutcome } from '../checkout/checkout-dialog.tsx'
import { HeldSalesDialog } from '../held/held-sales-dialog.tsx'
import { PriceEnquiryDialog } from '../price-enquiry-dialog.tsx'
import type { CodeEntry } from '../scan/code-entry.ts'
import { searchStore } from '../scan/search-store.ts'
import type { AddProduct } from './add-product.ts'
import { tillStore, useTill } from './till-store.ts'
import type { TillActions } from './use-till-actions.ts'

interface TillDialogsProps {
  actions: TillActions
  /**
   * Takes the codes of the dish dialog and of the camera alike, so both go the way of any other
   * entry.
   */
  entry: CodeEntry
  addProduct: AddProduct
  canDefine: boolean
  onSold: (outcome: CheckoutOutcome) => void
}

/** Lies beside the layouts and in none of them: what was typed into a dialog survives a turned tablet. */
export function TillDialogs({ actions, entry, addProduct, canDefine, onSold }: TillDialogsProps) {
  // Takes the whole state, so every change in the till store draws the dialogs again. afterSale.id
  // is the key of its slot below: a second sale mounts the extensions afresh, even if they weren't
  // done with the first.
  const { dialog, checkout, quickProduct, cameraOpen, afterSale } = useTill((till) => till)
  const customerId = useStore(handoffStore, (handoff) => handoff.customerId)
  // Serves each dialog that `dialog` names, since no two of them can be open at once. The camera
  // and the quick product clear their own fields instead.
  const close = () => tillStore.setState({ dialog: null })
  const afterRefund = useAfterRefund(actions.refresh)
  return (
    <>
      <CheckoutDialog
        open={dialog === 'checkout'}
        onClose={close}
        onDone={onSold}
        preselectedCustomerId={customerId}
        {...checkout}
      />
      <DishDialog onScan={entry.submit} />
      <HeldSalesDialog open={dialog === 'recall'} onClose={close} />
      <PriceEnquiryDialog open={dialog === 'enquiry'} onClose={close} />
      <RefundExchangeDialog open={dialog === 'refund'} onClose={close} variant="quick" onDone={afterRefund} />
      <OfflineStatusDialog open={dialog === 'connection'} onClose={close} />
      <CameraBarcodeScanner
        open={cameraOpen}
        onClose={() => tillStore.setState({ cameraOpen: false })}
        onDetected={entry.submit}
      />
      {canDefine && (
        <QuickProductDialog
          open={quickProduct !== null}
          initialBarcode={quickProduct?.barcode}
          initialName={quickProduct?.name}
          onClose={() => tillStore.setState({ quickProduct: null })}
          onCreatedAndAdd={(product) => {
            // The code that was missing has its product now.
            searchStore.setState({ missingBarcode: null })
            actions.refresh()
            return addProduct(product)
          }}
        />
      )}
      {afterSale && (
        <ExtensionSlot
          key={afterSale.id}
          name="pos.afterSale"
          ctx={{ sale: afterSale, onDone: () => tillStore.setState({ afterSale: null }) }}
        />
      )}
    </>
  )
}
