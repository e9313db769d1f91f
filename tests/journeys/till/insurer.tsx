import { useEffect, useState } from 'react'
import type { ExtensionManifest } from '#src/extensions/manifest.ts'
import { registerExtensionSource } from '#src/extensions/registry.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { useCheckoutValues } from '#src/extensions/use-checkout-values.ts'

/** Whose id lies there pays 8 of each sale, and the customer a fee of 4. "broken" cannot say whether it does, and "silent" never does. */
const insurer = () => localStorage.getItem('insurer')

function Insurance({ ctx }: SlotProps<'pos.checkoutExtra'>) {
  // What it needs to know comes late, as over a slow line.
  const [loading, setLoading] = useState(true)
  useEffect(() => {
    const timer = setTimeout(() => setLoading(false), 300)
    return () => clearTimeout(timer)
  }, [])
  useCheckoutValues(ctx, () => ({ insured: true }), {
    loading: loading || insurer() === 'silent',
    failed: insurer() === 'broken',
    alongside() {
      ctx.setExtraFee(4, 'رسوم التأمين')
      ctx.setCreditParty(insurer(), 8)
    },
  })
  return <p>مؤمَّن</p>
}

const insurance: ExtensionManifest = {
  key: 'insurance-for-journeys',
  name: 'تأمين',
  description: '',
  icon: 'extension',
  offline: { mode: 'partial', note: '' },
  routes: {},
  nav: [],
  slots: { 'pos.checkoutExtra': async () => ({ default: Insurance }) },
}

registerExtensionSource({
  id: 'insurance-for-journeys',
  isEnabled: () => insurer() !== null,
  manifests: [insurance],
})
