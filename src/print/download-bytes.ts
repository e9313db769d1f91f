/*
 * Wraps raw bytes in a blob and hands it on for download.
 */
import { downloadBlob } from '#src/ui/csv.ts'

export function downloadBytes(
  bytes: Uint8Array<ArrayBuffer>,
  fileName: string,
  type = 'application/octet-stream',
): void {
  downloadBlob(new Blob([bytes], { type }), fileName)
}
