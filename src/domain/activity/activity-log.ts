import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { rpcRows } from '#src/core/rpc.ts'
import { actionKeysMatching } from './activity-actions.ts'
import { activityRecorder } from './activity-recorder.ts'

const text = z.string().nullish()

const activityEntry = z.object({
  id: z.string(),
  user_id: text,
  /** Absent for what the system did by itself. */
  user_name: text,
  action: z.string(),
  entity_type: text,
  entity_id: text,
  details: text,
  created_at: z.string(),
  device_id: text,
  device_name: text,
  ip: text,
  /** How many entries fulfil the search: the same in every row. */
  total_count: z.number().nullish(),
})
export type ActivityEntry = z.output<typeof activityEntry>

const activityActionCount = z.object({ action: z.string(), cnt: z.number() })
export type ActivityActionCount = z.output<typeof activityActionCount>

export type ActivitySearch = {
  limit?: number
  offset?: number
  userId?: string | null
  action?: string | null
  /** The keys of a group. */
  actions?: readonly string[] | null
  /** Moments with their offset; `to` is the midnight that closes the period. */
  from?: string | null
  to?: string | null
  deviceId?: string | null
  search?: string | null
  /** In place of the actions whose names hold the text. */
  searchActions?: readonly string[] | null
}

const searchLog = rpcRows('activity_search', activityEntry)
const recent = rpcRows('activity_recent', activityEntry)
const actions = rpcRows('activity_actions', activityActionCount)

const filled = (keys: readonly string[] | null | undefined) => (keys?.length ? [...keys] : null)

/** What shows the log: read again after an entry was written. */
export const activityQueries = [
  ['rpc', 'activity_search'],
  ['rpc', 'activity_recent'],
] as const

/** The store's record of who did what, when and from where. */
export const activityLogApi = {
  recent: (
    api: ApiClient,
    { limit = 100, offset = 0, entityType, from, to }: ActivitySearch & { entityType?: string | null } = {},
  ): Promise<ActivityEntry[]> =>
    recent(api, {
      p_limit: limit,
      p_offset: offset,
      p_entity_type: entityType ?? null,
      p_from: from ?? null,
      p_to: to ?? null,
    }),

  async search(api: ApiClient, params: ActivitySearch): Promise<{ rows: ActivityEntry[]; total: number }> {
    const search = params.search?.trim() || null
    const named = params.searchActions === undefined ? actionKeysMatching(search ?? '') : params.searchActions
    const rows = await searchLog(api, {
      p_limit: params.limit ?? 50,
      p_offset: params.offset ?? 0,
      p_user_id: params.userId || null,
      p_action: params.action || null,
      p_actions: filled(params.actions),
      p_from: params.from || null,
      p_to: params.to || null,
      p_device_id: params.deviceId || null,
      p_search: search,
      p_search_actions: search ? filled(named) : null,
    })
    return { rows, total: rows[0]?.total_count ?? rows.length }
  },

  actions: (api: ApiClient): Promise<ActivityActionCount[]> => actions(api),

  /** For what a screen has completed by itself. The log is not worth failing for: the work is done by then. */
  async record(
    api: ApiClient,
    action: string,
    { entityType, entityId, details }: { entityType?: string; entityId?: string; details?: string } = {},
  ): Promise<void> {
    await activityRecorder
      .record(api, { action, entity: entityType, entityId, details })
      .catch(() => undefined)
  },
}
