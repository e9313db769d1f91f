export const texts: Record<string, string> = {
  'رد غير متوقع من الخادم عند إنشاء الموظف': 'Unexpected reply from the server when the employee was added',
  'في النسخة السحابية اسم الدخول بريد إلكتروني صالح': 'The sign-in name must be a valid e-mail address',
  'كلمة المرور يجب أن تكون 8 أحرف على الأقل، أو اتركها فارغة لربط حساب موجود':
    'The password needs at least 8 characters; leave it empty to link an existing account',
  مكافأة: 'Bonus',
  سلفة: 'Advance',
  'سُجّلت هذه الحركة من قبل بمبلغ {} — راجع حركات الفترة':
    'This movement was recorded before, with {} — check the movements of the period',
  'سُجّلت هذه الحركة من قبل — راجع حركات الفترة':
    'This movement was recorded before — check the movements of the period',
}
