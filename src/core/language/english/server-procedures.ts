/**
 * Gives English for short messages about parties, shifts, attendance and stock, looked up by the
 * exact Arabic phrase. These phrases have no slots, so the English is used as it stands. “Advance
 * from” and “Received from” stop before the name; the forms that end in {} are separate keys in
 * server.ts, and neither form can stand in for the other in a lookup.
 */
export const texts: Record<string, string> = {
  'دفعة مقدمة من': 'Advance from',
  'تحصيل من': 'Received from',
  'الطرف غير موجود': 'Party not found',
  'هذه الوردية تخص متجراً آخر': 'This shift belongs to another store',
  'هذه الوردية تخص مستخدماً آخر': 'This shift belongs to another user',
  'لديك وردية مفتوحة بالفعل — أغلقها أولاً': 'You already have an open shift — close it first',
  'الوردية غير موجودة': 'Shift not found',
  'عجز في وردية': 'Shift shortage',
  'لا يوجد حضور مفتوح لتسجيل الانصراف': 'There is no open attendance to check out of',
  'المنتج غير موجود': 'Product not found',
  'هالك مخزون': 'Stock written off',
}
