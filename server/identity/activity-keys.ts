import type { Activity } from '../activity.ts'

/**
 * What clients complete without a procedure of their own, and so report themselves. Every other entry is written by the
 * server with the change that it tells of: taken from a client it would stand there twice, or not be true.
 */
const reported =
  /^(offline_sale_discarded|drawer_opened|preorder_cancelled|insurance_claim_status|appointment_(added|updated)|(doctor|insurer|patient|prescription|production_batch)_(added|updated|deleted|status_changed))$/

export const isReportedByClients = (action: string): action is Activity['action'] => reported.test(action)
