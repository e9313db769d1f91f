/**
 * Pairs Arabic error messages with the English shown in their place.
 */
export const texts: Record<string, string> = {
  'البيانات المرسلة غير صالحة': 'The data sent is not valid',
  'المتجر غير موجود': 'Store not found',
}
