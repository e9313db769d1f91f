/*
 * Turns four facts about a store's books into the list of setup steps, with texts, icon and link
 * for each. It reads nothing itself, so the result depends on the given counts alone. Each step is
 * judged on its own: a later one can be done while an earlier one is still open.
 */
import type { IconName } from '#src/core/icon-names.ts'

export interface SetupStep {
  key: 'accounts' | 'opening' | 'period' | 'entry'
  title: string
  hint: string
  icon: IconName
  path: string
  /**
   * Follows the same count as the hint: 2 periods give a done step whose hint says 2, while 0
   * leaves it open with a hint on what to do.
   */
  done: boolean
}

export interface SetupCounts {
  accounts: number
  /** Whether the balances that the store began with are booked. */
  opening: boolean
  periods: number
  entries: number
}

/** What a new store's books need, in this order. */
export const getStartedSteps = ({ accounts, opening, periods, entries }: SetupCounts): SetupStep[] => [
  {
    key: 'accounts',
    title: 'راجع شجرة الحسابات',
    hint: accounts > 0 ? `${accounts} حساباً` : 'الشجرة الافتراضية تُزرع مع المتجر — أضِف حساباتك',
    icon: 'tree',
    path: '/chart-of-accounts',
    done: accounts > 0,
  },
  {
    key: 'opening',
    title: 'أدخِل الأرصدة الافتتاحية',
    hint: opening ? 'قيد افتتاحي مُرحَّل' : 'أرصدة أول المدة: نقد وبنوك ورأس مال',
    icon: 'play',
    path: '/opening-balances',
    done: opening,
  },
  {
    key: 'period',
    title: 'افتح الفترة المالية',
    hint: periods > 0 ? `${periods} فترة` : 'سنة/شهر تُقفل عند الانتهاء',
    icon: 'calendar',
    path: '/fiscal-periods',
    done: periods > 0,
  },
  {
    key: 'entry',
    title: 'سجّل أول قيد أو سند',
    hint: entries > 0 ? `${entries} قيداً` : 'قيد يومية أو سند قبض/صرف',
    icon: 'bank',
    path: '/vouchers',
    done: entries > 0,
  },
]
