export const texts: Record<string, string> = {
  'لا يمكن الحذف — المنتج مرتبط بحركات مخزون': 'This product has stock movements and cannot be deleted',
}
