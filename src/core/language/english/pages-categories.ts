/**
 * Translates the messages for adding, editing, searching and deleting product categories, keyed by
 * the Arabic text. When a category still has products, {} prints the count and
 * {1:product|products} picks the noun by that same value: 1 gives “1 product”, 4 gives “4
 * products”.
 */
export const texts: Record<string, string> = {
  'إضافة قسم': 'Add category',
  'تعديل القسم': 'Edit category',
  'لا يمكن حذف القسم — يحتوي على {} منتج': 'The category can’t be deleted — it has {} {1:product|products}',
  'هل تريد حذف القسم "{}"؟': 'Delete the category “{}”?',
  'تم حذف القسم': 'Category deleted',
  'عدد المنتجات': 'Products',
  'ابحث في الأقسام...': 'Search categories…',
  'لا توجد أقسام': 'No categories',
  'يوجد قسم بنفس الاسم': 'A category with this name exists',
}
