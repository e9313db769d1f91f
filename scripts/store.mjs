/*
 * Prepares the toolchain first, then loads the TypeScript program.
 */
import { prepareToolchain } from './toolchain.mjs'

await prepareToolchain()
await import('./store.ts')
