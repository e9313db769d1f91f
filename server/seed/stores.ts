import { randomInt } from 'node:crypto'
import { businessTypes } from '#src/access/business-types.ts'
import { countryTable } from '#src/core/countries.ts'
import { currencyByCode } from '#src/core/money.ts'
import type { Database, Db } from '../database/connection.ts'
import { hashSecret } from '../identity/passwords.ts'

export interface NewStore {
  /** The name in the store's address. */
  slug: string
  name: string
  businessType?: string
  country?: string
  owner: {
    email: string
    name: string
    password?: string
    /** The address may own a store already: the same account then opens this one too. */
    link?: boolean
  }
}

export interface CreatedStore {
  storeId: string
  ownerId: string
  /** Shown once: only its hash is kept. Null when an account of another store was linked, which keeps its password. */
  password: string | null
}

const timeZones: Readonly<Record<string, string>> = {
  SA: 'Asia/Riyadh',
  YE: 'Asia/Aden',
  AE: 'Asia/Dubai',
  EG: 'Africa/Cairo',
  KW: 'Asia/Kuwait',
  QA: 'Asia/Qatar',
  BH: 'Asia/Bahrain',
  OM: 'Asia/Muscat',
  JO: 'Asia/Amman',
  IQ: 'Asia/Baghdad',
  SD: 'Africa/Khartoum',
}

/**
 * Makes a store that can sell at once: its accounts, main branch, tax rates, settings and owner. What `fill` adds comes
 * into being with it or not at all.
 */
export async function createStore(
  database: Database,
  wanted: NewStore,
  fill?: (db: Db) => Promise<void>,
): Promise<CreatedStore> {
  const businessType = wanted.businessType ?? 'general'
  if (!businessTypes.some((type) => type.id === businessType)) {
    throw new Error(
      `Unknown business type "${businessType}". Known: ${businessTypes.map((type) => type.id).join(', ')}`,
    )
  }
  const country = countryTable.find((row) => row.code === (wanted.country ?? 'SA').toUpperCase())
  if (!country) {
    throw new Error(
      `Unknown country "${wanted.country}". Known: ${countryTable.map((row) => row.code).join(', ')}`,
    )
  }
  const drawn = wanted.owner.password ?? drawPassword()
  const hash = await hashSecret(drawn)

  const { decimals, smallChange } = currencyByCode(country.currency)

  return database.platform(async (db) => {
    const storeId = (await db.value<string>`
      insert into stores (slug, name, business_type, country, currency, decimals, small_change, time_zone)
      values (${wanted.slug}, ${wanted.name}, ${businessType}, ${country.code}, ${country.currency},
              ${decimals}, ${smallChange}, ${timeZones[country.code] ?? 'UTC'})
      returning id`) as string
    await db.query(`select set_config('vantu.store', $1, true)`, [storeId])
    await db.query('select app.seed_accounts($1)', [storeId])
    await db.query('insert into branches (name, code, is_main) values ($1, $2, true)', [
      'الفرع الرئيسي',
      'MAIN',
    ])
    await seedTaxRates(db, country.defaultTaxRate)
    await db.query(`insert into settings (key, value) select key, value from jsonb_each_text($1::jsonb)`, [
      JSON.stringify({
        business_name: wanted.name,
        country: country.code,
        currency: country.currency,
        tax_rate: String(country.defaultTaxRate),
      }),
    ])
    const owned = await ownedBy(db, wanted.owner.email)
    if (owned[0] && !wanted.owner.link) throw new Error(ownsAlready(owned))
    const accountId = owned[0]?.user_id
    const ownerId = await addMember(db, { ...wanted.owner, role: 'owner', passwordHash: hash, accountId })
    await fill?.(db)
    return { storeId, ownerId, password: accountId ? null : drawn }
  })
}

interface OwnedStore {
  user_id: string
  slug: string
  name: string
}

/**
 * An account that only works in other stores is never shared with a new one: whoever has hired its person may know the
 * password.
 */
const ownedBy = (db: Db, email: string) => db.rows<OwnedStore>`
  select m.user_id, s.slug, s.name from staff m join stores s on s.id = m.tenant_id
   where m.email = ${asAddress(email)} and m.role = 'owner' order by s.created_at`

function ownsAlready(stores: readonly OwnedStore[]): string {
  const list = stores.map(({ slug, name }) => `  ${slug}  ${name}`).join('\n')
  return `This address owns a store already:\n${list}\nWith --link the same account opens the new store too.`
}

async function seedTaxRates(db: Db, standard: number): Promise<void> {
  await db.query(
    `insert into tax_rates (name, rate, kind, zatca_code, is_default)
     values
       ('ضريبة القيمة المضافة', $1::numeric, 'standard', 'S', true), ('صفرية', 0, 'zero', 'Z', false),
       ('معفاة', 0, 'exempt', 'E', false)`,
    [standard],
  )
}

/** Adds somebody to the store of the running transaction, with an account that opens this store alone; answers whose it is. */
export async function addMember(
  db: Db,
  member: {
    email: string
    name: string
    role: string
    passwordHash: string | null
    /** The store whose admin chose the password; left out when the platform drew it. */
    passwordGivenBy?: string
    permissions?: Record<string, boolean>
    /** An account of another store, which opens this one too and keeps its password. */
    accountId?: string | undefined
  },
): Promise<string> {
  const email = asAddress(member.email)
  const { accountId, name, role, permissions = {} } = member
  const userId =
    accountId ??
    ((await db.value<string>`
      insert into platform.accounts (email, display_name, password_hash, password_given_by)
      select case when not exists (select from platform.accounts where email = ${email}) then ${email} end, ${name},
             ${member.passwordHash}, ${member.passwordGivenBy}
      returning id`) as string)
  if (accountId) await db.rows`update staff set is_shared_account = true where user_id = ${accountId}`
  await db.query(
    `insert into staff (user_id, display_name, email, role, permissions, is_shared_account) values ($1, $2, $3, $4, $5, $6)`,
    [userId, name, email, role, JSON.stringify(permissions), accountId !== undefined],
  )
  return userId
}

const asAddress = (email: string) => email.trim().toLowerCase()

/** Easy to read out and to type, with some 64 bits of chance. */
export function drawPassword(): string {
  const letters = 'abcdefghjkmnpqrstuvwxyz23456789'
  const group = () => Array.from({ length: 4 }, () => letters[randomInt(letters.length)]).join('')
  return [group(), group(), group(), group()].join('-')
}
