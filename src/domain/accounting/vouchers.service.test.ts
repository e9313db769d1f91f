import 'fake-indexeddb/auto'
import { expect, it } from 'vitest'
import { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { newId } from '#src/core/new-id.ts'
import type { TenantInfo } from '#src/core/tenant.ts'
import { flushOutbox } from '#src/offline/outbox.ts'
import { newStore } from '#tests/harness/store.ts'
import { type VoucherInput, vouchersApi } from './vouchers.ts'

const input: VoucherInput = {
  type: 'payment',
  amount: 75,
  accountCode: '5201',
  method: 'cash',
  partyType: null,
  partyId: null,
  partyName: ' ',
  costCenterId: null,
  notes: null,
  date: '',
}

it('a voucher without an answer waits on the device, is listed once, and is posted once', async () => {
  const shop = await newStore()
  const [owner] = (await shop.owner.select('staff', { select: 'user_id' })) as { user_id: string }[]
  const token = shop.owner.headers().Authorization?.replace('Bearer ', '') ?? ''
  useAppStore.setState({
    tenant: { id: shop.id } as TenantInfo,
    session: {
      accessToken: token,
      refreshToken: '',
      expiresAt: Date.now() + 3_600_000,
      user: { id: owner?.user_id ?? '', user_metadata: {} },
      claims: { app_metadata: { tenant_id: shop.id, role: 'owner' } },
    },
  })
  const offline = new ApiClient(shop.owner.cfg, () => token, { offlineGate: () => true })
  await expect(vouchersApi.create(offline, { ...input, amount: 0 })).rejects.toMatchObject({
    code: 'validation',
  })

  const posted = await vouchersApi.create(shop.owner, input)
  // The answer was lost, so the person pressed again without a line.
  const again = await vouchersApi.create(offline, input, posted.voucher.id)
  expect(again.entryNumber).toMatch(/^OFF-PV-/)
  const late = newId()
  await vouchersApi.create(offline, { ...input, amount: 20 }, late)

  const fallback = [posted.voucher]
  const seen = await vouchersApi.list(offline, { type: 'payment', fallback })
  expect(seen.map(({ id }) => id)).toEqual([posted.voucher.id, late])
  expect(seen[1]).toMatchObject({ counter_account_code: '1101', entry_id: null, notes: expect.any(String) })
  expect(await vouchersApi.list(offline, { type: 'receipt', fallback })).toEqual([])
  const numbers = async () => (await vouchersApi.list(shop.owner)).map((voucher) => voucher.voucher_number)
  expect(await numbers()).toEqual([expect.stringMatching(/^OFF-PV-/), posted.voucher.voucher_number])

  expect(await flushOutbox(shop.owner, shop.id)).toMatchObject({ synced: 2, failed: 0 })
  expect(await numbers()).toEqual(['PV-000002', 'PV-000001'])
  await vouchersApi.cancel(shop.owner, late)
  expect(await numbers()).toEqual(['PV-000001'])
})
