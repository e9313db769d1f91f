/*
 * Runs the receipt collection against two extensions that the test registers itself: one throws on
 * its first call, the other answers with entries of the wrong shape. Both collections use the same
 * registered source, so the second shows what became of the extension that failed in the first.
 */
import { expect, it } from 'vitest'
import { addonRuntime } from './addon-runtime.ts'
import type { ExtensionManifest } from './manifest.ts'
import type { ReceiptFunction, ReceiptLinesContext, ReceiptSale } from './receipt-contribution.ts'
import { collectReceiptContributions } from './receipts.ts'
import { registerExtensionSource } from './registry.ts'

const extension = (key: string, receipt: ExtensionManifest['receipt']): ExtensionManifest => ({
  key,
  name: key,
  description: '',
  icon: 'star',
  offline: { mode: 'none', note: '' },
  routes: {},
  nav: [],
  slots: {},
  ...(receipt && { receipt }),
})

it('prints the lines of the others when one extension fails, and tries that one again next time', async () => {
  let tries = 0
  const moody: ReceiptFunction = () => {
    tries += 1
    if (tries === 1) throw new Error('لا بيانات')
    return [{ place: 'footer', lines: ['عاد'] }]
  }
  // The cast lets wrong shapes past the compiler: a number among the lines must come out as text,
  // and the entry without `lines` must be dropped.
  const steady = ((sale: ReceiptSale, { fmt }: ReceiptLinesContext) => [
    { place: 'afterItems', lines: [Object.keys(sale.meta).length, fmt(1234.5)] },
    { place: 'footer' },
  ]) as unknown as ReceiptFunction
  registerExtensionSource({
    id: 'test',
    isEnabled: () => true,
    manifests: [
      extension('moody', async () => ({ default: moody })),
      extension('steady', async () => ({ default: steady })),
    ],
  })
  // Without `meta` the collector passes an empty record, hence the '0' in the expected lines.
  const sale = { createdAt: '2026-01-31T10:00:00Z', paymentMethod: 'cash', items: [] }
  const steadyLines = { place: 'afterItems', lines: ['0', '1,234.50'] }

  expect(await collectReceiptContributions(sale)).toEqual([steadyLines])
  expect(addonRuntime.get('moody').log[0]).toMatch(/— تعذّرت مساهمة الإيصال: لا بيانات$/)
  // The footer comes first because the order is that of the manifests, not of the places on the
  // receipt.
  expect(await collectReceiptContributions(sale)).toEqual([{ place: 'footer', lines: ['عاد'] }, steadyLines])
})
