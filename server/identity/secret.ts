import { createCipheriv, createDecipheriv, createHmac, hkdfSync, randomBytes } from 'node:crypto'
import { linkSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { StartProblem } from '../start-problem.ts'

type Purpose =
  'access tokens' | 'sealed values' | 'supervisor pins' | 'unknown addresses' | 'kept answers' | 'recognition'

let secret: string | undefined
const derivedKeys = new Map<Purpose, Buffer>()

/**
 * Called at start, before the first request. Several servers on one database need the same SERVER_SECRET; a
 * single one draws its own and keeps it beside its data. Whoever loses it signs everybody out, and sets up
 * authenticator apps, supervisor PINs and e-invoicing anew.
 */
export function openServerSecret(dataFolder: string, given = process.env.SERVER_SECRET): void {
  if (given && given.length < 32) {
    throw new StartProblem('SERVER_SECRET needs at least 32 random characters.')
  }
  secret = given || keptSecret(dataFolder)
  derivedKeys.clear()
}

export const secretFile = (dataFolder: string): string => join(dataFolder, 'secret')

const sizeOfSecret = (dataFolder: string): number | undefined =>
  statSync(secretFile(dataFolder), { throwIfNoEntry: false })?.size

export const hasKeptSecret = (dataFolder: string): boolean => Boolean(sizeOfSecret(dataFolder))

function keptSecret(dataFolder: string): string {
  const file = secretFile(dataFolder)
  if (!hasKeptSecret(dataFolder)) {
    mkdirSync(dataFolder, { recursive: true })
    // As a full disk may leave it.
    if (sizeOfSecret(dataFolder) === 0) rmSync(file)
    const draft = `${file}.${randomBytes(4).toString('hex')}`
    writeFileSync(draft, randomBytes(32).toString('base64url'), { mode: 0o600 })
    try {
      // A link appears whole or not at all, and never replaces the secret of a server that was quicker.
      linkSync(draft, file)
    } catch (error) {
      if ((error as { code?: string }).code !== 'EEXIST') throw error
    } finally {
      rmSync(draft)
    }
  }
  return readFileSync(file, 'utf8')
}

/** 32 bytes of their own for each purpose, so that what is learned of one says nothing of the others. */
export function serverKey(purpose: Purpose): Buffer {
  if (!secret) throw new Error('openServerSecret has not run')
  const known = derivedKeys.get(purpose)
  if (known) return known
  const key = Buffer.from(hkdfSync('sha256', secret, '', purpose, 32))
  derivedKeys.set(purpose, key)
  return key
}

/** For secrets that are only compared, and that whoever holds the database would guess from a plain hash. */
export const keyedHash = (purpose: Purpose, text: string): string =>
  createHmac('sha256', serverKey(purpose)).update(text).digest('base64url')

/** For secrets that the server itself has to read again: nobody who only holds the database can. */
export function seal(text: string): Buffer {
  const nonce = randomBytes(12)
  const cipher = createCipheriv('aes-256-gcm', serverKey('sealed values'), nonce)
  return Buffer.concat([nonce, cipher.update(text, 'utf8'), cipher.final(), cipher.getAuthTag()])
}

export function unseal(sealed: Buffer): string {
  const decipher = createDecipheriv('aes-256-gcm', serverKey('sealed values'), sealed.subarray(0, 12))
  decipher.setAuthTag(sealed.subarray(-16))
  return Buffer.concat([decipher.update(sealed.subarray(12, -16)), decipher.final()]).toString('utf8')
}
