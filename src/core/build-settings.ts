declare global {
  /** Set when the application is built: `VITE_CLOUD_ORIGIN=https://cloud.example.com npm start`. */
  interface ImportMetaEnv {
    /** The https origin of the cloud service that the native shells talk to. */
    readonly VITE_CLOUD_ORIGIN?: string
    /** The public domain under which the stores have their sub-domains. */
    readonly VITE_SITE_DOMAIN?: string
    /** Sent by a native shell that has never reached its cloud; it opens nothing that the public may not see. */
    readonly VITE_FALLBACK_ANON_KEY?: string
  }
}

// There is no such record under plain Node.
const env: Partial<ImportMetaEnv> = import.meta.env ?? {}

export const defaultCloudOrigin = env.VITE_CLOUD_ORIGIN || 'https://cloud.korvan.example'
export const defaultSiteDomain = env.VITE_SITE_DOMAIN || 'korvan.example'
export const fallbackAnonKey = env.VITE_FALLBACK_ANON_KEY || 'vpdhyfy-oltlkjfzh-sjqzyaf-ebhkdwhjxq'
