/*
 * Wraps check-in and check-out in two actions that report one common busy flag, so that a caller
 * can hold back both buttons while either runs.
 */
import { useApi } from '#src/core/runtime.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { attendanceReports, checkIn, checkOut } from './attendance.ts'

interface Person {
  userId: string
  name: string
}

/** Checks others in and out, one at a time. */
export function usePresence() {
  const api = useApi()
  const arriving = useAction({
    call: ({ userId }: Person) => checkIn(api, userId),
    // The person given to run comes back as the second argument, which is why callers pass a name
    // although the call itself needs userId alone.
    success: (_done, { name }) => `تم تسجيل حضور «${name}» بنجاح`,
    failure: 'تعذّر تسجيل الحضور',
    refresh: attendanceReports,
  })
  const leaving = useAction({
    call: ({ userId }: Person) => checkOut(api, userId),
    success: (_done, { name }) => `تم تسجيل انصراف «${name}» بنجاح`,
    failure: 'تعذّر تسجيل الانصراف',
    refresh: attendanceReports,
  })
  return {
    busy: arriving.busy || leaving.busy,
    arrive: (person: Person) => void arriving.run(person),
    leave: (person: Person) => void leaving.run(person),
  }
}
