import { describe, expect, it } from 'vitest'
import {
  type AppNotification,
  maxNotifications,
  notificationsStore,
  withNotification,
} from './notifications.ts'

const noon = Date.parse('2026-03-31T12:00:00Z')
const hour = 3_600_000

describe('a notification', () => {
  it.each([
    ['low_stock', 'p1', 59 / 60, 1],
    ['low_stock', 'p1', 61 / 60, 2],
    ['low_stock', 'p2', 0, 2],
    ['cloud_notif', 'p1', 0, 2],
  ])('of %s %s comes again after %d hours: %i in the list', (sourceType, sourceId, hours, expected) => {
    const first = withNotification([], { title: '', body: '', sourceType: 'low_stock', sourceId: 'p1' }, noon)
    const again = withNotification(first, { title: '', body: '', sourceType, sourceId }, noon + hours * hour)
    expect(again).toHaveLength(expected)
  })

  it('of the cloud comes once for all time', () => {
    const row = { title: '', body: '', sourceType: 'cloud_notif', sourceId: 'r1' }
    expect(withNotification(withNotification([], row, noon), row, noon + 100 * hour)).toHaveLength(1)
  })

  it('that the server sent to one person is not shown to the next one on the device', () => {
    const { notify, showTo } = notificationsStore.getState()
    const titles = () => notificationsStore.getState().items.map((item) => item.title)
    showTo('manager')
    notify({ title: 'عجز في وردية', body: '', sourceType: 'cloud_notif', sourceId: 'r1' })
    notify({ title: 'مخزون منخفض', body: '', sourceType: 'low_stock', sourceId: 'p1' })
    showTo('manager')
    expect(titles()).toHaveLength(2)
    showTo('cashier')
    expect(titles()).toEqual(['مخزون منخفض'])
  })

  it('that is older than others keeps its own time and its place', () => {
    const mine = withNotification([], { title: 'mine', body: '' }, noon)
    const createdAt = '2026-03-31T09:00:00+00:00'
    const items = withNotification(mine, { title: 'cloud', body: '', createdAt }, noon + hour)
    expect(items.map((item) => [item.title, item.createdAt])).toEqual([
      ['mine', '2026-03-31T12:00:00.000Z'],
      ['cloud', createdAt],
    ])
  })

  it('pushes the oldest out of a full list', () => {
    let items: AppNotification[] = []
    for (let at = 0; at <= maxNotifications; at += 1) {
      items = withNotification(items, { title: String(at), body: '' }, noon + at)
    }
    expect(items.map((item) => item.title)).toEqual(
      Array.from({ length: maxNotifications }, (_, at) => String(maxNotifications - at)),
    )
  })
})
