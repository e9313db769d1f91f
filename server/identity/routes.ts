/*
 * Builds one Hono app out of the separate route groups for signing in, e-invoicing and AI. Each
 * group gets the same Identity object, made once from the options, so all share one database
 * handle, provider list and clock. The secret is opened first, because the keys that seal and sign
 * are derived from it. Only the settings answer is worked out here, from rows read anew at each
 * request and from the providers found at start.
 */
import { Hono } from 'hono'
import { aiRoutes } from '../ai/routes.ts'
import { readAiService } from '../ai/service.ts'
import type { Database } from '../database/connection.ts'
import { eInvoicing } from '../einvoice/issue.ts'
import { einvoiceRoutes } from '../einvoice/routes.ts'
import { biometricRoutes } from './biometric-keys.ts'
import { externalSignInRoutes } from './external-sign-in.ts'
import { ownAccountRoutes } from './own-account.ts'
import { passkeyRoutes } from './passkeys.ts'
import { tokenRoutes } from './password-sign-in.ts'
import { postingKeyRoutes } from './posting-keys.ts'
import { readProviders } from './providers.ts'
import { secondFactorRoutes } from './second-factor.ts'
import { openServerSecret } from './secret.ts'
import { signOutRoutes } from './sign-out.ts'
import type { Identity } from './visit.ts'

export interface IdentityOptions {
  database: Database
  /** Where the server's secret is kept unless SERVER_SECRET names it. */
  dataFolder: string
  siteDomain?: string | undefined
  env?: NodeJS.ProcessEnv
  /**
   * Called again for each moment needed, so a replaced clock also decides when tickets and codes
   * run out.
   */
  now?: () => Date
}

/** The sign-in service, to be mounted at `/auth/v1`. Opens the server's secret, so it comes before any request. */
export function identityRoutes(options: IdentityOptions): Hono {
  const env = options.env ?? process.env
  // A given secret under 32 characters throws here, which stops the start; until this has run,
  // serverKey throws.
  openServerSecret(options.dataFolder, env.SERVER_SECRET)
  const identity: Identity = {
    database: options.database,
    siteDomain: options.siteDomain ?? '',
    providers: readProviders(env),
    now: options.now ?? (() => new Date()),
  }
  return new Hono()
    .get('/settings', async (c) => c.json({ vantu: await publicSettings(identity) }))
    .route('/', tokenRoutes(identity))
    .route('/', ownAccountRoutes(identity))
    .route('/', signOutRoutes(identity))
    .route('/', postingKeyRoutes(identity))
    .route('/', secondFactorRoutes(identity))
    .route('/', passkeyRoutes(identity))
    .route('/', biometricRoutes(identity))
    .route('/', externalSignInRoutes(identity))
    .route('/zatca', einvoiceRoutes(identity, eInvoicing(options.database, env)))
    .route('/ai', aiRoutes(identity, readAiService(env)))
}

/** What the login screen offers. The platform may switch passkeys and offline fingerprints off. */
async function publicSettings({ database, providers }: Identity) {
  // The underscore is matched literally, unlike in a LIKE pattern.
  const rows = await database.platform(
    (db) => db.rows<{ key: string; value: string | null }>`
      select key, value from public_platform_settings where starts_with(key, 'auth_')`,
  )
  const settings = new Map(rows.map(({ key, value }) => [key, value]))
  // A missing or null setting counts as on; only exactly '0' or 'false' switches off, so 'False'
  // would not.
  const isOn = (key: string) => !['0', 'false'].includes(settings.get(key) ?? '')
  // A missing row gives NaN and a null value gives 0; both fail the test for at least 1, so the
  // field is left out, while '3' is sent as 3.
  const maxStaff = Number(settings.get('auth_biometric_max_staff'))
  return {
    passkeys: isOn('auth_passkeys_enabled'),
    offline_biometrics: isOn('auth_offline_biometric_enabled'),
    ...(maxStaff >= 1 && { biometric_max_staff: maxStaff }),
    google: providers.google !== undefined,
    microsoft: providers.microsoft !== undefined,
  }
}
