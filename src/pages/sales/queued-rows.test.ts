/*
 * Covers the life of a queued sale in the register: its payload becomes a row, the row is matched
 * against the filters, and it gives way to the server's row once posted. The tests share one
 * fixture and build their rows with `queuedSaleToRow`, so a change there shows up in all of them.
 */
import { expect, it } from 'vitest'
import { allDatesRange, dayRange } from '#src/core/date-presets.ts'
import type { QueuedSale } from '#src/core/sync-status.ts'
import type { SalesRegisterRow } from '#src/domain/sales/sales-register.tsx'
import {
  currentRow,
  mergeQueuedRows,
  queuedRowMatchesFilters,
  queuedSaleToRow,
  type RegisterFilters,
} from './queued-rows.ts'

/**
 * The id also serves as the seconds of `createdAt` and the end of `offlineRef`, so it has to be
 * two digits, and a higher id means a later sale.
 */
const queued = (id: string, more: Partial<QueuedSale> = {}): QueuedSale => ({
  id,
  tenantId: 't',
  status: 'pending',
  offlineRef: `OFF-K7Q-270101-${id}`,
  createdAt: `2027-01-01T10:00:${id}Z`,
  place: 1,
  sale: { total: '11.5', payment_method: 'card', customer_id: '' },
  items: [{ product_name: 'شاي', quantity: 2 }],
  attempts: 0,
  lastError: null,
  lastErrorCode: null,
  nextAttemptAt: null,
  invoiceNumber: null,
  syncedAt: null,
  warnings: [],
  userId: 'me',
  actorName: null,
  actorRole: null,
  shiftId: null,
  integrityHash: null,
  ...more,
})

it('reads a payload as the till wrote it', () => {
  // The total arrives as the text '11.5', `paid` is missing and the customer is an empty string:
  // they read as 11.5, 0 and null.
  expect(queuedSaleToRow(queued('01'), { customerName: 'الواحة' })).toMatchObject({
    invoice_number: 'OFF-K7Q-270101-01',
    total: 11.5,
    paid: 0,
    customer_id: null,
    customer_name: 'الواحة',
    offline_pending: { items: [{ id: '01:0', product_name: 'شاي', quantity: 2, total: 0 }] },
  })
})

it.each<[Partial<RegisterFilters>, boolean]>([
  [{}, true],
  [{ payment: 'card' }, true],
  [{ payment: 'cash' }, false],
  [{ payment: 'pending_reconciliation' }, false],
  [{ search: ' k7q-27 ' }, true],
  [{ search: 'واحة' }, true],
  [{ search: 'INV' }, false],
  [{ userId: 'me' }, true],
  [{ userId: 'other' }, false],
  [{ date: dayRange('2026-12-30') }, false],
])('is found by %j: %s', (filters, isFound) => {
  const row = queuedSaleToRow(queued('01'), { customerName: 'الواحة' })
  const asked = { search: '', payment: 'all', date: allDatesRange, userId: null, ...filters }
  expect(queuedRowMatchesFilters(row, asked)).toBe(isFound)
})

it('lists a sale once when it has just been posted, and goes on showing it', () => {
  const rows = ['01', '02', '03'].map((id) => queuedSaleToRow(queued(id)))
  const posted = (row: object) => ({ ...rows[0], offline_pending: undefined, ...row }) as SalesRegisterRow
  const server = [
    posted({ id: '01', invoice_number: 'INV-1', offline_ref: null }),
    posted({ id: 'x', invoice_number: 'INV-2' }),
  ]
  // The two posted sales are recognised in different ways: '01' by its id although it has no
  // offline reference, 'x' only by the reference that it shares with '02'. That leaves '03' as the
  // one still waiting.
  server[1] = { ...(server[1] as SalesRegisterRow), offline_ref: 'OFF-K7Q-270101-02' }
  const merged = mergeQueuedRows(rows, server)
  expect(merged.map((row) => row.invoice_number)).toEqual(['OFF-K7Q-270101-03', 'INV-1', 'INV-2'])
  const shown = rows.map((row) => currentRow(row, server).invoice_number)
  expect(shown).toEqual(['INV-1', 'INV-2', 'OFF-K7Q-270101-03'])
})
