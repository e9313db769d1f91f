import { useQuery } from '@tanstack/react-query'
import type { ApiClient } from '#src/core/api-client.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { parseReceiptOptions, type ReceiptOptions } from './receipt-options.ts'

async function readDefault(api: ApiClient, kind: string): Promise<ReceiptOptions | null> {
  const [row] = await api.select('print_templates', {
    filters: { kind: `eq.${kind}`, is_default: 'is.true' },
    limit: 1,
  })
  return row ? parseReceiptOptions((row as { options_json?: unknown }).options_json) : null
}

export const receiptTemplateDefaults = {
  /** The store's default template; null without one. It never fails: then a receipt prints with the usual options. */
  defaultOptions: (api: ApiClient, kind = 'receipt'): Promise<ReceiptOptions | null> =>
    readDefault(api, kind).catch(() => null),
}

export function useDefaultReceiptOptions() {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('print_templates', 'default-receipt'),
    // A failure is none here: it would replace the template that the device still knows.
    queryFn: () => readDefault(api, 'receipt'),
    staleTime: 300_000,
    gcTime: Number.POSITIVE_INFINITY,
  })
}
