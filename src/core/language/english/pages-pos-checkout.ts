/**
 * Carries the English for paying at the till: amounts and methods, transfers awaiting matching,
 * sales on account, discounts, coupons and points, stock and serial number checks, and the result
 * of the sale. Each text is found by its exact Arabic key. Many of them put several runtime values
 * into one sentence, so the order and numbering of slots matter more here than the wording. The
 * texts also explain the two invoice numbers: a provisional OFF-… while offline, then an official
 * INV-… once posted.
 */
export const texts: Record<string, string> = {
  'من رصيد العميل المدفوع مقدماً': 'Paid in advance',

  'لم يكتمل بعد: {} — راجع المبلغ، ويمكنك الدفع بدونه':
    'Not ready yet: {} — check the amount; you can pay without it',
  'مستند أُغلق من مكان آخر': 'Document closed elsewhere',
  '{} هل تريد إخراجه مع أصنافه من السلة وبيع الباقي؟':
    '{} Take it and its items out of the cart and sell the rest?',
  'إخراجه وبيع الباقي': 'Take out, sell the rest',
  'إتمام البيع': 'Complete sale',
  'تأكيد البيع': 'Confirm sale',
  'تأكيد البيع الآجل': 'Sell on account',
  'تسجيل بانتظار المطابقة': 'Record, awaiting matching',
  'بلا اتصال: ستُحفظ الفاتورة برقم مؤقت OFF-… وتُرحَّل تلقائياً عند العودة. الأرصدة كما في آخر تحديث، وكميات الأصناف بعد خصم ما بِيع بلا اتصال على هذا الجهاز.':
    'Offline: the invoice is saved under a provisional number OFF-… and posted automatically when the connection returns. Balances are as of the last update, and quantities already exclude what this device has sold offline.',
  'لم يصل رد على هذه الفاتورة، وقد تكون سُجّلت — أكّد مرة أخرى ليُعرف مصيرها، ولن تُسجَّل مرتين':
    'No answer came for this invoice, and it may have been posted. Confirm again to find out: it is never posted twice',
  'إرجاع لتاريخ اليوم': 'Back to today',
  'المبلغ المدفوع': 'Amount paid',
  بالضبط: 'Exact',
  'المبلغ بالعملة الأجنبية': 'Amount in foreign currency',
  'اعتماد كمدفوع': 'Use as paid',
  'المبلغ النقدي المستلم': 'Cash received',
  'أدخل ما دفعه العميل نقداً — الباقي يُحسب على بنكك تلقائياً':
    'Enter what the customer paid in cash; the rest goes to Bankak',
  'أدخل ما دفعه العميل نقداً — الباقي يُحسب على الشبكة تلقائياً':
    'Enter what the customer paid in cash; the rest goes to the card',
  'بيانات تحويل بنكك': 'Bankak transfer',
  'آخر 4 أرقام من رقم العملية (رقم الإشعار) *': 'Last 4 digits of the transaction (notice) number *',
  'تُنشأ العملية بحالة «بانتظار المطابقة»، ولا تُضاف قيمتها إلى الإحصائيات والتقارير المالية إلا بعد مراجعتها واعتمادها من صفحة «مطابقة التحويلات».':
    'The sale is recorded as awaiting matching. It counts in statistics and financial reports once it is approved under “Transfer Matching”.',
  'اختر المحفظة': 'Choose the wallet',
  'العميل (مطلوب للآجل)': 'Customer (required)',
  'العميل (اختياري)': 'Customer (optional)',
  'ابحث بالاسم أو رقم الهاتف...': 'Search by name or phone…',
  'لا يوجد عميل بهذا الاسم': 'No customer of that name',
  'رصيد سابق:': 'Previous balance:',
  'إلغاء اختيار العميل': 'Remove the customer',
  'طُبّقت أسعار خاصة للعميل على {} صنف': 'Customer prices applied to {} {1:item|items}',
  'تاريخ الاستحقاق: {} {}': 'Due date: {} {}',
  'تاريخ الاستحقاق: {} (بعد {})': 'Due date: {} (in {#2})',
  'تاريخ الاستحقاق: {} (اليوم)': 'Due date: {} (today)',
  '(بعد {})': '(in {#})',
  'نقاط العميل: {} (قيمتها {})': 'Customer’s points: {} (worth {})',
  'استبدال {} نقطة': 'Redeem {} {1:point|points}',
  'إلغاء الاستبدال': 'Undo redemption',
  'خصم على الفاتورة (اختياري)': 'Invoice discount (optional)',
  'كوبون خصم (اختياري)': 'Coupon (optional)',
  'طُبّق الكوبون {} — خصم {}': 'Coupon {} applied: {} off',
  'تعذّر التحقق من الكوبون': 'The coupon could not be checked',
  'رسوم إضافية — شحن/خدمة (اختياري)': 'Extra fee: delivery, service (optional)',
  '{} (رسوم)': '{} (fee)',
  'عرض:': 'Promotion:',
  'خصم الكوبون ({})': 'Coupon discount ({})',
  'الضريبة ({}%)': 'Tax ({}%)',
  'ضريبة {}%': 'VAT {}%',
  'المبلغ الآجل': 'On account',
  'تم البيع — {}': 'Sold — {}',
  'تم (Enter)': 'Done (Enter)',
  'الباقي للعميل': 'Change for the customer',
  'حُفظت الفاتورة على هذا الجهاز بلا اتصال': 'Saved on this device, offline',
  'تُرحَّل تلقائياً عند عودة الاتصال فتحمل رقماً رسمياً INV-…، وتظهر حتى ذلك في «المبيعات» و«الفواتير المعلّقة» بهذا الرقم المؤقت. رصيد الأصناف المباعة خُصم محلياً.':
    'It is posted automatically when the connection returns, under an official number INV-…. Until then it appears under this provisional number in “Sales” and “Pending invoices”. The stock of the sold items is already reduced on this device.',
  'بيع آجل بلا اتصال — رصيد العميل كما في آخر تحديث':
    'Sale on account while offline: the customer’s balance is as of the last update',
  'يرجى إدخال آخر 4 أرقام من رقم العملية (رقم الإشعار) لعملية بنكك':
    'Enter the last 4 digits of the Bankak transaction (notice) number',
  'المبلغ المدفوع يشبه رمز صنف — صحّحه أولاً': 'The amount paid looks like a product code: correct it first',
  'لم يُضف الصنف الممسوح — أغلق الدفع أولاً ثم امسحه':
    'The scanned item was not added: close the payment first, then scan it',
  'تحذير: تجاوز سقف الدين': 'Warning: credit limit exceeded',
  'تجاوز سقف الدين: {} + {} = {} > الحد {} هل تريد المتابعة رغم التجاوز؟':
    'Credit limit exceeded: {} + {} = {} > limit {}. Continue all the same?',
  '{} هل تريد المتابعة رغم التجاوز؟': '{} Continue all the same?',
  'متابعة رغم التجاوز': 'Continue over the limit',
  'الكمية أقل من الحد الأدنى للجملة للمنتج "{}" (المطلوب على الأقل: {})':
    'Quantity below the wholesale minimum of “{}” (at least {})',
  'اعتماد خصم على الفاتورة': 'Approve an invoice discount',
  'خصم فاتورة بقيمة {}': 'Invoice discount of {}',
  'الكمية يجب أن تكون عدداً صحيحاً للصنف "{}" (متتبَّع بالأرقام التسلسلية)':
    'The quantity of “{}” must be a whole number: it is tracked by serial number',
  'يلزم اختيار {} رقم تسلسلي للصنف "{}"': 'Choose {} {1:serial number|serial numbers} for “{}”',
  'يلزم اختيار {} رقم تسلسلي للصنف "{}" — بلا اتصال يُدخَل بزر «سيريال» في البند':
    'Choose {} {1:serial number|serial numbers} for “{}” — offline, enter it with the line’s “Serial no.” button',
  'الكمية غير المنتهية الصلاحية غير كافية للصنف «{}» (المتاح {}، المنتهي {})':
    'Not enough unexpired stock of “{}” ({} available, {} expired)',
  'كمية الدفعات غير كافية للصنف "{}" (المتاح {} والمطلوب {})':
    'Not enough in the batches of “{}” ({} available, {} needed)',

  'خصم الأصناف': 'Item discounts',
  'خصم نقاط الولاء': 'Loyalty discount',
  'خصم الفاتورة': 'Invoice discount',
  'المبلغ «{}» غير مقروء — صحّحه أولاً': 'The amount “{}” can’t be read — correct it first',
}
