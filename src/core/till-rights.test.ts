/*
 * Walks through the table of who may do what at the till, one row for each situation. Every row
 * lays its differences over a quiet state and compares all three rights at once, so a change to
 * one that disturbs another shows up.
 */
import { expect, it } from 'vitest'
import type { Session } from './session.ts'
import { withoutKeys } from './session.ts'
import { type TillRights, tillRights } from './till-rights.ts'

const confirmed = { accessToken: 'head.claims.signature', refreshToken: 'r' } as Session
/**
 * The same person without keys: still known to the device, but not confirmed by the server.
 */
const known = withoutKeys(confirmed)
const [up, down, locked, serving] = [{ line: true }, { line: false }, { locked: true }, { serving: true }]

it.each<[string, Session | null, object, TillRights['works'], posts: boolean, asksPassword: boolean]>([
  ['signed in', confirmed, up, 'server', true, false],
  ['signed in, the line is down', confirmed, down, 'device', false, false],
  ['recognised by the device', known, down, 'device', false, false],
  ['the line is back', known, up, 'device', false, true],
  ['the line is back, a customer waits', known, { ...up, ...serving }, 'device', false, false],
  ['locked', confirmed, { ...up, ...locked }, 'nowhere', true, false],
  ['locked, and the line is back', known, { ...up, ...locked }, 'nowhere', false, false],
  ['signed out', null, up, 'nowhere', false, false],
])('%s', (_state, session, more, works, posts, asksPassword) => {
  // `more` comes last, so what a row names replaces these defaults.
  const state = { session, line: false, locked: false, serving: false, ...more }
  expect(tillRights(state)).toEqual({ works, posts, asksPassword })
})
