/** What the server says when the assistant can't answer. */
export const texts: Record<string, string> = {
  'المساعد الذكي غير مفعّل على هذا الخادم': 'The AI assistant is not set up on this server',
  'اكتب سؤالك أولاً': 'Type your question first',
  'السؤال أطول من المسموح — اختصره': 'The question is too long — shorten it',
  'بلغت حدّ أسئلتك للمساعد الذكي اليوم — يتجدد غداً':
    'You have reached today’s limit of questions to the AI assistant — it starts again tomorrow',
  'بلغ المتجر حدّ أسئلته للمساعد الذكي اليوم — يتجدد غداً':
    'The store has reached today’s limit of questions to the AI assistant — it starts again tomorrow',
  'لم يُجب المساعد الذكي في وقته — أعد المحاولة أو اسأل سؤالاً أقصر':
    'The AI assistant did not answer in time — try again or ask a shorter question',
  'المساعد الذكي مشغول الآن — حاول بعد دقيقة': 'The AI assistant is busy — try again in a minute',
  'لم يقبل المساعد الذكي هذا الطلب — أعد صياغته':
    'The AI assistant did not accept this request — word it differently',
  'تعذّر الوصول إلى المساعد الذكي — حاول بعد قليل':
    'The AI assistant could not be reached — try again shortly',
  // Descriptions of products
  'أدخل اسم الصنف أولاً': 'Enter the product’s name first',
  'اسم الصنف أطول من أن يُكتب له وصف': 'The product’s name is too long to be described',
  'لم يكتب المساعد الذكي وصفاً صالحاً — أعد المحاولة':
    'The AI assistant wrote no usable description — try again',
}
