/**
 * Translates the clinic’s doctor and patient texts; the doctor’s name fills the slot in “Dr. {}”.
 */
export const texts: Record<string, string> = {
  'لا أطباء بعد — أضفهم من شاشة الأطباء': 'No doctors yet — add them on the Doctors page',
  'د. {}': 'Dr. {}',
  'لم يُعثر على المريض': 'Patient not found',
  'تعذّر إنشاء عميل للمريض': 'No customer could be created for the patient',
  ذكر: 'Male',
  أنثى: 'Female',
}
