/*
 * Checks the list of staff cards on a device: its limit, which card gives way to which, and the
 * order and hiding on the login screen. Cards go through the real read and write functions over an
 * in-memory storage that is renewed before each test.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { useAppStore } from '#src/core/app-store.ts'
import type { BiometricStaffRecord } from '#src/core/session-manager.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import {
  biometricMaxStaff,
  hiddenBiometricStaff,
  hideBiometricStaff,
  readBiometricStaff,
  saveBiometricStaff,
  unhideBiometricStaffOfUser,
  visibleBiometricStaff,
} from './biometric-staff.ts'

/**
 * The user id follows the credential id, so two cards belong to different people unless the patch
 * says otherwise.
 */
const card = (credentialId: string, patch: Partial<BiometricStaffRecord> = {}): BiometricStaffRecord => ({
  credentialId,
  userId: credentialId,
  email: '',
  displayName: credentialId,
  role: 'cashier',
  tenantSlug: 'noor',
  mode: 'native_biometric',
  enrolledAt: '',
  lastUsedAt: '2026-01-01',
  ...patch,
})
const ids = (cards: BiometricStaffRecord[]) => cards.map(({ credentialId }) => credentialId)
const setLimit = (limit: string) => useAppStore.setState({ settings: { auth_biometric_max_staff: limit } })

beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  setLimit('')
})

// Whole numbers from 1 to 50 count; anything else falls back to 30 and is not cut to the nearest
// bound.
it.each([
  ['5', 5],
  ['50', 50],
  ['0', 30],
  ['51', 30],
  ['abc', 30],
  ['', 30],
])('a limit of "%s" keeps %i cards', (limit, kept) => {
  setLimit(limit)
  expect(biometricMaxStaff()).toBe(kept)
})

it('keeps one card of each mode for a person in a store, and the newest when there is no room', () => {
  setLimit('3')
  saveBiometricStaff(card('old', { userId: 'sara' }))
  saveBiometricStaff(card('web', { userId: 'sara', mode: 'webauthn' }))
  // Replaces `old` though the slug is in capitals; `web` stays, being of another mode.
  saveBiometricStaff(card('new', { userId: 'sara', tenantSlug: 'NOOR' }))
  expect(ids(readBiometricStaff())).toEqual(['new', 'web'])
  saveBiometricStaff(card('omar'))
  saveBiometricStaff(card('lina'))
  // The fourth card pushes `web` off the end: lina, omar, new, web is cut to three.
  expect(ids(readBiometricStaff())).toEqual(['lina', 'omar', 'new'])
})

it('shows the cards of the store, the last used first, and a hidden one again after its owner signs in', () => {
  saveBiometricStaff(card('sara', { lastUsedAt: '2026-02-02' }))
  saveBiometricStaff(card('omar', { lastUsedAt: '2026-02-03' }))
  saveBiometricStaff(card('elsewhere', { tenantSlug: 'other' }))
  expect(ids(visibleBiometricStaff('Noor'))).toEqual(['omar', 'sara'])
  hideBiometricStaff('sara')
  expect([ids(visibleBiometricStaff('noor')), ids(hiddenBiometricStaff('noor'))]).toEqual([
    ['omar'],
    ['sara'],
  ])
  // Stamps the card with the present time as well, which puts sara ahead of omar.
  unhideBiometricStaffOfUser('sara', 'noor')
  expect(ids(visibleBiometricStaff('noor'))).toEqual(['sara', 'omar'])
})
