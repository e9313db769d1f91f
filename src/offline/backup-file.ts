import { downloadBlob } from '#src/ui/csv.ts'
import { buildRecoveryVault, persistRecoveryVault } from './recovery-vault.ts'

/** Saves a file from which the login screen can restore this store's till. */
export async function saveBackupFile(store: { id: string; slug: string } | null): Promise<void> {
  await persistRecoveryVault()
  const vault = await buildRecoveryVault(store?.id)
  const file = new Blob([JSON.stringify(vault, null, 2)], { type: 'application/json;charset=utf-8' })
  downloadBlob(file, `VantuCloudPOS_Backup_${store?.slug || 'store'}.json`)
}
