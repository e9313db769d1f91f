import { isConfirmed, type Session } from './session.ts'

export type TillState = {
  session: Session | null
  /** The server has answered. */
  line: boolean
  locked: boolean
  /** A customer is being served: the till's page is open, and its cart holds something. */
  serving: boolean
}

export type TillRights = {
  /** `server`: reads and sells there. `device`: reads the copies on this device and sells into its queue. */
  works: 'server' | 'device' | 'nowhere'
  /** What waits on this device goes out, each document under the name of its maker. */
  posts: boolean
  asksPassword: boolean
}

/**
 * Who stands at the till, and what that allows.
 *
 * | person                                                    | line | reads, sells | posts | asks for the password       |
 * | --------------------------------------------------------- | ---- | ------------ | ----- | --------------------------- |
 * | signed in                                                 | up   | server       | yes   |                             |
 * | signed in                                                 | down | device       |       |                             |
 * | recognised by this device alone, or the session has ended | down | device       |       |                             |
 * | the same, and the line is back                            | up   | device       |       | when the customer has gone  |
 * | locked                                                    |      | nowhere      | as if unlocked | on the lock screen |
 * | signed out, or refused by the service                     |      | nowhere      |       | on the login screen         |
 *
 * A device has one person: whoever signed in last, in all its windows.
 */
export function tillRights({ session, line, locked, serving }: TillState): TillRights {
  if (!session) return { works: 'nowhere', posts: false, asksPassword: false }
  const confirmed = isConfirmed(session)
  return {
    works: locked ? 'nowhere' : line && confirmed ? 'server' : 'device',
    posts: line && confirmed,
    asksPassword: line && !confirmed && !locked && !serving,
  }
}
