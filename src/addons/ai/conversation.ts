/*
 * Builds what the assistant is sent and what the page offers to ask. `suggestions` gives ready
 * questions for the store's country. `messagesFor` puts the instructions made from an `Adviser` in
 * front, then the end of the conversation, then the new question. Nothing is kept here: the caller
 * holds the conversation and passes it in without the new question.
 */
import type { CountryProfile } from '#src/core/countries.ts'
import type { IconName } from '#src/core/icon-names.ts'
import type { AiChatMessage, AiTask } from './gateway.ts'

export interface Suggestion {
  icon: IconName
  /**
   * Also the button's key on the page, so no two suggestions may share a label.
   */
  label: string
  task: AiTask
  question: string
}

/**
 * The first three are the same everywhere but for the country's name; the fourth depends on
 * `isSaudi`.
 */
export const suggestions = ({ isSaudi, nameAr }: CountryProfile): Suggestion[] => [
  {
    icon: 'trending_up',
    label: 'تحليل المبيعات والأرباح',
    task: 'accounting_deep',
    question: 'حلّل أداء مبيعات المتجر وصافي الربح واقترح 3 خطوات عملية لزيادة متوسط سلة الشراء.',
  },
  {
    icon: 'inventory_2',
    label: 'تنبيهات المخزون والصلاحية',
    task: 'chat',
    question: 'راجع حالة الأصناف النشطة والمنخفضة واقترح خطة لإدارة المخزون والأصناف الراكدة.',
  },
  {
    icon: 'account_balance_wallet',
    label: 'تحصيل الذمم والسيولة',
    task: 'accounting_deep',
    question: `حلّل رصيد الذمم المدينة واقترح خطة عملية لتحصيل الذمم المتأخرة في سوق ${nameAr}.`,
  },
  isSaudi
    ? {
        icon: 'verified',
        label: 'ضريبة القيمة المضافة وزاتكا',
        task: 'accounting_deep',
        question:
          'راجع ضريبة القيمة المضافة المسجّلة وأهم نقاط المراجعة اليومية لتوافق زاتكا المرحلة الثانية.',
      }
    : {
        icon: 'payments',
        label: 'تحسين هوامش الربح',
        task: 'accounting_deep',
        question: 'كيف أراجع هوامش ربح الأصناف والمصاريف التشغيلية اليومية لرفع صافي ربح المتجر؟',
      },
]

/** Whom the assistant works for. */
export interface Adviser {
  brand: string
  /**
   * May be empty; the instructions then say «متجرك».
   */
  business: string
  country: string
  currency: string
  /**
   * Goes at the very end of the instructions, which forbid figures that are not in it. Empty while
   * it is still loading.
   */
  summary: string
}

/** What goes to the assistant with a question: who it is, the end of the conversation so far, and the question. */
export const messagesFor = (
  adviser: Adviser,
  conversation: readonly AiChatMessage[],
  question: string,
): AiChatMessage[] => [
  { role: 'system', content: instructions(adviser) },
  ...conversation.slice(-6),
  { role: 'user', content: question },
]

const instructions = ({ brand, business, country, currency, summary }: Adviser): string =>
  // untranslated: the assistant reads it, and answers in the language of the question
  `أنت المستشار المحاسبي والمخزني الذكي في نظام ${brand}، وتخدم نشاط «${business || 'متجرك'}» في ${country} (${currency}). أجب بلغة السؤال في نقاط واضحة قصيرة وعملية تناسب سوق هذا البلد، بنص عادي بلا رموز تنسيق. لا تختلق أرقاماً ليست في ملخص المتجر. ${summary}`
