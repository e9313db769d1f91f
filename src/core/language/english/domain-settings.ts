/**
 * Words two failures to save settings; the offline one makes clear that selling goes on while
 * store settings cannot be saved.
 */
export const texts: Record<string, string> = {
  'لا يوجد اتصال بالإنترنت — حفظ إعدادات المتجر غير متاح في وضع عدم الاتصال (البيع وحده يستمر وتُرحَّل فواتيره عند العودة)':
    'No internet connection — store settings cannot be saved offline (only selling goes on; its invoices are posted when the connection returns)',
  'تعذّر حفظ الإعداد على هذا الجهاز': 'The setting could not be saved on this device',
}
