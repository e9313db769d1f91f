/*
 * Runs vouchers through `vouchersApi` against a test store, with the outbox kept in an in-memory
 * IndexedDB. `create` takes the user and the shift from the app store, so each test signs in
 * before it posts. What cannot be posted at once waits in the outbox until `flushOutbox` sends it,
 * and the tests then compare what the server lists or sums.
 */
import 'fake-indexeddb/auto'
import { expect, it } from 'vitest'
import { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { dateRangePreset } from '#src/core/date-presets.ts'
import { newId } from '#src/core/new-id.ts'
import type { TenantInfo } from '#src/core/tenant.ts'
import { enqueueOutboxOp, flushOutbox } from '#src/offline/outbox.ts'
import { listPendingOutboxOps } from '#src/offline/outbox-counts.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { queuedVoucher, type VoucherInput, type VoucherType, vouchersApi } from './vouchers.ts'

/**
 * The blank fields are on purpose: `create` trims `partyName` to null and puts today for the empty
 * `date`, which the listing by today's range relies on.
 */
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

/** The page's own session, in whose name it posts. */
async function signInAs(shop: TestStore): Promise<string> {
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
  return token
}

it('a voucher without an answer waits on the device, is listed once, and is posted once', async () => {
  const shop = await newStore()
  const token = await signInAs(shop)
  // Same store and token, but the gate reports no connection, so vouchers made with this client
  // are kept on the device.
  const offline = new ApiClient(shop.owner.cfg, () => token, { offlineGate: () => true })
  // The amount is checked before anything is kept, so this voucher is not among those that wait
  // below.
  await expect(vouchersApi.create(offline, { ...input, amount: 0 })).rejects.toMatchObject({
    code: 'validation',
  })

  const posted = await vouchersApi.create(shop.owner, input)
  // The answer was lost, so the person pressed again without a line.
  const again = await vouchersApi.create(offline, input, posted.voucher.id)
  expect(again.entryNumber).toMatch(/^OFF-PV-/)
  const late = newId()
  await vouchersApi.create(offline, { ...input, amount: 20 }, late)

  const waiting = async () => (await listPendingOutboxOps(shop.id, 'voucher_create')).map(queuedVoucher)
  // The first voucher is already posted, but the device has no answer for it and queues it again
  // under the same identifier.
  expect((await waiting()).map(({ id }) => id)).toEqual([posted.voucher.id, late])
  // The cash account comes from the method `cash`, and there is no entry before the voucher is
  // posted.
  expect((await waiting())[1]).toMatchObject({ counter_account_code: '1101', entry_id: null, amount: 20 })

  // Both count as synced, though the first was already on the server. The sum of 95 below, 75 +
  // 20, shows that it was not posted a second time.
  expect(await flushOutbox(shop.owner, shop.id)).toMatchObject({ synced: 2, failed: 0 })
  expect(await waiting()).toEqual([])
  const listed = async (type: VoucherType = 'payment') => {
    // A page of one row, so that the count and the sum differ from what the page itself holds.
    const page = await vouchersApi.page(shop.owner, { type, range: dateRangePreset('today') }, 0, 1)
    return { ...page, rows: page.rows.map((voucher) => voucher.voucher_number) }
  }
  // The sums are those of all that match, and not of the page.
  expect(await listed()).toEqual({ rows: ['PV-000002'], count: 2, total: 95 })
  expect(await listed('receipt')).toEqual({ rows: [], count: 0, total: 0 })
  await vouchersApi.cancel(shop.owner, late)
  expect(await listed()).toEqual({ rows: ['PV-000001'], count: 1, total: 75 })
})

it('says how much of what was owed a receipt has paid', async () => {
  const shop = await newStore()
  await signInAs(shop)
  const [customer] = (await shop.owner.insert('customers', { name: 'هند' })) as { id: string }[]
  // The customer owes 300 + 200 = 500, as two separate entries on the receivable account.
  for (const debit of [300, 200]) {
    await shop.owner.rpc('post_journal_entry', {
      p_entry: { description: 'دين قديم' },
      p_lines: [
        { account_code: '1103', debit, credit: 0, party_type: 'customer', party_id: customer?.id },
        { account_code: '3101', debit: 0, credit: debit },
      ],
    })
  }
  const receive = async (amount: number, accountCode = '1103') =>
    (
      await vouchersApi.create(shop.owner, {
        ...input,
        type: 'receipt',
        amount,
        accountCode,
        partyType: 'customer',
        partyId: customer?.id ?? null,
      })
    ).allocated
  // The receipts run one after the other, and the order matters. 50 against a revenue account
  // settles nothing, 400 leaves 100 of the 500 open, 150 can settle only that 100, and the last 10
  // finds nothing owed.
  expect([await receive(50, '4102'), await receive(400), await receive(150), await receive(10)]).toEqual([
    0, 400, 100, 0,
  ])
})

it('pays from a drawer that was opened without a line, though the line is back before its opening has arrived', async () => {
  const shop = await newStore()
  await signInAs(shop)
  // The shift and its queued opening share one identifier, which the voucher carries as
  // `shift_id`.
  const shift = { id: newId(), openedAt: new Date().toISOString(), openingCash: 100 }
  await enqueueOutboxOp({
    id: shift.id,
    kind: 'shift_open',
    refPrefix: 'SHF',
    payload: { opening_balance: 100 },
  })
  useAppStore.setState({ shift })
  // This client has a connection, yet the voucher joins the opening in the outbox: the flush below
  // sends two.
  await vouchersApi.create(shop.owner, input)
  // The shift identifier was copied into the payload by `create`, so the voucher still finds its
  // drawer after this.
  useAppStore.setState({ shift: null })
  expect(await flushOutbox(shop.owner, shop.id)).toMatchObject({ synced: 2, failed: 0 })
  // The opening 100 less the 75 paid out in cash.
  expect(await shop.owner.rpc('shift_live_stats', { p_shift_id: shift.id })).toMatchObject({
    expected_cash: 25,
  })
})
