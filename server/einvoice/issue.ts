import { answerWithin } from '#src/core/answer-within.ts'
import { serial } from '#src/core/single-flight.ts'
import { type Caller, storeItself } from '../caller.ts'
import type { Database } from '../database/connection.ts'
import { logLine } from '../log.ts'
import type { Verdict } from './authority.ts'
import { signOnce } from './chain.ts'
import { claim, recordVerdict, send } from './delivery.ts'
import type { Source } from './posted-documents.ts'

export interface EInvoicing {
  database: Database
  /** Where the authority's gateway is. */
  authority: string
}

export const eInvoicing = (database: Database, env = process.env): EInvoicing => ({
  database,
  authority: env.EINVOICE_URL || 'https://gw-fatoora.zatca.gov.sa/e-invoicing',
})

export interface Issued {
  status: Verdict['status']
  already_signed: boolean
  qr: string | null
}

/** How long the authority is waited for, in milliseconds: while the receipt has its QR code, and while it has none. */
export interface Patience {
  withCode: number
  withoutCode: number
}

/**
 * Signs the document of a sale or refund and hands it to the authority. Whoever asks, and however often at once, there is
 * one document, and one try to send it at a time; without an answer it stays pending. Null when there is nothing to sign.
 * When patience ends, the answer is what is known by then, and sending goes on.
 */
export async function issueDocument(
  { database, authority }: EInvoicing,
  caller: Caller,
  source: Source,
  { patience, refusedId }: { patience?: Patience; refusedId?: string | undefined } = {},
): Promise<Issued | null> {
  const signed = await signerOf(caller.storeId)(database, caller, source, refusedId)
  if (!signed) return null
  const { document, claimed } = signed
  const known = { status: document.status, already_signed: !document.isNew, qr: document.qr }
  if (!claimed) return known
  const deliver = async () => {
    const verdict = await send(authority, claimed)
    const recorded = await database.as(storeItself(caller.storeId), 'procedures', (db) =>
      recordVerdict(db, source, claimed, verdict),
    )
    return { ...known, ...recorded }
  }
  if (!patience) return deliver()
  const delivery = deliver()
  // A failure in the background leaves the document held for a minute, and then to the next try.
  delivery.catch((error) => database.isOut(error) || logLine('An e-invoice was not recorded as sent', error))
  return answerWithin(known.qr ? patience.withCode : patience.withoutCode, delivery, known)
}

const signAndClaim = (database: Database, caller: Caller, source: Source, refusedId?: string) =>
  database.as(caller, 'procedures', async (db) => {
    const document = await signOnce(db, source, refusedId)
    return document && { document, claimed: await claim(db, source) }
  })

const signers = new Map<string, typeof signAndClaim>()

/** The tills of a store wait for one another here, and not with a connection to the database each. */
function signerOf(storeId: string): typeof signAndClaim {
  const signer = signers.get(storeId) ?? serial(signAndClaim)
  signers.set(storeId, signer)
  return signer
}
