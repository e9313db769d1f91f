import type { ApiClient } from '#src/core/api-client.ts'

type Names = ReadonlyMap<string, string>

const known = new WeakMap<ApiClient, { names: Names; readAt: number }>()

/** User id → display name, read at most once a minute; without an answer the last known ones. */
export const staffNamesCache = {
  async read(api: ApiClient, now = Date.now()): Promise<Names> {
    const last = known.get(api)
    if (last && now - last.readAt < 60_000) return last.names
    try {
      const rows = (await api.select('staff', { select: 'user_id,display_name' })) as {
        user_id?: unknown
        display_name?: unknown
      }[]
      const named = rows.filter((row) => row.user_id)
      const names = new Map(named.map((row) => [String(row.user_id), String(row.display_name ?? '')]))
      known.set(api, { names, readAt: now })
      return names
    } catch {
      // A list of sales is worth showing without the names of its cashiers.
      return last?.names ?? new Map()
    }
  },
}
