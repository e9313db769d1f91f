/**
 * Translates staff texts; a movement recorded before has two warnings, one giving the earlier
 * amount and one without a slot for when there is no amount to show.
 */
export const texts: Record<string, string> = {
  'رد غير متوقع من الخادم عند إنشاء الموظف': 'Unexpected reply from the server when the employee was added',
  'في النسخة السحابية اسم الدخول بريد إلكتروني صالح': 'The sign-in name must be a valid email address',
  مكافأة: 'Bonus',
  سلفة: 'Advance',
  'سُجّلت هذه الحركة من قبل بمبلغ {} — راجع حركات الفترة':
    'This movement was recorded before, with {} — check the movements of the period',
  'سُجّلت هذه الحركة من قبل — راجع حركات الفترة':
    'This movement was recorded before — check the movements of the period',
}
