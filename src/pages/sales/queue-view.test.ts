/*
 * Checks `queueFile` against a fixed clock: which sales it takes, their order, the file's name and
 * count, and the order of the keys in the text.
 */
import { expect, it } from 'vitest'
import type { QueuedSale } from '#src/core/sync-status.ts'
import { queueFile } from './queue-view.ts'

/**
 * `integrityHash` comes first here and `id` third, so the later check of `Object.keys` passes only
 * if the export puts the keys in its own order.
 */
const sale = (id: string, status: QueuedSale['status'], day: number) =>
  ({ integrityHash: null, status, id, createdAt: `2027-01-0${day}T08:00:00Z` }) as unknown as QueuedSale
const now = new Date('2026-12-31T21:30:45.123Z')

it('exports the refused sales alone, or all while none is refused, the newest first', () => {
  const waiting = [sale('a', 'pending', 1), sale('b', 'synced', 3), sale('c', 'posting', 2)]
  const all = queueFile(waiting, now)
  expect(all).toMatchObject({ name: 'vantu-offline-queue-2026-12-31T21-30-45.json', count: 3 })
  const written: object[] = JSON.parse(all.text)
  expect(written).toMatchObject([{ id: 'b' }, { id: 'c' }, { id: 'a' }])
  expect(Object.keys(written[0] ?? {})).toEqual(['id', 'status', 'createdAt', 'integrityHash'])
  const refused = queueFile([...waiting, sale('d', 'failed', 1)], now)
  expect(refused).toMatchObject({ name: 'vantu-offline-failed-2026-12-31T21-30-45.json', count: 1 })
})
