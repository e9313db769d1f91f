/**
 * The places that screens leave for extensions. A screen draws `<ExtensionSlot name ctx>`; a contribution is a
 * component that receives that one record: `function RepairChip({ ctx }: SlotProps<'pos.checkoutExtra'>)`.
 * What a record holds is a copy: an extension changes the screen only through the record's functions.
 */
export type SlotContexts = {
  'shell.toolbar': { compact: boolean }
  'settings.panel': Readonly<Record<string, never>>
  'product.formExtra': ExtensionFormContext & { productId: string | null }
  'customer.formExtra': ExtensionFormContext & { customerId: string | null }
  'customer.detailActions': { customer: { id: string; name: string; phone: string | null } }
  'sale.detailActions': { sale: SaleSummary }
  'dashboard.cards': PeriodContext
  'reports.entries': PeriodContext
  'pos.pricing': PricingContext
  'pos.sidePanel': SidePanelContext
  'pos.checkoutExtra': CheckoutExtraContext
  'pos.cartLine': CartLineContext
  'pos.actions': PosActionsContext
  'pos.afterSale': { sale: SaleSummary; onDone: () => void }
}

export type SlotName = keyof SlotContexts
export type SlotProps<Name extends SlotName> = { ctx: SlotContexts[Name] }

export type SaleSummary = {
  id: string
  invoiceNumber: string
  /** The total with the store's currency, ready to show. */
  totalText: string
  customerId: string | null
  customerName: string | null
  customerPhone: string | null
  /** Its goods have come back as a whole. */
  isVoided?: boolean
}

export type SlotCartLine = {
  productId: string
  productName: string
  quantity: number
  unitPrice: number
  isService: boolean
  /** The product's attributes; left out where this device doesn't know the product. */
  attrs?: ExtensionValues | undefined
}

export type SlotLineDetail = SlotCartLine & {
  lineId: string
  /** The product's category; left out like `attrs`. */
  categoryId?: string | null | undefined
  meta: ExtensionValues
}

/** What extensions keep with a form, a cart line or a sale, by their own keys. */
export type ExtensionValues = Readonly<Record<string, unknown>>

/** Values to merge into those that are there; null or undefined removes the key. */
export type ExtensionValuesPatch = ExtensionValues

/**
 * `values` of the customer form are the customer's attributes. Those of the product form are the product's columns
 * as they would be saved, with the attributes among them; writing a column's key changes its field. Keys that begin
 * with two underscores live only as long as the product form is open.
 */
export type ExtensionFormContext = {
  values: ExtensionValues
  onChange: (patch: ExtensionValuesPatch) => void
}

export type PeriodContext = {
  /** Local dates, YYYY-MM-DD; the end is the first day after the period. Null leaves that side open. */
  range: { start: string | null; end: string | null; label: string }
  compact: boolean
}

/** A discount that a rule gives: to a line, or to the whole invoice when it names none. */
export type RuleDiscountEntry = { ruleId: string; amount: number; label: string; lineId?: string }

export type PricingContext = {
  cart: readonly SlotLineDetail[]
  customerId: string | null
  subtotal: number
  /** Replaces all discounts of the rules that the list names; an amount of 0 takes the rule's discounts back. */
  applyDiscounts: (discounts: readonly RuleDiscountEntry[]) => void
}

export type SidePanelContext = {
  cart: readonly SlotCartLine[]
  addProduct: AddProduct
  /** The customer with whom the next checkout opens. */
  setCustomer: (customerId: string | null) => void
}

/** Adds like a scanned product, with the same checks; the till itself says what it refuses. */
export type AddProduct = (productId: string, quantity?: number) => void

export type CheckoutExtraContext = {
  cart: readonly SlotCartLine[]
  customerId: string | null
  /** The sale's total, before another party takes its share. */
  total: number
  values: CheckoutExtraValues
  onChange: (patch: ExtensionValuesPatch) => void
  /** 0 takes the fee away. */
  setExtraFee: (amount: number, label?: string | null) => void
  /** Another party pays this share of the total and the customer the rest; null or 0 ends that. */
  setCreditParty: (partyId: string | null, amount: number) => void
}

/**
 * Copied into the sale's meta when it is posted. The checkout itself reads the named ones, whose form it checks, as
 * any extension may have written them.
 */
export type CheckoutExtraValues = ExtensionValues & {
  /** A text that is not blank forbids the sale and is shown. */
  readonly block_reason?: unknown
  /** Exactly true forbids selling on credit, for the reason that `credit_hold_reason` gives. */
  readonly credit_hold?: unknown
  readonly credit_hold_reason?: unknown
  /** YYYY-MM-DD: when a credit sale is due, unless the cashier says otherwise. */
  readonly due_by_terms?: unknown
}

export type CartLinePatch = {
  quantity?: number
  unitPrice?: number
  note?: string | null
  meta?: ExtensionValuesPatch
}

export type CartLineContext = {
  line: SlotLineDetail
  compact: boolean
  patchLine: (patch: CartLinePatch) => void
  addProduct: AddProduct
}

/** The till's own dialogs. */
export const posDialogNames = ['checkout', 'recall', 'enquiry', 'refund', 'connection'] as const
export type PosDialogName = (typeof posDialogNames)[number]

export type PosActionsContext = {
  compact: boolean
  cart: readonly SlotCartLine[]
  openDialog: (name: PosDialogName) => void
}
