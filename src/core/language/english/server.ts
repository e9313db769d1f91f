/**
 * Pairs general server messages about document ownership, approvals and deletions with their
 * English, keyed by the Arabic. Several entries are short labels with one slot for a number or
 * name, such as “Invoice {}”, so 12 gives “Invoice 12”. Here the slot belongs to the key: “Advance
 * from {}” does not serve the Arabic phrase without it.
 */
export const texts: Record<string, string> = {
  'غيّر صاحب هذا المستند كلمة مروره بعد توقيعه — يُرحَّل عند دخوله':
    'Whoever made this document has a new password since signing it — it is posted when they sign in',
  'مفتاح العملية مستخدم لعملية أخرى': 'This operation key belongs to another operation',
  'فاتورة {}': 'Invoice {}',
  'مرتجع {}': 'Refund {}',
  'دفعة مقدمة من {}': 'Advance from {}',
  'تحصيل من {}': 'Received from {}',
  'هذا المستند يخص مستخدماً آخر': 'This document belongs to another user',
  'صاحب المستند ليس من موظفي المتجر': 'The owner of this document is not on the staff of this store',
  'هذه العملية تحتاج موافقة مشرف': 'This needs a supervisor’s approval',
  'حذف {}: {}': 'Deleted {}: {}',
  'لا يمكن حذف القائمة الافتراضية': 'The default list can’t be deleted',
}
