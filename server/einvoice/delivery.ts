import { createPrivateKey } from 'node:crypto'
import type { Db } from '../database/connection.ts'
import { acceptEverything, authorityAt, type Environment, type Sent, type Verdict } from './authority.ts'
import { readCertificate } from './certificates.ts'
import { standard } from './document-xml.ts'
import type { Source } from './posted-documents.ts'
import { signAnew } from './signature.ts'
import { certificateOf, openSecrets } from './unit-secrets.ts'
import { dropUnusedCertificates } from './units.ts'

/** A signed document that nobody else is sending. */
export interface Claimed extends Sent {
  environment: Environment
  certificateId: string
  secrets: Buffer
}

/** Longer than the authority is waited for: a server that dies while sending leaves the document to the others. */
const holdSeconds = 60

/** The right to send a document, unless somebody is doing so or it has been taken already. */
export function claim(db: Db, { kind, id }: Source): Promise<Claimed | undefined> {
  return db.row<Claimed>`
    update platform.einvoicing_queue q
       set held_until = now() + make_interval(secs => ${holdSeconds})
      from zatca_invoices i, platform.einvoicing_certificates c
     where q.kind = ${kind} and q.source_id = ${id} and (held_until is null or held_until < now())
       and (i.sale_id = ${id} or i.refund_id = ${id}) and i.status <> 'rejected' and c.id = q.certificate_id
    returning i.signed_xml as xml, i.invoice_hash as hash, i.uuid, i.subtype = ${standard} as "isStandard", c.environment,
              c.id as "certificateId", c.secrets`
}

/** Each document goes under the certificate that signed it, and to where that one counts. */
export async function send(
  authority: string,
  { environment, secrets, ...document }: Claimed,
): Promise<Verdict> {
  if (environment === 'mock') return acceptEverything(document)
  return authorityAt(authority, environment).submit(openSecrets(secrets), document)
}

/** Keeps what the authority said of a document; without a word from it there will be another try. */
export async function recordVerdict(db: Db, source: Source, sent: Claimed, verdict: Verdict) {
  const isAccepted = verdict.status !== 'pending' && verdict.status !== 'rejected'
  // A business gets its QR code with the clearance.
  const qr = isAccepted && sent.isStandard ? qrIn(verdict.clearedXml ?? sent.xml) : null
  const row = await db.row<{ qr: string | null; invoice_number: string; isCurrent: boolean }>`
    update zatca_invoices
       set status = ${verdict.status}, errors = ${JSON.stringify(verdict.errors)}, warnings = ${JSON.stringify(verdict.warnings)},
           signed_xml = coalesce(${verdict.clearedXml ?? null}, signed_xml), qr = coalesce(${qr}, qr)
     where (sale_id = ${source.id} or refund_id = ${source.id}) and uuid = ${sent.uuid}
    returning qr, invoice_number, exists (
      select from platform.einvoicing_units where certificate_id = ${sent.certificateId}) as "isCurrent"`
  if (verdict.status === 'pending') {
    await postpone(db, source, verdict.errors[0]?.message ?? '')
    if (verdict.isUnknownUnit && !row?.isCurrent) await moveToCertificate(db, source, sent)
  } else {
    await db.rows`delete from platform.einvoicing_queue where kind = ${source.kind} and source_id = ${source.id}`
    await endWaiting(db)
  }
  if (!row?.isCurrent) await dropUnusedCertificates(db)
  if (verdict.status === 'rejected') await tellRejection(db, row?.invoice_number ?? '', verdict)
  return { status: verdict.status, qr: row?.qr ?? null }
}

/** Between two tries lies from half a minute to an hour. */
export async function postpone(db: Db, { kind, id }: Source, reason: string): Promise<void> {
  await db.rows`
    update platform.einvoicing_queue
       set held_until = null, tries = tries + 1,
           due_at = now() + least(interval '1 hour', interval '30 seconds' * 2 ^ least(tries, 10))
     where kind = ${kind} and source_id = ${id}`
  await tellWaiting(db, reason)
}

/**
 * The law gives a day to report a sale: whoever hears of refused documents hears of waiting ones in time, and once until all
 * are sent. The day, which is always the same, keeps it the only one of its kind.
 */
async function tellWaiting(db: Db, reason: string): Promise<void> {
  const since = await db.value<string | undefined>`
    select to_char(min(created_at) at time zone app.time_zone(), 'YYYY/MM/DD HH24:MI') from platform.einvoicing_queue
    having min(created_at) < now() - interval '2 hours'`
  if (!since) return
  await db.rows`
    insert into merchant_notifications (kind, source, severity, title, body, about, day)
    values ('zatca_waiting', 'zatca', 'danger', 'فواتير لم تصل إلى هيئة الزكاة والضريبة', ${`منذ ${since} — ${reason}`},
      app.store_id(), 'epoch')
    on conflict (tenant_id, kind, about, day) where about is not null do update set body = excluded.body`
}

async function endWaiting(db: Db): Promise<void> {
  // When the last two are sent at once, the second waits here for the first and finds none left.
  const notice = await db.row<{ id: string }>`
    select id from merchant_notifications where kind = 'zatca_waiting' and about = app.store_id() for update`
  if (!notice) return
  // A sale of this moment, which nobody has tried to send yet, is not waiting.
  await db.rows`
    delete from merchant_notifications n
     where id = ${notice.id} and not exists (
       select from platform.einvoicing_queue q where q.tries > 0 or q.created_at < n.created_at)`
}

/** The authority takes a renewed unit's documents under its new certificate alone. In another environment they count nowhere. */
async function moveToCertificate(db: Db, { kind, id }: Source, sent: Claimed): Promise<void> {
  const next = await db.row<{ id: string; secrets: Buffer }>`
    select c.id, c.secrets from platform.einvoicing_units u join platform.einvoicing_certificates c on c.id = u.certificate_id
     where c.environment = ${sent.environment}`
  if (!next) return
  const secrets = openSecrets(next.secrets)
  const certificate = readCertificate(certificateOf(secrets))
  const { xml, qr } = signAnew(sent.xml, createPrivateKey(secrets.key), certificate, new Date())
  await db.rows`
    update zatca_invoices set signed_xml = ${xml}, qr = case when qr is not null then ${qr} end where uuid = ${sent.uuid}`
  await db.rows`
    update platform.einvoicing_queue set certificate_id = ${next.id}, due_at = now() where kind = ${kind} and source_id = ${id}`
}

const qrIn = (xml: string): string | null =>
  />QR<\/cbc:ID>\s*<cac:Attachment>\s*<cbc:EmbeddedDocumentBinaryObject[^>]*>\s*([^<\s]+)/.exec(xml)?.[1] ??
  null

const tellRejection = (db: Db, number: string, { errors }: Verdict) => db.rows`
  insert into merchant_notifications (kind, source, severity, title, body)
  values ('zatca_rejected', 'zatca', 'danger', ${`رفضت هيئة الزكاة والضريبة المستند ${number}`},
    ${errors.map(({ message }) => message).join(' · ')})`
