import { createPrivateKey, randomUUID } from 'node:crypto'
import type { Db } from '../database/connection.ts'
import { Refusal } from '../refusal.ts'
import type { Verdict } from './authority.ts'
import { readCertificate } from './certificates.ts'
import { standard } from './document-xml.ts'
import { postedDocument, type Source } from './posted-documents.ts'
import { firstPih, signDocument } from './signature.ts'
import { certificateOf, openSecrets } from './unit-secrets.ts'
import { sellerOf, type Unit } from './units.ts'

export interface ChainedDocument {
  status: Verdict['status']
  /** Null while the authority has not cleared the invoice of a business. */
  qr: string | null
  isNew: boolean
}

interface Link extends Unit {
  last_icv: number
  last_pih: string | null
  certificate_id: string | null
  secrets: Buffer | null
}

/**
 * The document of a sale or refund, signed unless it is already; null when there is nothing to sign. A refused one stays on
 * record, and another follows it when somebody asks for that by naming it: `refusedId`. The unit's row is the lock on its
 * counter and its chain: it is held from reading the last document to writing the next, and both are kept together or not
 * at all.
 */
export async function signOnce(db: Db, source: Source, refusedId?: string): Promise<ChainedDocument | null> {
  const changed = source.kind === 'refund' && (await unsignedSaleOf(db, source.id))
  if (changed) await signOnce(db, { kind: 'sale', id: changed })
  const unit = await db.row<Link>`
    select u.*, (select secrets from platform.einvoicing_certificates where id = u.certificate_id) as secrets
      from platform.einvoicing_units u for update of u`
  const known = await db.row<ChainedDocument & { id: string }>`
    select id, status, qr, false as "isNew" from zatca_invoices where sale_id = ${source.id} or refund_id = ${source.id}
     order by icv desc limit 1`
  if (known && !(known.status === 'rejected' && known.id === refusedId)) return known
  if (!unit?.secrets) {
    throw new Refusal('المتجر غير مرتبط بالفوترة الإلكترونية — اربط شهادة زاتكا من الإعدادات أولاً', {
      status: 409,
      code: 'not_onboarded',
    })
  }
  const posted = await postedDocument(db, source, unit.invoice_type_flag.startsWith('1'))
  if (!posted) {
    await db.rows`delete from platform.einvoicing_queue where kind = ${source.kind} and source_id = ${source.id}`
    return null
  }
  const secrets = openSecrets(unit.secrets)
  const pih = unit.last_pih ?? firstPih
  const icv = unit.last_icv + 1
  const uuid = randomUUID()
  const { xml, hash, qr } = signDocument(
    { ...posted, uuid, icv, pih, seller: sellerOf(unit) },
    createPrivateKey(secrets.key),
    readCertificate(certificateOf(secrets)),
    new Date(),
  )
  const shown = posted.subtype === standard ? null : qr
  await db.rows`
    with document as (
      insert into zatca_invoices (icv, doc_type, subtype, uuid, invoice_number, sale_id, refund_id, signed_xml, qr, invoice_hash, pih)
      values (${icv}, ${posted.type}, ${posted.subtype}, ${uuid}, ${posted.number}, ${source.kind === 'sale' ? source.id : null},
        ${source.kind === 'refund' ? source.id : null}, ${xml}, ${shown}, ${hash}, ${pih})
    ), unit as (
      update platform.einvoicing_units set last_icv = ${icv}, last_pih = ${hash}
    )
    insert into platform.einvoicing_queue (kind, source_id, certificate_id)
    values (${source.kind}, ${source.id}, ${unit.certificate_id})
    on conflict (tenant_id, kind, source_id) do update set certificate_id = excluded.certificate_id`
  return { status: 'pending', qr: shown, isNew: true }
}

/** Goods may come back before anybody has asked for the invoice that their note changes: it takes its place first. */
const unsignedSaleOf = (db: Db, refundId: string) => db.value<string>`
  select r.sale_id from refunds r join platform.einvoicing_queue q on q.kind = 'sale' and q.source_id = r.sale_id
   where r.id = ${refundId} and q.certificate_id is null`
