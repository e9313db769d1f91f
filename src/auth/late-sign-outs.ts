import { z } from 'zod'
import { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { deviceRecord } from '#src/core/device-record.ts'
import type { Session } from '#src/core/session.ts'
import { serial } from '#src/core/single-flight.ts'

/** Identifiers of sessions that have ended here and that the service still takes for open. They can do nothing else. */
const lateSignOuts = deviceRecord<string[]>('vantu_pos_late_sign_outs', z.array(z.string()), [])

export const sessionIdOf = ({ claims }: Session): string | null =>
  typeof claims.session_id === 'string' ? claims.session_id : null

export function rememberSignOut(id: string | null): void {
  if (id) lateSignOuts.write([...lateSignOuts.read().filter((known) => known !== id), id].slice(-100))
}

/** Never fails: what the service does not hear stays for the next time. */
export const sendLateSignOuts = serial(async (api: ApiClient): Promise<void> => {
  const ids = lateSignOuts.read()
  if (ids.length === 0) return
  try {
    // The page takes itself for offline for as long as somebody owes their password, and would not ask.
    const service = useAppStore.getState().online ? api : new ApiClient(api.cfg, () => null)
    await service.auth('/logout?scope=local', { session_ids: ids }, { jwt: null })
  } catch (failure) {
    console.warn('The sign-in service did not hear of a sign-out', failure)
    return
  }
  lateSignOuts.write(lateSignOuts.read().filter((id) => !ids.includes(id)))
})
