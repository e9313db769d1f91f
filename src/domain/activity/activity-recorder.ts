import type { ApiClient } from '#src/core/api-client.ts'

export type ActivityRecord = {
  action: string
  entity?: string | null
  entityId?: string | null
  details?: string | null
}

/** Writes to the store's activity log what the device itself has completed. */
export const activityRecorder = {
  async record(api: ApiClient, { action, entity, entityId, details }: ActivityRecord): Promise<void> {
    await api.rpc('record_activity', {
      p_action: action,
      p_entity: entity ?? null,
      p_entity_id: entityId ?? null,
      p_details: details ?? null,
    })
  },
}
