/*
 * Checks that a device forgets the person who has left, together with the lists they have read,
 * even when its two storages disagree. The local storage holds the session, IndexedDB holds who
 * was here last and the lists, and the tests set the two apart to act out a killed browser or a
 * lost storage. Then forgetFormerPerson runs as at a start, and the tests look at the session, the
 * remaining keys and the sign-outs still to be reported.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, it, vi } from 'vitest'
import { readStoredSession, type Session, saveSession, setRememberMe } from '#src/core/session.ts'
import { openOfflineDb } from '#src/offline/database.ts'
import { createQueryPersister } from '#src/offline/query-persistence.ts'
import { deviceQueryStore, ownLists, queryStoreOf } from '#src/offline/query-store.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { accessToken } from '#tests/sign-in-stand-in.ts'
import { forgetFormerPerson, keepPerson, writeDevicePerson } from './device-person.ts'

const slice = (of: string) => `${ownLists}noor:${of}:1:0`
const read = (of: string) => queryStoreOf(of).put(slice(of), { value: `what ${of} has read` })
/**
 * Picks out the keys of lists; entries such as device_person don't match the pattern.
 */
const lying = async () => (await deviceQueryStore.keysBelow('')).filter((key) => /_lists:|rq_/.test(key))

/**
 * The session id sits inside the access token, and it is what the list of late sign-outs has to
 * show.
 */
const sessionOf = (id: string) =>
  ({ accessToken: accessToken({ sub: id, session_id: `session of ${id}` }), user: { id } }) as Session

/**
 * The disk comes first, so that it knows the new person before the local storage does.
 */
const signIn = async (id: string) => {
  await keepPerson(id)
  writeDevicePerson(id)
  saveSession(sessionOf(id))
}

beforeEach(async () => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  vi.stubGlobal('sessionStorage', new MemoryStorage())
  // Empties the table that also holds the noted person and the ended session. The till's own list,
  // put back below, belongs to nobody and has to outlive a change of person.
  const { kv } = await openOfflineDb()
  await kv.clear()
  await deviceQueryStore.put('till_lists:noor', 'tables')
})

it.each([
  ['somebody else signs in', () => keepPerson('omar')],
  ['they sign out', () => keepPerson('')],
  [
    'they sign in again for this window alone',
    async () => {
      // Without "remember me" the lists are left to nobody, so even sara's own go when she signs
      // in again.
      setRememberMe(false)
      await keepPerson('sara')
    },
  ],
])('what somebody has read goes once %s, and nothing of it comes late', async (_rule, change) => {
  await signIn('sara')
  await read('sara')
  expect(await lying()).toEqual([slice('sara'), 'till_lists:noor'])
  // Under way in another window while this one is left.
  await Promise.all([read('sara'), change(), read('sara')])
  // A write that starts after the change must leave nothing behind either.
  await read('sara')
  expect(await lying()).toEqual(['till_lists:noor'])
  expect(await queryStoreOf('sara').get(slice('sara'))).toBeUndefined()
})

// The columns are whom the disk has noted, the keys that remain, and the session that has to be
// ended. The saved session is sara's in each row.
it.each([
  ['whoever is here', 'sara', [slice('sara'), 'till_lists:noor'], null],
  // The browser was killed before its storage had reached the disk.
  ['whoever has signed out since', '', ['till_lists:noor'], 'session of sara'],
  ['whoever was here before somebody else', 'omar', ['till_lists:noor'], 'session of sara'],
])('a start with the saved session of %s', async (_whose, noted, kept, ended) => {
  await signIn('sara')
  await read('sara')
  await deviceQueryStore.put('rq_cache:noor', 'lists of everybody, by an earlier version')
  // Changes the disk alone; the local storage still holds sara's session, as after a kill that
  // came too early.
  await keepPerson(noted)
  if (noted === 'sara') await read('sara')

  const onForgotten = vi.fn()
  await forgetFormerPerson(onForgotten)
  expect(onForgotten).toHaveBeenCalledTimes(ended ? 1 : 0)
  expect(await lying()).toEqual(kept)
  expect(readStoredSession()?.user.id ?? null).toBe(ended ? null : 'sara')
  // Without an ended session this expects null, which is also what a missing key reads as.
  expect(localStorage.getItem('vantu_pos_late_sign_outs')).toBe(ended && JSON.stringify([ended]))
})

/**
 * One index names two queries, and the data of each lies under a key of its own, such as
 * rq_cache:noor:a:0. The till's list from beforeEach is removed first, so that what is found later
 * comes from the sorting.
 */
async function keepAsEarlierVersion(): Promise<void> {
  const listed = (name: string, id: string) => ({
    queryHash: `["${name}"]`,
    queryKey: [name],
    state: { status: 'success', dataUpdatedAt: 1 },
    slices: { id, count: 1 },
  })
  const queries = [listed('pos-dish-modifier-links', 'a'), listed('customers', 'b')]
  await deviceQueryStore.remove(['till_lists:noor'])
  await deviceQueryStore.put('rq_cache:noor', {
    timestamp: 1,
    buster: 'vantu-pos:1',
    clientState: { queries },
  })
  for (const id of ['a', 'b']) await deviceQueryStore.put(`rq_cache:noor:${id}:0`, { value: id })
}

it('of the lists that an earlier version kept for everybody, the till keeps those it sells by', async () => {
  await keepAsEarlierVersion()
  await forgetFormerPerson(vi.fn())
  // With no saved session the start does not wait for the disk, so the test has to.
  await vi.waitFor(async () => expect(await lying()).toEqual(['till_lists:noor', 'till_lists:noor:a:0']))
  // Reading it back shows that the moved index still finds its data: `a` is there, and the
  // customers are gone.
  const kept = await createQueryPersister('till_lists:noor').restoreClient()
  expect(kept?.clientState.queries.map(({ state }) => state.data)).toEqual(['a'])
})

it('a full disk, which has no room to sort them, lets nobody back in who has gone', async () => {
  await signIn('sara')
  await keepPerson('')
  await keepAsEarlierVersion()
  const { kv } = await openOfflineDb()
  // Bulk writes fail as on a full disk, while deletes still go through.
  const writing = vi.spyOn(kv, 'bulkPut').mockRejectedValue(new DOMException('', 'QuotaExceededError'))
  await forgetFormerPerson(vi.fn())
  writing.mockRestore()
  // The session was still in the local storage, so it is the start that removed it, in spite of
  // the failed sorting.
  expect(readStoredSession()).toBeNull()
  expect(await lying()).toEqual([])
})

it('a start without a saved session leaves nobody’s lists, and ends the one that was lost', async () => {
  await signIn('sara')
  await read('sara')
  // Notes the ended session on the disk as well. Clearing the local storage then loses the session
  // and the list of late sign-outs, and the start fills that list again from the note.
  await keepPerson('', 'session of sara')
  localStorage.clear()
  await forgetFormerPerson(vi.fn())
  await vi.waitFor(async () => expect(await lying()).toEqual(['till_lists:noor']))
  expect(localStorage.getItem('vantu_pos_late_sign_outs')).toBe('["session of sara"]')
})
