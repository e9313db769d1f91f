import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { keyedHash } from './secret.ts'

/** About 50 ms and 32 MB a try on a small server: slow for a thief, not for a person. */
const cost = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 1024 * 1024 }

async function derive(secret: string, salt: Buffer, options = cost): Promise<Buffer> {
  await freeThread()
  try {
    return await new Promise((resolve, reject) =>
      scrypt(secret.normalize('NFKC'), salt, 32, options, (error, key) =>
        error ? reject(error) : resolve(key),
      ),
    )
  } finally {
    const next = waiting.shift()
    if (next) next()
    else free++
  }
}

// The process has four threads for slow work. One stays free: each new connection to the database needs it, and would wait
// for all the passwords that were sent before.
let free = 3
const waiting: Array<() => void> = []

async function freeThread(): Promise<void> {
  if (free > 0) free--
  else await new Promise<void>((resolve) => waiting.push(resolve))
}

/** A slow, salted hash of a password or PIN that carries its own settings. */
export async function hashSecret(secret: string): Promise<string> {
  const salt = randomBytes(16)
  const key = await derive(secret, salt)
  return ['scrypt', cost.N, cost.r, cost.p, salt.toString('base64url'), key.toString('base64url')].join('$')
}

export async function matchesSecret(secret: string, hash: string | null | undefined): Promise<boolean> {
  const [, n, r, p, salt, key] = (hash ?? absentHash).split('$')
  const derived = await derive(secret, Buffer.from(salt ?? '', 'base64url'), {
    ...cost,
    N: Number(n),
    r: Number(r),
    p: Number(p),
  })
  const expected = Buffer.from(key ?? '', 'base64url')
  return Boolean(hash) && expected.length === derived.length && timingSafeEqual(expected, derived)
}

/**
 * A PIN alone has to tell which supervisor typed it, so all PINs of a store share one salt. A few digits are guessed
 * quickly by whoever holds their hashes: the server's own key goes in first, and the database does not have it.
 */
export const hashPin = (pin: string, storeId: string): Promise<Buffer> =>
  derive(keyedHash('supervisor pins', pin), Buffer.from(storeId))

/** Compared where there is no hash, so that an unknown account takes as long to refuse as a wrong password. */
const absentHash = `scrypt$${cost.N}$${cost.r}$${cost.p}$${Buffer.alloc(16).toString('base64url')}$`
