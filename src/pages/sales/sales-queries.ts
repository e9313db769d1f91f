import type { QueryKey } from '@tanstack/react-query'
import { productInvalidationKeys } from '#src/domain/catalogue/refresh-products.ts'

/** All that a sale changes when it is voided or its goods come back. */
export const salesQueries: readonly QueryKey[] = [
  ...productInvalidationKeys,
  'sales',
  'sales-stats',
  'refunds',
  'customers',
].map((root) => [root])
