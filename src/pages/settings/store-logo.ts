/** The setting that holds the logo: a `data:` address, or the picture's own once the server keeps it. */
export const storeLogoKey = 'store_logo'

export const storeLogoMaxBytes = 200 * 1024

const types: Readonly<Record<string, string>> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  svg: 'image/svg+xml',
}

/** What a file is said to be by its name: some systems know no types. */
export const imageMimeFromExt = (extension: string): string => types[extension.toLowerCase()] ?? 'image/png'

export const dataUrlWithType = (address: string, type: string): string =>
  address.replace(/^data:[^;,]*/, `data:${type}`)
