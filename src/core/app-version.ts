import { version } from '../../package.json'

/** Keys the caches that the pages keep, and tells the server which release a device runs. */
export const appVersion: string = version
