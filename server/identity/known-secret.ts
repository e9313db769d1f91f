import type { Database, Db } from '../database/connection.ts'
import { type Settings, storeCommand } from '../settings.ts'
import { StartProblem } from '../start-problem.ts'
import { hasKeptSecret, keyedHash, openServerSecret, secretFile, unseal } from './secret.ts'

type Place = Pick<Settings, 'databaseUrl' | 'dataFolder'>

/**
 * Opens the server's secret, which must be the one that this database knows: under another one e-invoicing, authenticator
 * apps and PINs would fail one by one.
 */
export async function openKnownSecret(database: Database, settings: Place): Promise<void> {
  const { dataFolder } = settings
  if (await knowsSecret(database, dataFolder)) return
  const file = secretFile(dataFolder)
  const fault = process.env.SERVER_SECRET
    ? 'SERVER_SECRET is not the secret that this database knows.'
    : hasKeptSecret(dataFolder)
      ? `The secret in ${file} is not the one that this database knows, and SERVER_SECRET is not set.`
      : `SERVER_SECRET is not set, and ${file} holds no secret.`
  throw new StartProblem(`${fault}
Without the right one e-invoicing, authenticator apps and PINs would fail, so nothing was started.
It is where the database was served before: SERVER_SECRET in the unit file or container of that server, or the file
"secret" in its data folder, or the last copy of either. Is it lost? ${storeCommand(settings, ' -- new-secret')}`)
}

/**
 * Whether the secret at hand is the right one. A database that knows none takes it, unless an earlier release has sealed
 * something there that it doesn't open; none is drawn where one is missing.
 */
export async function knowsSecret(database: Database, dataFolder: string): Promise<boolean> {
  const { known, sealed } = await database.platform(async (db) => {
    const known = await db.value<string>`select hash from platform.server_secret`
    return { known, sealed: known ? [] : await sealedTexts(db) }
  })
  const isUsed = known !== undefined || sealed.length > 0
  if (isUsed && !process.env.SERVER_SECRET && !hasKeptSecret(dataFolder)) return false
  openServerSecret(dataFolder)
  // One is enough: the others may be left from a secret that was lost before.
  if (sealed.length > 0 && !sealed.some(isOpened)) return false
  const hash = keyedHash('recognition', '')
  const first = await database.platform(
    (db) => db.value<string>`
      insert into platform.server_secret as known (hash) values (${hash})
      on conflict (only_one) do update set hash = known.hash returning hash`,
  )
  return first === hash
}

async function sealedTexts(db: Db): Promise<Buffer[]> {
  const rows = await db.rows<{ sealed: Buffer }>`
    select secrets as sealed from platform.einvoicing_certificates union all select secret from platform.totp_factors`
  return rows.map(({ sealed }) => sealed)
}

function isOpened(sealed: Buffer): boolean {
  try {
    unseal(sealed)
    return true
  } catch {
    // Under another secret.
    return false
  }
}

export interface Sealed {
  /** Stores whose documents are signed under a certificate. */
  stores: number
  apps: number
  pins: number
}

/** What only the server's secret opens. */
export const sealedValues = (database: Database): Promise<Sealed | undefined> =>
  database.platform(
    (db) => db.row<Sealed>`
      select (select count(*) from platform.einvoicing_units where certificate_id is not null) as stores,
             (select count(*) from platform.totp_factors where verified_at is not null) as apps,
             (select count(*) from platform.supervisor_pins) as pins`,
  )

/** For when the secret is lost: takes away what it alone opened, and the pages ask for that anew. */
export async function takeNewSecret(database: Database, dataFolder: string): Promise<void> {
  openServerSecret(dataFolder)
  await database.platform(async (db) => {
    await db.rows`delete from platform.totp_factors`
    await db.rows`delete from platform.supervisor_pins`
    // Their tills sell on, without documents.
    await db.rows`
      insert into merchant_notifications (tenant_id, kind, source, severity, title, body)
      select tenant_id, 'zatca_stopped', 'zatca', 'danger', 'توقفت الفوترة الإلكترونية',
             'ضاع مفتاح الخادم، ومعه شهادة زاتكا لهذا المتجر — اربطها من جديد في الإعدادات'
        from platform.einvoicing_units where certificate_id is not null`
    await db.rows`update platform.einvoicing_units set certificate_id = null, onboarded_at = null`
    // Signed, and never taken by the authority: it would want the password that is lost.
    const reason = [{ code: null, message: 'ضاع مفتاح التوقيع قبل إرسال المستند — أصدره من جديد' }]
    await db.rows`
      update zatca_invoices i set status = 'rejected', errors = ${JSON.stringify(reason)}
        from platform.einvoicing_queue q
       where q.certificate_id is not null and q.tenant_id = i.tenant_id and q.source_id in (i.sale_id, i.refund_id)
         and i.status = 'pending'`
    await db.rows`delete from platform.einvoicing_queue where certificate_id is not null`
    await db.rows`delete from platform.einvoicing_certificates`
    // Nobody can tell any more what was sent under these keys; the same key still answers what it answered.
    await db.rows`update idempotent_answers set arguments = ''`
    await db.rows`
      insert into platform.server_secret (hash) values (${keyedHash('recognition', '')})
      on conflict (only_one) do update set hash = excluded.hash`
  })
}
