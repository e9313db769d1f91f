/*
 * Gives the screens their quotations through react-query, and the quotation settings and tax rate
 * from the app store.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { type QuotationFilter, quotationsService } from './quotations.ts'
import { quotationSettings } from './settings.ts'

/** What `useAction` refreshes after a change. */
export const quotationQueries = [['quotations'], ['rpc', 'report_quotations']]

/**
 * The whole query is part of the key, so each filter and page is cached apart. The previous rows
 * stay as a placeholder while the next page loads, so the table does not go blank in between.
 */
export function useQuotationsList(query: QuotationFilter & { page: number; pageSize: number }) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('quotations', query),
    queryFn: () => quotationsService.page(api, query),
    placeholderData: keepPreviousData,
  })
}

/**
 * The memo keeps the same result object until the stored settings change, so it can serve as a
 * dependency of other hooks.
 */
export function useQuotationSettings() {
  const settings = useAppStore((state) => state.settings)
  return useMemo(() => quotationSettings(settings), [settings])
}

/** Percent. */
export const useQuotationTaxRate = (): number =>
  useAppStore(({ settings, tenant }) => storeSetting('tax_rate', settings, tenant ?? undefined))
