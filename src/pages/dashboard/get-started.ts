/*
 * Works out which setup steps a store has finished and whether to keep showing them. The hook
 * takes three texts and the dismissed flag from the settings, loads the table counts, and turns
 * both into a fixed list of steps with a done flag. That list is not yet narrowed to the person:
 * visibleGetStartedItems does this by mode and route. showGetStarted then judges the list it is
 * given, so an open step that the person can't see keeps the list up unless it was filtered out
 * first.
 */
import { useQuery } from '@tanstack/react-query'
import type { UiMode } from '#src/access/modes.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { useSetting } from '#src/core/app-store.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { useApi } from '#src/core/runtime.tsx'
import { storeSettings } from '#src/domain/settings/store-settings.ts'

export type GetStartedCounts = {
  businessName: string
  taxRate: string
  receiptHeader: string
  accounts: number
  openingEntries: number
  products: number
  customers: number
  fiscalPeriods: number
  hasPrintTemplate: boolean
  users: number
}

export type GetStartedItem = {
  key: string
  title: string
  hint: string
  icon: IconName
  route: string
  done: boolean
}

export type GetStartedView = { items: GetStartedItem[]; dismissed: boolean }

/** What a store is called that nobody has named. */
export const defaultBusinessName = 'فانتو POS'

export const getStartedApi = {
  /** A table that can't be counted counts as empty: its step is merely shown as open. */
  async loadCounts(
    api: ApiClient,
    texts: Pick<GetStartedCounts, 'businessName' | 'taxRate' | 'receiptHeader'>,
  ): Promise<GetStartedCounts> {
    // The catch sits on the single count, so one refused table gives 0 and leaves the other
    // results intact; without it one failure would reject the whole Promise.all.
    const count = (table: string, filters?: Record<string, string>) =>
      api.count(table, filters).catch(() => 0)
    // The results are taken by position: a count added or moved below has to be added or moved in
    // these names too.
    const [accounts, openingEntries, products, customers, fiscalPeriods, templates, users] =
      await Promise.all([
        count('accounts'),
        count('journal_entries', { source_type: 'eq.opening' }),
        count('products'),
        count('customers'),
        count('fiscal_periods'),
        count('print_templates', { is_default: 'is.true' }),
        count('staff'),
      ])
    const hasPrintTemplate = templates > 0
    return {
      ...texts,
      accounts,
      openingEntries,
      products,
      customers,
      fiscalPeriods,
      hasPrintTemplate,
      users,
    }
  },
  dismiss: (api: ApiClient): Promise<void> => storeSettings.set(api, 'get_started_dismissed', '1'),
}

export function getStartedItems(counts: GetStartedCounts): GetStartedItem[] {
  // Spaces alone count as no name, and the default name counts as not yet named. The tax rate is
  // tested as text, so '0' is a valid answer while an empty rate leaves the step open.
  const name = counts.businessName.trim()
  return [
    {
      key: 'business',
      title: 'بيانات النشاط والضريبة',
      hint: 'اسم المنشأة ونسبة الضريبة تظهران على كل فاتورة',
      icon: 'storefrontOutline',
      route: '/settings',
      done: name !== '' && name !== defaultBusinessName && counts.taxRate.trim() !== '',
    },
    {
      key: 'accounts',
      title: 'شجرة الحسابات',
      hint: 'الحسابات النظامية تُزرع تلقائياً — راجعها وأضف ما تحتاج',
      icon: 'tree',
      route: '/chart-of-accounts',
      done: counts.accounts > 0,
    },
    {
      key: 'opening',
      title: 'الأرصدة الافتتاحية',
      hint: 'أدخل أرصدة بداية المدة حتى تكون التقارير صحيحة',
      icon: 'play',
      route: '/opening-balances',
      done: counts.openingEntries > 0,
    },
    {
      key: 'products',
      title: 'إضافة الأصناف',
      hint: 'أضف أصنافك أو استوردها من ملف Excel',
      icon: 'inventory',
      route: '/products',
      done: counts.products > 0,
    },
    {
      key: 'customers',
      title: 'العملاء',
      hint: 'سجّل عملاءك لمتابعة الآجل والولاء',
      icon: 'people',
      route: '/customers',
      done: counts.customers > 0,
    },
    {
      key: 'fiscal',
      title: 'الفترة المالية',
      hint: 'حدّد السنة المالية لتتمكن من الإقفال والتقارير',
      icon: 'calendar',
      route: '/fiscal-periods',
      done: counts.fiscalPeriods > 0,
    },
    {
      key: 'template',
      title: 'قالب الطباعة',
      hint: 'صمّم إيصالك: الشعار، الترويسة، الضريبة ورمز QR',
      icon: 'receipt',
      route: '/print-templates',
      done: counts.hasPrintTemplate || counts.receiptHeader.trim() !== '',
    },
    {
      key: 'users',
      title: 'المستخدمون',
      hint: 'أضف حسابات الموظفين بصلاحيات مناسبة',
      icon: 'users',
      route: '/employees',
      done: counts.users > 1,
    },
  ]
}

/**
 * Keys of the steps that are left out unless the mode is 'full'. They must match the keys in
 * getStartedItems; a renamed key would bring its step back into view.
 */
const accountingSteps = ['accounts', 'opening', 'fiscal']

export const visibleGetStartedItems = (
  items: readonly GetStartedItem[],
  mode: UiMode,
  isAllowed: (route: string) => boolean = () => true,
): GetStartedItem[] =>
  items.filter(({ key, route }) => (mode === 'full' || !accountingSteps.includes(key)) && isAllowed(route))

export const getStartedDoneCount = ({ items }: Pick<GetStartedView, 'items'>): number =>
  items.filter(({ done }) => done).length

/**
 * On an empty list every() is true, so the length test keeps a list without steps from reading as
 * finished.
 */
export const getStartedAllDone = ({ items }: Pick<GetStartedView, 'items'>): boolean =>
  items.length > 0 && items.every(({ done }) => done)

/**
 * The length is tested again because getStartedAllDone answers false for an empty list, which
 * alone would show a card without steps.
 */
export const showGetStarted = (view: GetStartedView): boolean =>
  !view.dismissed && view.items.length > 0 && !getStartedAllDone(view)

export function useGetStarted() {
  const api = useApi()
  const texts = {
    businessName: useSetting('business_name'),
    taxRate: useSetting('tax_rate'),
    receiptHeader: useSetting('receipt_header'),
  }
  const dismissed = useSetting('get_started_dismissed') === '1'
  // The texts and the flag are part of the key, so a changed setting leads to a new result instead
  // of the cached one. Mounting refetches even within the five minutes (300,000 ms) of staleTime,
  // which still holds back other triggers such as window focus.
  return useQuery({
    queryKey: ['get_started', { ...texts, dismissed }],
    // Once dismissed, no counts are requested.
    queryFn: async (): Promise<GetStartedView> =>
      dismissed
        ? { items: [], dismissed }
        : { items: getStartedItems(await getStartedApi.loadCounts(api, texts)), dismissed },
    staleTime: 300_000,
    // Who comes back from a step sees it ticked.
    refetchOnMount: 'always',
  })
}
