/**
 * Supplies the English wording of the AI assistant: its conversation screen, the questions it
 * suggests, its part of the product form and its entry in the settings. The lazy glob finds the
 * file by its `addons-` prefix, and `englishOf` cuts `./english/addons-ai.ts` down to `addons-ai`
 * to compare it with the places asked for. Either `addons-ai` or the shorter `addons` loads it.
 * Once loaded it stays in the shared map, so later screens get these texts too; if loading fails,
 * the next call tries again.
 */
export const texts: Record<string, string> = {
  'مساعد فانتو الذكي': 'Vantu AI assistant',
  'مرحباً بك في مستشار فانتو المحاسبي والمخزني الذكي': 'Welcome to Vantu’s AI adviser on accounting and stock',
  'اسأل عن أداء المبيعات، صافي الربح، الأصناف الأكثر مبيعاً أو الراكدة، تنبيهات الصلاحية، الذمم المدينة، أو ضريبة القيمة المضافة وزاتكا.':
    'Ask about sales, net profit, best sellers and slow movers, expiry dates, receivables, or VAT and ZATCA.',
  'اسأل عن أداء المبيعات، صافي الربح، الأصناف الأكثر مبيعاً أو الراكدة، تنبيهات المخزون، والذمم المدينة.':
    'Ask about sales, net profit, best sellers and slow movers, stock alerts and receivables.',
  المحادثة: 'Conversation',
  أنت: 'You',
  'مستشار فانتو الذكي (Azure AI)': 'Vantu AI adviser (Azure AI)',
  سؤالك: 'Your question',
  'اكتب سؤالك المحاسبي أو المخزني هنا...': 'Type your question on accounting or stock here…',
  إرسال: 'Send',
  'تعذّر الاتصال بالمساعد الذكي': 'The AI assistant could not be reached',
  'لم يصل نص من المساعد الذكي.': 'The AI assistant sent no text.',
  'رد غير صالح من بوابة الذكاء الاصطناعي': 'The AI gateway gave an invalid answer',

  // Suggested questions, which are sent in the language of the screen
  'تحليل المبيعات والأرباح': 'Sales and profit',
  'حلّل أداء مبيعات المتجر وصافي الربح واقترح 3 خطوات عملية لزيادة متوسط سلة الشراء.':
    'Analyze the store’s sales and net profit, and suggest 3 practical steps to raise the average basket.',
  'تنبيهات المخزون والصلاحية': 'Stock and expiry',
  'راجع حالة الأصناف النشطة والمنخفضة واقترح خطة لإدارة المخزون والأصناف الراكدة.':
    'Review the active and low-stock products, and suggest a plan for the stock and the slow movers.',
  'تحصيل الذمم والسيولة': 'Collections and cash',
  'حلّل رصيد الذمم المدينة واقترح خطة عملية لتحصيل الذمم المتأخرة في سوق {}.':
    'Analyze the receivables and suggest a practical plan to collect overdue debts in this market: {}.',
  'ضريبة القيمة المضافة وزاتكا': 'VAT and ZATCA',
  'راجع ضريبة القيمة المضافة المسجّلة وأهم نقاط المراجعة اليومية لتوافق زاتكا المرحلة الثانية.':
    'Review the recorded VAT and the main daily checks for compliance with ZATCA phase 2.',
  'تحسين هوامش الربح': 'Better margins',
  'كيف أراجع هوامش ربح الأصناف والمصاريف التشغيلية اليومية لرفع صافي ربح المتجر؟':
    'How do I review product margins and daily running costs to raise the store’s net profit?',

  // Product form
  'مساعد الكتالوج الذكي (Microsoft Azure AI)': 'AI catalog assistant (Microsoft Azure AI)',
  'توليد وصف تسويقي احترافي وعنوان ووصف SEO بالعربية والإنجليزية بضغطة واحدة':
    'Writes a sales description and an SEO title and description in Arabic and English with one press',
  'توليد الوصف و SEO': 'Write description and SEO',
  'SEO (عربي):': 'SEO (Arabic):',
  'أدخل اسم الصنف أولاً لتوليد الوصف الذكي وعناوين SEO':
    'Enter the product’s name first to have its description and SEO titles written',
  'تم توليد وصف المنتج وعناوين SEO باللغتين عبر Azure AI':
    'Azure AI wrote the description and SEO titles in both languages',
  'تعذّر توليد الوصف الذكي': 'The description could not be written',
  'استبدال الوصف': 'Replace description',
  'لهذا الصنف وصف مكتوب، وسيحل الوصف الجديد محله.':
    'This product has a description, which the new one will replace.',
  'تغيّر اسم الصنف أثناء التوليد — أعد المحاولة':
    'The product’s name changed while its description was being written — try again',
  'بقي الوصف الذي كُتب أثناء التوليد، وأُضيفت نصوص SEO وحدها':
    'The description that was typed meanwhile stays; only the SEO texts were added',

  // Settings
  'إضافة المساعد الذكي': 'AI assistant add-on',
  'مستشار مالي وتشغيلي ذكي مرتبط ببوابة فانتو الآمنة لتحليل المبيعات والمخزون وضريبة القيمة المضافة.':
    'An adviser on money and operations behind Vantu’s secure gateway, for sales, stock and VAT.',
  'مفعّلة وجاهزة': 'On and ready',
  'فتح المساعد': 'Open assistant',
}
