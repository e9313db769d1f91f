import { z } from 'zod'
import { useAppStore } from '#src/core/app-store.ts'

const message = z.object({
  tenantId: z.string(),
  userId: z.string(),
  shift: z.object({ id: z.string(), openedAt: z.string(), openingCash: z.number() }).nullable(),
})

/** A shift that one window opens or closes is that of all of them: nothing is sold into a drawer that has been counted. */
export function shareShiftWithOtherWindows(): void {
  const channel = new BroadcastChannel('vantu_pos_shift')
  useAppStore.subscribe(({ shift, session, tenant }, before) => {
    // A sign-out forgets the shift, and closes none.
    const isSamePerson = session && session.user.id === before.session?.user.id
    if (!tenant || !isSamePerson || shift?.id === before.shift?.id) return
    channel.postMessage({ tenantId: tenant.id, userId: session.user.id, shift })
  })
  channel.addEventListener('message', ({ data }) => {
    const told = message.safeParse(data).data
    const { session, tenant, shift, setShift } = useAppStore.getState()
    if (!told || told.tenantId !== tenant?.id || told.userId !== session?.user.id) return
    if (told.shift?.id !== shift?.id) setShift(told.shift)
  })
}
