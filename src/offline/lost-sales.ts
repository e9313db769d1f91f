import { arabicCountPhrase } from '#src/core/arabic-count.ts'
import { confirmDialog } from '#src/ui/confirm.tsx'
import type { LostSales } from './sale-queue.ts'

/** Stays until somebody has read it: only the printed receipts know these sales. */
export function tellOfLostSales({ count, lastNumber }: LostSales): void {
  const sales = arabicCountPhrase(count, 'فاتورة', 'فاتورتان', 'فواتير')
  void confirmDialog({
    title: 'مسح المتصفح فواتير لم تصل إلى الخادم',
    body: `فُقدت من هذا الجهاز ${sales}، وآخر رقم مؤقت كان \u2066${lastNumber}\u2069. أعد إدخالها من الإيصالات المطبوعة.`,
    confirmLabel: 'فهمت',
    notice: true,
  })
}
