/*
 * Tries the sign-in by touch with a real P-256 key pair, so signatures are truly made and checked,
 * while the service and the Android sensor are faked. The first group gives raw and DER signatures
 * to the verifier and malformed bytes to the DER parser. The second seals sara's vault, runs
 * biometricSignIn against a service that answers, refuses or loses the line, and compares the
 * outcome and the number of touches. The faked sensor signs with the private half of the pair
 * whose public half lies on the card, so the two must stay together.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { ApiError } from '#src/core/api-error.ts'
import { biometricMessage } from '#src/core/biometric-message.ts'
import { parseTokenResponse } from '#src/core/session.ts'
import type { BiometricStaffRecord } from '#src/core/session-manager.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { insideAndroidShell } from '#tests/native-shell.ts'
import { tokenAnswer } from '#tests/sign-in-stand-in.ts'
import { bytesToBase64 } from './base64.ts'
import { biometricSignIn } from './biometric-sign-in.ts'
import { derSignatureToRaw, verifyBiometricSignature } from './biometric-signature.ts'
import type { SignInCall } from './sign-in-call.ts'
import { sealStaffVault } from './staff-vault.ts'

const curve = { name: 'ECDSA', namedCurve: 'P-256' }
const pair = await crypto.subtle.generateKey(curve, true, ['sign', 'verify'])
const publicKeySpki = bytesToBase64(await crypto.subtle.exportKey('spki', pair.publicKey))

/**
 * Web Crypto answers an ECDSA signature as two 32-byte numbers side by side, 64 bytes in all. The
 * message must come from biometricMessage, as in the verifier, or no signature would fit.
 */
async function signRaw(challenge: string, credentialId: string): Promise<Uint8Array<ArrayBuffer>> {
  const message = new TextEncoder().encode(biometricMessage(challenge, credentialId))
  return new Uint8Array(
    await crypto.subtle.sign({ name: 'ECDSA', hash: 'SHA-256' }, pair.privateKey, message),
  )
}

/** As Android's key store answers: two signed numbers without needless zeros. */
function toDer(raw: Uint8Array): Uint8Array<ArrayBuffer> {
  // Strips leading zeros down to at least one byte, then puts one back if the top bit is set,
  // since DER would read the number as negative. Bytes 00 9a … become 31 bytes, then 32 with the
  // zero before 9a.
  const number = (bytes: Uint8Array) => {
    let start = 0
    while (start < bytes.length - 1 && bytes[start] === 0) start += 1
    const plain = [...bytes.subarray(start)]
    if ((plain[0] ?? 0) & 0x80) plain.unshift(0)
    return [0x02, plain.length, ...plain]
  }
  const body = [...number(raw.subarray(0, 32)), ...number(raw.subarray(32))]
  // Two numbers of at most 33 bytes, with two header bytes apiece, make a body of 70 at most, so
  // its length fits in one byte.
  return Uint8Array.from([0x30, body.length, ...body])
}

describe('a signature', () => {
  it('is accepted in both forms, whatever bytes chance puts into it', async () => {
    // Numbers with leading zeros, and raw forms that begin like DER, come once in some hundred signatures.
    const kinds = { short: 0, likeDer: 0 }
    // The first three rounds are checked whatever they hold; later ones just when the first byte
    // is 0x30 or 0. The loop ends once both kinds have turned up.
    for (let round = 0; round < 6000 && (!kinds.short || !kinds.likeDer); round += 1) {
      const raw = await signRaw(`c${round}`, 'bio_1')
      // A raw signature that begins with 0x30 is first tried as DER, and has to be taken as raw
      // once that fails.
      if (raw[0] === 0x30) kinds.likeDer += 1
      else if (raw[0] === 0) kinds.short += 1
      else if (round > 2) continue
      const input = { publicKeySpki, credentialId: 'bio_1', challenge: `c${round}` }
      expect(await verifyBiometricSignature({ ...input, signature: bytesToBase64(raw) })).toBe(true)
      expect(await verifyBiometricSignature({ ...input, signature: bytesToBase64(toDer(raw)) })).toBe(true)
      expect(
        await verifyBiometricSignature({ ...input, challenge: 'another', signature: bytesToBase64(raw) }),
      ).toBe(false)
    }
    // Fails when the rounds ran out before both kinds came up, so the rare forms can't go untested
    // unnoticed.
    expect(Math.min(kinds.short, kinds.likeDer)).toBeGreaterThan(0)
  })

  // `first` replaces the leading byte: ones(33, 0) is a zero and 32 ones. With two headers of two
  // bytes and a second number of 32, the body is 69 long.
  const ones = (count: number, first = 1) => [first, ...Array(count - 1).fill(1)]
  it.each<[string, number[], boolean]>([
    ['33 bytes with a leading zero', [0x30, 69, 2, 33, ...ones(33, 0), 2, 32, ...ones(32)], true],
    ['33 bytes without one', [0x30, 69, 2, 33, ...ones(33), 2, 32, ...ones(32)], false],
    ['cut off', [0x30, 68, 2, 32, ...ones(32), 2, 32, ...ones(20)], false],
    ['no sequence', [0x31, 68, 2, 32, ...ones(32), 2, 32, ...ones(32)], false],
  ])('%s', (_form, bytes, valid) => {
    // A refusal is null, whose optional length is undefined; an accepted form gives 64 bytes.
    expect(derSignatureToRaw(Uint8Array.from(bytes))?.length).toBe(valid ? 64 : undefined)
  })
})

describe('a staff card', () => {
  // Offline sign-in needs both the native mode and the public key; the tests below take one or the
  // other away or exchange it.
  const card: BiometricStaffRecord = {
    credentialId: 'bio_1',
    publicKeySpki,
    userId: 'sara',
    email: 'sara@noor.test',
    displayName: 'سارة',
    role: 'cashier',
    tenantSlug: 'noor',
    mode: 'native_biometric',
    enrolledAt: '',
    lastUsedAt: '',
  }
  // Signs the challenge it is handed, so the same mock serves the service's challenge and one made
  // on the device.
  const biometricSign = vi.fn(async (input: { challenge: string; credentialId: string }) => ({
    signature: bytesToBase64(toDer(await signRaw(input.challenge, input.credentialId))),
  }))
  let leaveShell: () => void

  beforeEach(() => {
    vi.stubGlobal('localStorage', new MemoryStorage())
    leaveShell = insideAndroidShell({ biometricEnroll: async () => ({}), biometricSign })
    // Clears the count of calls but keeps the implementation; touches would otherwise add up from
    // test to test.
    biometricSign.mockClear()
  })
  afterEach(() => leaveShell())

  // A failure of this kind is what lets biometricSignIn go on without the service; others are
  // passed to the caller.
  const noLine = () => {
    throw new ApiError('', null, 'network')
  }
  const options = async () => ({ challenge: 'from-service', challenge_id: 'c1' })
  // By default the options arrive, so serviceOf(noLine) loses the line at the verify step, after
  // the touch.
  const serviceOf =
    (verify: () => unknown, ask: () => unknown = options): SignInCall =>
    async (path) =>
      path.endsWith('/options') ? ask() : verify()

  // The last column counts touches. In the third row the signature made for the service's
  // challenge is checked against the card's key on the device, which opens the vault without a
  // second touch.
  it.each<[string, SignInCall, object, number]>([
    ['signs in at the service', serviceOf(() => 'session'), { answer: 'session' }, 1],
    ['opens the vault without a line', serviceOf(noLine, noLine), { offline: { user: { id: 'sara' } } }, 1],
    [
      'asks for one touch when the line goes in between',
      serviceOf(noLine),
      { offline: { user: { id: 'sara' } } },
      1,
    ],
    [
      'is refused by the service and by nobody else',
      serviceOf(() => {
        // A 401 is an answer of the service, so the vault stays shut although sara has one here.
        throw new ApiError('', 401, 'biometric_invalid')
      }),
      { code: 'biometric_invalid' },
      1,
    ],
  ])('%s', async (_rule, call, outcome, touches) => {
    await sealStaffVault(parseTokenResponse(tokenAnswer({ id: 'sara' })), 'noor')
    // Turns a rejection into a value, so that one matcher serves both results and failures.
    expect(await biometricSignIn(call, card, null).catch((failure) => failure)).toMatchObject(outcome)
    expect(biometricSign).toHaveBeenCalledTimes(touches)
  })

  // The switch, the card's mode and the vault are checked before the sensor is asked: omar has no
  // vault here, and a passkey card is turned away by its mode.
  it.each<[string, Partial<BiometricStaffRecord>, boolean, string]>([
    ['of somebody who never signed in here', { userId: 'omar' }, true, 'offline'],
    ['of a browser passkey', { mode: 'webauthn' }, true, 'offline'],
    ['where the platform has switched it off', {}, false, 'offline_biometric_disabled'],
  ])('%s does not even ask for a touch without a line', async (_rule, patch, on, code) => {
    await sealStaffVault(parseTokenResponse(tokenAnswer({ id: 'sara' })), 'noor')
    if (!on) localStorage.setItem('vantu_pos_offline_bio_enabled', '0')
    const attempt = biometricSignIn(serviceOf(noLine, noLine), { ...card, ...patch }, null)
    await expect(attempt).rejects.toMatchObject({ code })
    expect(biometricSign).not.toHaveBeenCalled()
  })

  it('whose key is not the one that signs stays outside', async () => {
    await sealStaffVault(parseTokenResponse(tokenAnswer({ id: 'sara' })), 'noor')
    // The sensor still signs with `pair`, so the touch takes place but its signature does not fit
    // the key on the card.
    const other = await crypto.subtle.generateKey(curve, true, ['sign', 'verify'])
    const spki = bytesToBase64(await crypto.subtle.exportKey('spki', other.publicKey))
    const attempt = biometricSignIn(serviceOf(noLine, noLine), { ...card, publicKeySpki: spki }, null)
    await expect(attempt).rejects.toMatchObject({ code: 'biometric_invalid' })
  })
})
