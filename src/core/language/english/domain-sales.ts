/**
 * Words sale lines and, above all, what the cashier is told after a sale, refund or exchange was
 * cut off. The texts keep three outcomes apart: still unknown, posted, and not posted. The first
 * two warn against entering it again, while a refund that was not posted is to be entered again;
 * mixing them up could charge or refund a customer twice. An exchange can also be half done: with
 * refund R7 and 40 in cash, the text names R7 as the only part posted, gives 40 as the customer’s
 * cash and asks for a new invoice for the replacement. Sales have singular and plural warnings,
 * each under its own key.
 */
export const texts: Record<string, string> = {
  'سعر متفق عليه': 'Agreed price',
  'السلة فارغة — لا يوجد ما يُباع': 'The cart is empty — nothing to sell',
  'طلب {}': 'Order {}',
  'وصفة {}': 'Prescription {}',
  'خصم الطلب {}': 'Order discount {}',
  'خصم الطلب': 'Order discount',
  'انقطع بيع بمبلغ {} قبل وصول الرد — لا تُعِد إدخاله، فسيُعرف مصيره عند عودة الاتصال':
    'A sale of {} was cut off before the answer came — don’t enter it again. You will see what became of it once the connection is back',
  'لم يُسجَّل البيع الذي انقطع بمبلغ {} وأصنافه محفوظة في السلة: {}':
    'The sale of {} that was cut off was not posted, and its items are kept in the cart: {}',
  'البيع بمبلغ {} مسجَّل بالرقم {} — لا تُعِد إدخاله': 'The sale of {} is posted as {} — don’t enter it again',
  'مبيعات انقطعت وهي مسجَّلة، فلا تُعِد إدخالها':
    'These sales were cut off, but they are posted — don’t enter them again',
  'انقطعت مبيعات قبل وصول الرد — لا تُعِد إدخالها، فسيُعرف مصيرها عند عودة الاتصال':
    'These sales were cut off before the answer came — don’t enter them again. You will see what became of them once the connection is back',
  'هذه السلة بيعت من قبل بالرقم {} — لا تقبض مبلغها مرة أخرى، وافتح فاتورة جديدة لما أُضيف بعدها وحده':
    'This cart was sold before as {} — don’t take its money again, and open a new invoice for what was added since',
  'هذه السلة بيعت من قبل على هذا الجهاز — لا تقبض مبلغها مرة أخرى، وافتح فاتورة جديدة لما أُضيف بعدها وحده':
    'This cart was sold on this device before — don’t take its money again, and open a new invoice for what was added since',
  'لم يبقَ في السلة شيء من {} — لن تُغلقه هذه الفاتورة':
    'Nothing of {} is left in the cart — this invoice will not close it',
  'بيع لم يكتمل': 'Unfinished sale',
  'انقطع استبدال من الفاتورة {} بمبلغ {} — لا تُعِده حتى يُعرف مصيره عند عودة الاتصال':
    'An exchange from invoice {} for {} was cut off — don’t do it again until its outcome is known, once the connection is back',
  'انقطع مرتجع من الفاتورة {} بمبلغ {} — لا تُعِده حتى يُعرف مصيره عند عودة الاتصال':
    'A refund from invoice {} for {} was cut off — don’t do it again until its outcome is known, once the connection is back',
  'لم يُسجَّل المرتجع الذي انقطع من الفاتورة {} بمبلغ {} — أعد إدخاله':
    'The refund from invoice {} for {} that was cut off was not posted — enter it again',
  'الاستبدال الذي انقطع مسجَّل: المرتجع {} والبديل {} — لا تُعِد إدخاله':
    'The exchange that was cut off is posted: refund {} and replacement {} — don’t enter it again',
  'من الاستبدال الذي انقطع سُجّل المرتجع {} وحده، ونقده للعميل {} — بِع البديل بفاتورة جديدة':
    'Of the exchange that was cut off only refund {} is posted, with {} in cash for the customer — sell the replacement on a new invoice',
  'المرتجع الذي انقطع مسجَّل بالرقم {}، ونقده للعميل {} — لا تُعِد إدخاله':
    'The refund that was cut off is posted as {}, with {} in cash for the customer — don’t enter it again',
}
