/*
 * Turns a one-time code into a certificate that the store's unit can sign with. The unit is read
 * and a fresh key drawn; then a mock unit certifies itself, while any other trades the code for a
 * trial certificate, shows signed samples and asks for the lasting one. Key and credentials are
 * sealed together and tied to the unit in a second database call, so no connection is held while
 * the authority is spoken to. A failure before that call leaves the stored unit as it was.
 */
import { createPrivateKey, randomUUID } from 'node:crypto'
import { recordActivity } from '../activity.ts'
import type { Caller } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { Refusal } from '../refusal.ts'
import type { DocumentLine } from './amounts.ts'
import { type Authority, authorityAt, type Credentials } from './authority.ts'
import {
  type CertificateSubject,
  certificateRequest,
  drawKey,
  ownCertificate,
  readCertificate,
} from './certificates.ts'
import { type DocumentType, type Seller, simplified, standard } from './document-xml.ts'
import type { EInvoicing } from './issue.ts'
import { hasten } from './sender.ts'
import { firstPih, signDocument } from './signature.ts'
import { certificateOf, sealSecrets } from './unit-secrets.ts'
import { assertComplete, dropUnusedCertificates, sellerOf, type Unit, unitSummary } from './units.ts'

/** Registers the store's unit with the authority: from then on its sales and refunds are signed. */
export async function onboard({ database, authority }: EInvoicing, caller: Caller, code: string) {
  const unit = await database.as(caller, 'procedures', readUnit)
  const seller = sellerOf(unit)
  const key = drawKey()
  // The key is kept as text because the secrets are sealed as JSON, which a key object would not
  // survive; the trials read it back from the same text.
  const pem = key.export({ type: 'pkcs8', format: 'pem' }).toString()
  // The last piece between hyphens: "a-b-c" gives "c", and a serial without a hyphen is taken
  // whole.
  const serial = unit.egs_serial.split('-').at(-1)
  const subject: CertificateSubject = {
    commonName: `Vantu-${serial}-${unit.vat_number}`,
    organization: seller.name,
    unit: unit.organization_unit,
    egsSerial: unit.egs_serial,
    vatNumber: unit.vat_number,
    invoiceTypeFlag: unit.invoice_type_flag,
    address: `${seller.address.building} ${seller.address.street} ${seller.address.city}`,
  }
  let credentials: Credentials
  if (unit.environment === 'mock') {
    const certificate = ownCertificate(subject, key, new Date())
    // Wrapped in base64 like the authority's tokens, so that certificateOf can unwrap both alike.
    credentials = { token: Buffer.from(certificate).toString('base64'), password: '' }
  } else {
    const gateway = authorityAt(authority, unit.environment)
    const trial = await gateway.requestTrialCertificate(
      certificateRequest(subject, key, unit.environment),
      code,
    )
    // Has to finish before the next request: an error in any trial ends the onboarding here, with
    // nothing stored.
    await sendTrials(gateway, trial, pem, seller, unit.invoice_type_flag)
    credentials = await gateway.requestCertificate(trial)
  }
  const secrets = sealSecrets({ ...credentials, key: pem })
  return database.as(caller, 'procedures', async (db) => {
    // The unit may have been edited while the authority was answering. The update matches only if
    // environment, VAT number and type flag are still those the certificate was made for;
    // otherwise no row comes back.
    const current = await db.row`
      with certificate as (
        insert into platform.einvoicing_certificates (environment, common_name, secrets)
        values (${unit.environment}, ${subject.commonName}, ${secrets}) returning id
      )
      update platform.einvoicing_units set certificate_id = certificate.id, onboarded_at = now() from certificate
       where (environment, vat_number, invoice_type_flag) = (${unit.environment}, ${unit.vat_number}, ${unit.invoice_type_flag})
      returning tenant_id`
    if (!current)
      throw new Refusal('تغيّرت بيانات المنشأة أثناء الربط — أعد المحاولة برمز جديد', { status: 409 })
    // Comes after the update, when the unit already points to its new certificate.
    await dropUnusedCertificates(db)
    // Queued documents that nobody holds become due now, so the sender takes them up without
    // waiting out their postponement.
    await hasten(db)
    await recordActivity(db, {
      action: 'settings_updated',
      entityType: 'store',
      details: `ربط الفوترة الإلكترونية (${unit.environment})`,
    })
    return unitSummary(db)
  })
}

async function readUnit(db: Db): Promise<Unit> {
  const unit = await db.row<Unit>`select * from platform.einvoicing_units`
  if (!unit) {
    throw new Refusal('احفظ بيانات المنشأة والعنوان الوطني قبل الربط', { status: 409, code: 'unit_missing' })
  }
  // A reset may have moved a trial's unit to production.
  assertComplete(unit)
  return unit
}

/** The authority gives a certificate to whoever has shown one document of each kind that the unit may issue. */
async function sendTrials(
  authority: Authority,
  trial: Credentials,
  pem: string,
  seller: Seller,
  flag: string,
): Promise<void> {
  const key = createPrivateKey(pem)
  const certificate = readCertificate(certificateOf(trial))
  // The first two characters of the flag switch the kinds on, in this order: "0100" leaves only
  // simplified, so three documents are sent; "1100" gives six.
  const kinds = [standard, simplified].filter((_, position) => flag[position] === '1')
  const types: readonly DocumentType[] = ['388', '381', '383']
  const now = new Date()
  // The samples form a chain of their own from the first hash, with a counter from 1, apart from
  // the unit's real documents.
  let pih = firstPih
  let icv = 0
  for (const subtype of kinds) {
    for (const type of types) {
      icv += 1
      const uuid = randomUUID()
      const number = `TRIAL-${icv}`
      // The invoice type comes first, so TRIAL-1 is an invoice and exists before any note names
      // it. The amounts agree with the one line: 1 net at 15% is 0.15 tax and 1.15 in total.
      const { xml, hash } = signDocument(
        {
          type,
          subtype,
          number,
          uuid,
          date: now.toISOString().slice(0, 10),
          time: now.toISOString().slice(11, 19),
          seller,
          buyer:
            subtype === standard
              ? { name: seller.name, vatNumber: trialBuyer, address: seller.address.street }
              : null,
          paymentCode: '10',
          changes: type === '388' ? null : { number: 'TRIAL-1', reason: trialLine.name },
          lines: [trialLine],
          total: 1.15,
          tax: 0.15,
          icv,
          pih,
        },
        key,
        certificate,
        now,
      )
      // The next sample names this hash as its predecessor, which is why they are made one after
      // another and not in parallel.
      pih = hash
      await authority.checkTrialDocument(trial, { xml, hash, uuid, isStandard: subtype === standard })
    }
  }
}

/** Of the authority's own samples: nobody sells to himself. */
const trialBuyer = '399999999800003'

// untranslated: stands in the document
const trialLine: DocumentLine = {
  name: 'تجربة',
  quantity: 1,
  net: 1,
  listPrice: 1,
  category: 'S',
  rate: 15,
  reason: '',
}
