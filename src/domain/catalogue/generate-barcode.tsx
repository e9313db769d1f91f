import { useApi } from '#src/core/runtime.tsx'
import { IconButton } from '#src/ui/button.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { drawBarcodes } from './auto-barcode.ts'

/** Stands beside the field of a barcode and fills it with the store's next free code. */
export function GenerateBarcode({ onCode }: { onCode: (code: string) => void }) {
  const api = useApi()
  const generate = useAction({
    call: () => drawBarcodes(api, 1),
    onDone: ([code = '']) => onCode(code),
  })
  return (
    <IconButton
      icon="barcode"
      title="توليد باركود تلقائي"
      tone="primary"
      disabled={generate.busy}
      className="mt-7"
      onClick={() => void generate.run()}
    />
  )
}
