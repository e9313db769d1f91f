import type { AddonManifest } from './manifest.ts'
import { extensionModules } from './modules.ts'

/** Extensions that every store has; no feature switches them. */
export const addonRegistry: readonly AddonManifest[] = [
  {
    key: 'ai',
    name: 'المساعد الذكي',
    description: 'مستشار مالي وتشغيلي ذكي يحلّل المبيعات والمخزون والذمم وضريبة القيمة المضافة بالعربية.',
    icon: 'auto_awesome',
    offline: {
      mode: 'none',
      note: 'يحتاج المساعد الذكي إلى اتصال بالإنترنت للوصول إلى بوابة الذكاء الاصطناعي.',
    },
    nav: [{ system: 'retail', group: 'النظام', label: 'المساعد الذكي', path: '/ai', icon: 'auto_awesome' }],
    ...extensionModules('addons', 'ai', {
      page: '/ai',
      slots: ['shell.toolbar', 'settings.panel', 'product.formExtra'],
    }),
  },
  {
    key: 'whatsapp',
    name: 'فواتير وتنبيهات واتساب',
    description:
      'إرسال ملخص الفاتورة الضريبية للعميل مباشرة بعد البيع وتذكيرات الذمم عبر واتساب بضغطة واحدة.',
    icon: 'chat',
    offline: {
      mode: 'partial',
      note: 'يولّد رسالة الفاتورة محلياً ويفتح واتساب؛ جلب قائمة المدينين وحفظ القوالب يحتاجان اتصالاً.',
    },
    nav: [{ system: 'retail', group: 'العملاء', label: 'إشعارات واتساب', path: '/whatsapp', icon: 'chat' }],
    ...extensionModules('addons', 'whatsapp', {
      page: '/whatsapp',
      slots: ['sale.detailActions', 'customer.detailActions', 'settings.panel'],
    }),
  },
]
