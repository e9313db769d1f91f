/*
 * Runs an HTTP server on the loopback address that issues certificates and judges the invoices
 * signed with them. A unit trades a signing request and a one-time code for a token and password,
 * signs in with these, and passes six trials before its next certificate is issued. What is known
 * of a seller is kept in memory under its VAT number, so sellers with different numbers don't
 * disturb each other. Requests under `/test/` need no sign-in: they set a seller's mood or show
 * what was accepted from it.
 */
import { createPublicKey, generateKeyPairSync, sign, verify } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage } from 'node:http'
import { CertificationRequest } from '@peculiar/asn1-csr'
import { AsnConvert } from '@peculiar/asn1-schema'
import {
  AttributeTypeAndValue,
  AttributeValue,
  Certificate,
  Name,
  RelativeDistinguishedName,
  TBSCertificate,
  Validity,
} from '@peculiar/asn1-x509'
import { faultsInInvoice } from './read-invoice.ts'

/** Plays the tax authority's gateway, and believes nothing that it can check. */
export interface TaxAuthority {
  origin: string
  stop(): Promise<void>
}

/**
 * What it does for a seller: take documents, keep silent, refuse them, never answer until the mood changes, or know none of
 * the certificates that it has issued so far.
 */
export type Mood = 'open' | 'away' | 'refusing' | 'slow' | 'estranged'

interface Seller {
  mood: Mood
  /** By the token that the unit signs in with. */
  certificates: Map<string, { password: string; text: string }>
  trials: string[]
  taken: { uuid: string; path: string }[]
  /**
   * Wakes the requests held back in the slow mood, one function for each.
   */
  waiting: (() => void)[]
}

const oneTimeCode = '123456'

export async function startTaxAuthority(): Promise<TaxAuthority> {
  const sellers = new Map<string, Seller>()
  // Makes the seller at its first mention, so a test can set a mood before the unit has asked for
  // a certificate.
  const sellerOf = (vatNumber: string): Seller => {
    const known = sellers.get(vatNumber)
    if (known) return known
    const seller: Seller = { mood: 'open', certificates: new Map(), trials: [], taken: [], waiting: [] }
    sellers.set(vatNumber, seller)
    return seller
  }
  const server = createServer(async (request, response) => {
    const reply = (status: number, body: object) => {
      response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body))
    }
    try {
      const body = JSON.parse((await textOf(request)) || '{}')
      // `/simulation/compliance/invoices` and `/core/compliance/invoices` both become
      // `/compliance/invoices`.
      const path = request.url?.replace(/^\/(developer-portal|simulation|core)/, '') ?? ''
      if (path === '/test/mood') {
        const seller = sellerOf(body.vatNumber)
        seller.mood = body.mood
        if (seller.mood === 'estranged') seller.certificates.clear()
        // The mood is set before this, because a woken request looks at it again. Any call frees
        // those that wait, even one that sets `slow` once more.
        for (const go of seller.waiting.splice(0)) go()
        return reply(200, {})
      }
      if (path === '/test/seen') {
        const { trials, taken } = sellerOf(body.vatNumber)
        return reply(200, { trials, taken })
      }
      if (path === '/compliance') {
        if (request.headers.otp !== oneTimeCode) {
          return reply(400, { errors: [{ code: 'Invalid-OTP', message: 'The provided OTP is invalid' }] })
        }
        const { vatNumber, text } = certify(Buffer.from(body.csr, 'base64').toString())
        return reply(200, issue(sellerOf(vatNumber), text, vatNumber))
      }
      const known = signedIn(request, sellers)
      if (!known) return reply(401, { message: 'Unauthorized' })
      const { seller, certificate, vatNumber } = known
      if (path === '/production/csids') {
        if (seller.trials.length < 6) return reply(400, { errors: ['Missing compliance steps'] })
        // The same certificate has the same token, so the new password replaces the old: a
        // seller's first is numbered 0, and this one, with one certificate in the map, 1.
        return reply(200, issue(seller, certificate.text, vatNumber))
      }
      // The certificate was looked up before the wait, so a request held here is still judged by
      // it after the seller's certificates are cleared.
      if (seller.mood === 'slow') await new Promise<void>((resolve) => seller.waiting.push(resolve))
      if (seller.mood === 'away') return reply(503, {})
      const xml = Buffer.from(body.invoice, 'base64').toString()
      const faults = faultsInInvoice(xml, { hash: body.invoiceHash, uuid: body.uuid }, certificate.text)
      // Added to the real faults, so that even a faultless invoice is refused.
      if (seller.mood === 'refusing') faults.push('The buyer does not exist')
      if (faults.length > 0) {
        const errorMessages = faults.map((message) => ({ type: 'ERROR', code: 'BR-KSA-00', message }))
        return reply(400, { validationResults: { errorMessages, status: 'ERROR' } })
      }
      if (path === '/compliance/invoices') {
        seller.trials.push(body.uuid)
        return reply(200, { validationResults: { status: 'PASS' } })
      }
      // Only accepted documents stand in `taken`: one that was refused, or sent as a trial, may
      // come again under its UUID.
      if (seller.taken.some(({ uuid }) => uuid === body.uuid)) return reply(409, { message: 'Duplicate' })
      seller.taken.push({ uuid: body.uuid, path })
      const isCleared = path === '/invoices/clearance/single'
      const answer = isCleared
        ? { clearanceStatus: 'CLEARED', clearedInvoice: body.invoice }
        : { reportingStatus: 'REPORTED' }
      return reply(200, { validationResults: { status: 'PASS' }, ...answer })
    } catch (error) {
      reply(500, { message: String(error) })
    }
  })
  server.listen(0, '127.0.0.1')
  // Port 0 lets the system choose, and the number is known only once the server listens.
  await once(server, 'listening')
  return {
    origin: `http://127.0.0.1:${(server.address() as { port: number }).port}`,
    async stop() {
      // Requests held by the slow mood would otherwise keep the server from closing.
      server.closeAllConnections()
      server.close()
      await once(server, 'close')
    },
  }
}

async function textOf(request: IncomingMessage): Promise<string> {
  const parts: Buffer[] = []
  for await (const part of request) parts.push(part as Buffer)
  // Joined before decoding, since a letter of several bytes may be split between two parts.
  return Buffer.concat(parts).toString()
}

function issue(seller: Seller, text: string, vatNumber: string) {
  const token = Buffer.from(text).toString('base64')
  const password = `${vatNumber}-${seller.certificates.size}`
  seller.certificates.set(token, { password, text })
  return { requestID: 1234, dispositionMessage: 'ISSUED', binarySecurityToken: token, secret: password }
}

function signedIn(request: IncomingMessage, sellers: Map<string, Seller>) {
  // Cuts off `Basic `. Base64 has no colon, so the first one ends the token; without a header the
  // token is empty and matches no seller.
  const [token = '', password] = Buffer.from(request.headers.authorization?.slice(6) ?? '', 'base64')
    .toString()
    .split(':')
  for (const [vatNumber, seller] of sellers) {
    const certificate = seller.certificates.get(token)
    if (certificate && certificate.password === password) return { seller, certificate, vatNumber }
  }
}

const issuer = generateKeyPairSync('ec', { namedCurve: 'secp256k1' })
const commonName = new AttributeTypeAndValue({
  type: '2.5.4.3',
  value: new AttributeValue({ utf8String: 'STAND-IN-CA' }),
})
const issuerName = new Name([new RelativeDistinguishedName([commonName])])

/** Makes a certificate of a request that its own key has signed. */
function certify(pem: string): { text: string; vatNumber: string } {
  const der = Buffer.from(pem.replace(/-----.*-----|\s/g, ''), 'base64')
  const request = AsnConvert.parse(der, CertificationRequest)
  const info = request.certificationRequestInfo
  const key = Buffer.from(AsnConvert.serialize(info.subjectPKInfo))
  const publicKey = createPublicKey({ key, type: 'spki', format: 'der' })
  if (publicKey.asymmetricKeyDetails?.namedCurve !== 'secp256k1') throw new Error('wrong curve')
  const isOwn = verify(
    'sha256',
    Buffer.from(request.certificationRequestInfoRaw ?? AsnConvert.serialize(info)),
    publicKey,
    Buffer.from(request.signature),
  )
  if (!isOwn) throw new Error('the request is not signed by its key')
  // Latin-1 makes one character of each byte, so digits stay readable within the binary. The first
  // run such as 300000000000003 counts.
  const vatNumber = /3\d{13}3/.exec(der.toString('latin1'))?.[0]
  if (!vatNumber) throw new Error('the request names no VAT number')
  // Versions count from zero, so 2 means X.509 v3.
  const content = new TBSCertificate({
    version: 2,
    serialNumber: Uint8Array.of(0x4b, 1, 2, 3).buffer,
    signature: request.signatureAlgorithm,
    issuer: issuerName,
    validity: new Validity({ notBefore: new Date(), notAfter: new Date(Date.now() + 86_400_000) }),
    subject: info.subject,
    subjectPublicKeyInfo: info.subjectPKInfo,
  })
  const certificate = new Certificate({
    tbsCertificate: content,
    signatureAlgorithm: request.signatureAlgorithm,
    signatureValue: new Uint8Array(
      sign('sha256', Buffer.from(AsnConvert.serialize(content)), issuer.privateKey),
    ).buffer,
  })
  // Bare base64 without PEM lines, because `faultsInInvoice` compares it as text with the
  // certificate in the invoice.
  return { text: Buffer.from(AsnConvert.serialize(certificate)).toString('base64'), vatNumber }
}
