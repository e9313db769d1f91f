import { subdomainStoreSlug } from '#src/core/config.ts'
import type { Db } from '../database/connection.ts'
import { Refusal } from '../refusal.ts'
import type { Identity, Visit } from './visit.ts'

export interface StoreAddress {
  id: string
  slug: string
  name: string
}

/**
 * The store that the client names, else the one whose address the page has; nothing when neither says. A page on a store's
 * own domain is written by whoever holds that domain: nobody gets into another store there.
 */
export async function storeOf(
  db: Db,
  identity: Pick<Identity, 'siteDomain'>,
  visit: Visit,
  slug: string | null | undefined,
): Promise<StoreAddress | undefined> {
  const host = visit.page.hostname
  const named = slug?.trim().toLowerCase() || subdomainStoreSlug(host, identity.siteDomain)
  const store = await db.row<StoreAddress & { status: string; is_elsewhere: boolean }>`
    select id, slug, name, status,
           exists (select from stores own where own.host = ${host} and own.id <> s.id) as is_elsewhere
      from stores s where slug = ${named} or (${named}::text is null and host = ${host})`
  if (store?.is_elsewhere) {
    throw new Refusal('هذا العنوان يخص متجراً آخر — افتح متجرك من رابطه ثم سجّل الدخول', {
      status: 403,
      code: 'login_scope_mismatch',
    })
  }
  if (named && !store) throw new Refusal('المتجر غير موجود', { status: 404, code: 'tenant_not_found' })
  if (store && store.status !== 'active') {
    throw new Refusal('هذا المتجر موقوف — تواصل مع الدعم الفني', { status: 403, code: 'login_scope_denied' })
  }
  return store
}

/**
 * True for a page that this platform serves: the server's own address, the site and its sub-domains, and the
 * stores' own domains. A sign-in hands its ticket to no other.
 */
export async function isOwnPage(
  db: Db,
  identity: Pick<Identity, 'siteDomain'>,
  visit: Visit,
  page: URL,
): Promise<boolean> {
  const { server } = visit
  // What began on an encrypted page never ends on an open one.
  if (page.protocol !== 'https:' && (page.protocol !== 'http:' || server.protocol !== 'http:')) return false
  const isBelow = (domain: string) => page.hostname === domain || page.hostname.endsWith(`.${domain}`)
  const isLocal = server.hostname === 'localhost' || server.hostname.endsWith('.localhost')
  const site = identity.siteDomain.toLowerCase().split(':')[0] ?? ''
  if (page.port === server.port) {
    if (page.hostname === server.hostname || (site && isBelow(site)) || (isLocal && isBelow('localhost')))
      return true
  }
  const known = await db.value<boolean>`select exists (select from stores where host = ${page.hostname})`
  return known === true && page.port === ''
}
