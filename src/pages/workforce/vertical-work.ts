/*
 * Turns an employee's counters into a list of KPI cards suited to the kind of business.
 * `employeeVerticalKpis` first builds the cards of the business group, then appends stock cards if
 * the person works in stock. The stock cards are given the first list so that they can leave out
 * figures already shown there. Everything is computed from the arguments, and order matters to
 * callers that take the first card as the most important one.
 */
import type { IconName } from '#src/core/icon-names.ts'
import type { StaffAuditEmployee } from '#src/domain/workforce/staff-audit.ts'

/** One figure of what somebody did beside selling. */
export interface VerticalKpiCard {
  /**
   * Names the figure and must be unique within a list. `stockCards` also looks for certain keys to
   * avoid showing a figure twice, so renaming one can bring a duplicate back.
   */
  key: string
  icon: IconName
  label: string
  value: string
  sub?: string
  tone?: 'primary' | 'success' | 'danger'
}

const titles: Readonly<Record<string, string>> = {
  food: 'مؤشرات المطاعم والضيافة والطلبات',
  medical: 'مؤشرات الصيدلية والعيادة والوصفات',
  workshop_serial: 'مؤشرات الصيانة والأجهزة التسلسلية',
  wholesale_trade: 'مؤشرات الجملة والتوريد وسندات التسليم',
}

/**
 * Retail is not among the titles: it gets the fallback, as does any group unknown here.
 */
export const employeeVerticalTitle = (group: string): string =>
  titles[group] ?? 'مؤشرات التجزئة والمخازن والجرد'

/**
 * Just the two fields the rules read, so a caller need not supply a whole audit record.
 */
type Employee = Pick<StaffAuditEmployee, 'role' | 'vertical'>

/**
 * Returns an object to spread into a card. `toned(3, 'success')` gives a tone, while a count of 0
 * gives an empty object, so the card has no `tone` at all and a zero is not highlighted.
 */
const toned = (count: number, tone: VerticalKpiCard['tone']) => (count > 0 ? { tone } : {})

/** What matters in this kind of business, and what the person did in the store's stock. */
export function employeeVerticalKpis(
  employee: Employee,
  group: string,
  businessType: string,
  money: (amount: number) => string,
): VerticalKpiCard[] {
  // Has to come before the stock cards, which check it for overlaps. A pharmacy cashier with one
  // stock count gets the three medical cards and then only the stock moves, as counts and purchase
  // orders are already covered.
  const own = ownCards(employee, group, businessType, money)
  return [...own, ...(worksInStock(employee, group) ? stockCards(employee, group, own, money) : [])]
}

/**
 * Cards for the trade itself, chosen by group. They are returned even when all counters are 0, so
 * people in the same business can be compared on the same figures.
 */
function ownCards(
  { vertical: v }: Employee,
  group: string,
  businessType: string,
  money: (amount: number) => string,
): VerticalKpiCard[] {
  switch (group) {
    // The production card is shown for the two business types named below even at 0, and for other
    // food businesses only once a batch exists. Takeaway and delivery share one card: 4 and 3 give
    // 7, with the split in the line under it.
    case 'food':
      return [
        {
          key: 'orders_total',
          icon: 'restaurant',
          label: 'طلبات التشغيل المخدومة',
          value: String(v.orders_total_count),
          sub: `محلي ${v.dine_in_count} · سفري ${v.takeaway_count} · توصيل ${v.delivery_orders_count}`,
          ...toned(v.orders_total_count, 'primary'),
        },
        {
          key: 'dine_in',
          icon: 'table_restaurant',
          label: 'طلبات محلي / طاولات',
          value: String(v.dine_in_count),
        },
        {
          key: 'takeaway_delivery',
          icon: 'delivery_dining',
          label: 'سفري وتوصيل',
          value: String(v.takeaway_count + v.delivery_orders_count),
          sub: `سفري ${v.takeaway_count} · توصيل ${v.delivery_orders_count}`,
        },
        ...(['bakery', 'coffee_dates'].includes(businessType) || v.production_batches_count > 0
          ? [
              {
                key: 'production',
                icon: 'bakery_dining',
                label: 'دفعات الإنتاج والتجهيز',
                value: String(v.production_batches_count),
                ...toned(v.production_batches_count, 'success'),
              } as const,
            ]
          : []),
      ]
    // The tone of the counts card follows the short items, not the number of counts: 5 counts with
    // 2 short items show 5 in red, and 5 counts with none short have no tone and name the surplus
    // items instead.
    case 'medical':
      return [
        {
          key: 'rx_dispensed',
          icon: 'medication',
          label: 'الوصفات الطبية المصروفة',
          value: String(v.prescriptions_dispensed_count),
          ...toned(v.prescriptions_dispensed_count, 'success'),
        },
        {
          key: 'med_counts',
          icon: 'fact_check',
          label: 'عمليات جرد الأصناف والدفعات',
          value: String(v.inventory_counts_done),
          sub:
            v.inventory_short_items > 0
              ? `عجز أصناف: ${v.inventory_short_items}`
              : `مطابق / فائض: ${v.inventory_over_items}`,
          ...toned(v.inventory_short_items, 'danger'),
        },
        {
          key: 'med_po',
          icon: 'local_shipping',
          label: 'أوامر الشراء والتوريد',
          value: String(v.po_created_count),
        },
      ]
    // The revenue line appears only above zero; otherwise the condition is false, and spreading
    // false adds nothing.
    case 'workshop_serial':
      return [
        {
          key: 'repairs_recv',
          icon: 'build',
          label: 'أوامر صيانة مستلمة',
          value: String(v.repairs_received_count),
        },
        {
          key: 'repairs_done',
          icon: 'verified',
          label: 'أجهزة منجزة / مسلّمة',
          value: String(v.repairs_completed_count),
          ...(v.repairs_revenue > 0 && { sub: `إيراد صيانة: ${money(v.repairs_revenue)}` }),
          ...toned(v.repairs_completed_count, 'success'),
        },
        {
          key: 'serials_sold',
          icon: 'qr_code_2',
          label: 'أجهزة مباعة برقم تسلسلي',
          value: String(v.serials_sold_count),
          ...toned(v.serials_sold_count, 'primary'),
        },
      ]
    case 'wholesale_trade':
      return [
        {
          key: 'quotations',
          icon: 'request_quote',
          label: 'عروض الأسعار الصادرة',
          value: String(v.quotations_count),
          ...(v.quotations_total > 0 && { sub: money(v.quotations_total) }),
          ...toned(v.quotations_count, 'primary'),
        },
        {
          key: 'delivery_notes',
          icon: 'local_shipping',
          label: 'سندات التسليم والشحن',
          value: String(v.delivery_notes_count),
        },
        {
          key: 'po_created',
          icon: 'shopping_cart_checkout',
          label: 'أوامر الشراء والتوريد',
          value: String(v.po_created_count),
        },
      ]
    // Retail ends up here: it has no cards of its own and is served wholly by `stockCards`.
    default:
      return []
  }
}

/**
 * Retail staff and storemen qualify without having done anything; others need at least one count,
 * transfer or adjustment. Purchase orders alone qualify too, except in medical and wholesale,
 * whose own cards show them already: 2 orders bring the stock cards to a restaurant cashier but
 * not to a wholesaler's.
 */
const worksInStock = ({ role, vertical: v }: Employee, group: string): boolean =>
  group === 'retail' ||
  role === 'warehouse' ||
  v.inventory_counts_done > 0 ||
  v.stock_transfers_count > 0 ||
  v.stock_adjustments_count > 0 ||
  (v.po_created_count > 0 && group !== 'medical' && group !== 'wholesale_trade')

function stockCards(
  { vertical: v }: Employee,
  group: string,
  own: readonly VerticalKpiCard[],
  money: (amount: number) => string,
): VerticalKpiCard[] {
  // True if at least one of the given keys is among the cards already built.
  const has = (...keys: string[]) => own.some(({ key }) => keys.includes(key))
  const cards: VerticalKpiCard[] = []
  // `med_counts` shows the same counter. Shortage outranks success in the tone: 3 counts with 1
  // item short and 2 over come out red, 3 counts without a short item green, and no counts
  // untoned.
  if (!has('med_counts')) {
    cards.push({
      key: 'inv_counts',
      icon: 'fact_check',
      label: 'عمليات جرد المخزون',
      value: String(v.inventory_counts_done),
      ...(v.inventory_short_items + v.inventory_over_items > 0 && {
        sub: `نقص: ${v.inventory_short_items} · زيادة: ${v.inventory_over_items}`,
      }),
      ...(v.inventory_short_items > 0 ? { tone: 'danger' } : toned(v.inventory_counts_done, 'success')),
    })
  }
  // Added without a check, as no group has a card for it. 2 transfers and 1 adjustment give 3.
  cards.push({
    key: 'stock_moves',
    icon: 'swap_horiz',
    label: 'تحويلات وتسويات مخزنية',
    value: String(v.stock_transfers_count + v.stock_adjustments_count),
    sub: `تحويل: ${v.stock_transfers_count} · تسوية: ${v.stock_adjustments_count}`,
  })
  // Wholesale and medical each have a purchase-order card under a different key, so both keys are
  // checked.
  if (!has('po_created', 'med_po')) {
    cards.push({
      key: 'po_retail',
      icon: 'local_shipping',
      label: 'أوامر الشراء',
      value: String(v.po_created_count),
    })
  }
  // Wholesale has separate cards for these, and other groups do not get them. 2 quotations and 1
  // delivery note give 3, but the amount below covers the quotations alone.
  if (group === 'retail' && v.quotations_count + v.delivery_notes_count > 0) {
    cards.push({
      key: 'quotes_dn',
      icon: 'request_quote',
      label: 'عروض أسعار وسندات تسليم',
      value: String(v.quotations_count + v.delivery_notes_count),
      ...(v.quotations_total > 0 && { sub: money(v.quotations_total) }),
    })
  }
  return cards
}
