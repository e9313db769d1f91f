import { type DocumentLine, documentAmounts, taxOf } from './amounts.ts'

/** 388 an invoice, 381 a credit note, 383 a debit note, which only the registration of a unit needs. */
export type DocumentType = '388' | '381' | '383'

/** An invoice to a business, which the authority clears before it counts. */
export const standard = '0100000' as const
/** An invoice to anybody else, which the authority is told of within a day. */
export const simplified = '0200000' as const

export interface Seller {
  name: string
  vatNumber: string
  crNumber: string
  address: {
    street: string
    building: string
    additional: string
    district: string
    city: string
    postal: string
  }
}

export interface DocumentInput {
  type: DocumentType
  subtype: typeof standard | typeof simplified
  number: string
  uuid: string
  /** Of the store's own wall clock. */
  date: string
  time: string
  seller: Seller
  buyer: { name: string; vatNumber: string; address: string } | null
  paymentCode: string
  /** The invoice that a note changes, and why. */
  changes: { number: string; reason: string } | null
  lines: readonly DocumentLine[]
  /** What the receipt says. */
  total: number
  tax: number
  icv: number
  /** The hash of the document before it. */
  pih: string
}

/**
 * The invoice as UBL 2.1 in its canonical form (C14N 1.1): declarations sorted, every element closed by a tag of its own,
 * no blanks between elements. So the authority's canonical text is this text without the parts that signing adds.
 */
export interface UnsignedXml {
  /** Followed by the signature. */
  opening: string
  /** Followed by the QR code and the note of where the signature stands. */
  head: string
  rest: string
  /** As the QR code repeats them. */
  payable: string
  tax: string
}

export function documentXml(input: DocumentInput): UnsignedXml {
  const amounts = documentAmounts(input.lines, input)
  const withTax = amounts.net + amounts.tax
  const payable = withTax + amounts.rounding
  const lines = input.lines.map((line, index) => lineXml(line, index + 1, amounts.lines[index] ?? 0))
  return {
    opening: `<Invoice ${namespaces}>`,
    head: [
      cbc('ProfileID', 'reporting:1.0'),
      cbc('ID', input.number),
      cbc('UUID', input.uuid),
      cbc('IssueDate', input.date),
      cbc('IssueTime', input.time),
      cbc('InvoiceTypeCode', input.type, `name="${input.subtype}"`),
      cbc('DocumentCurrencyCode', 'SAR'),
      cbc('TaxCurrencyCode', 'SAR'),
      input.changes &&
        cac('BillingReference', cac('InvoiceDocumentReference', cbc('ID', input.changes.number))),
      cac('AdditionalDocumentReference', cbc('ID', 'ICV') + cbc('UUID', input.icv)),
      attached('PIH', input.pih),
    ]
      .filter(Boolean)
      .join(''),
    rest: [
      cac('AccountingSupplierParty', sellerXml(input.seller)),
      cac('AccountingCustomerParty', input.buyer ? buyerXml(input.buyer) : ''),
      input.subtype === standard && cac('Delivery', cbc('ActualDeliveryDate', input.date)),
      cac(
        'PaymentMeans',
        cbc('PaymentMeansCode', input.paymentCode) +
          (input.changes ? cbc('InstructionNote', input.changes.reason) : ''),
      ),
      cac('TaxTotal', money('TaxAmount', amounts.tax)),
      cac(
        'TaxTotal',
        money('TaxAmount', amounts.tax) +
          amounts.groups
            .map((group) =>
              cac(
                'TaxSubtotal',
                money('TaxableAmount', group.taxable) +
                  money('TaxAmount', group.tax) +
                  cac('TaxCategory', categoryXml(group) + exemptionXml(group) + taxScheme),
              ),
            )
            .join(''),
      ),
      cac(
        'LegalMonetaryTotal',
        money('LineExtensionAmount', amounts.net) +
          money('TaxExclusiveAmount', amounts.net) +
          money('TaxInclusiveAmount', withTax) +
          money('AllowanceTotalAmount', 0) +
          money('PrepaidAmount', 0) +
          (amounts.rounding === 0 ? '' : money('PayableRoundingAmount', amounts.rounding)) +
          money('PayableAmount', payable),
      ),
      ...lines,
      '</Invoice>',
    ]
      .filter(Boolean)
      .join(''),
    payable: riyals(payable),
    tax: riyals(amounts.tax),
  }
}

const ubl = 'urn:oasis:names:specification:ubl:schema:xsd:'
const namespaces = [
  `xmlns="${ubl}Invoice-2"`,
  `xmlns:cac="${ubl}CommonAggregateComponents-2"`,
  `xmlns:cbc="${ubl}CommonBasicComponents-2"`,
  `xmlns:ext="${ubl}CommonExtensionComponents-2"`,
].join(' ')

/** Names come from people: a blank stands for every character that XML forbids or that readers of it change. */
export const xmlText = (text: string): string =>
  text
    .toWellFormed()
    .replace(/[\p{Cc}\uFFFE\uFFFF]/gu, ' ')
    .replace(/&/g, '&amp;')
    .replace(/</g, '&lt;')
    .replace(/>/g, '&gt;')

const cac = (name: string, content: string) => `<cac:${name}>${content}</cac:${name}>`

const cbc = (name: string, value: string | number, attributes = '') =>
  `<cbc:${name}${attributes && ` ${attributes}`}>${xmlText(String(value))}</cbc:${name}>`

const riyals = (halalas: number) => (halalas / 100).toFixed(2)
const money = (name: string, halalas: number) => cbc(name, riyals(halalas), 'currencyID="SAR"')

/** A text that travels as a document of its own beside the invoice. */
export const attached = (id: string, text: string): string =>
  cac(
    'AdditionalDocumentReference',
    cbc('ID', id) + cac('Attachment', cbc('EmbeddedDocumentBinaryObject', text, 'mimeCode="text/plain"')),
  )

const taxScheme = cac('TaxScheme', cbc('ID', 'VAT'))

function sellerXml({ name, vatNumber, crNumber, address }: Seller): string {
  // The unified number of an establishment begins with 7 and is known under another scheme than the commercial register.
  const scheme = /^7\d{9}$/.test(crNumber) ? '700' : 'CRN'
  return cac(
    'Party',
    cac('PartyIdentification', cbc('ID', crNumber, `schemeID="${scheme}"`)) +
      cac(
        'PostalAddress',
        cbc('StreetName', address.street) +
          cbc('BuildingNumber', address.building) +
          (address.additional && cbc('PlotIdentification', address.additional)) +
          cbc('CitySubdivisionName', address.district) +
          cbc('CityName', address.city) +
          cbc('PostalZone', address.postal) +
          saudiArabia,
      ) +
      cac('PartyTaxScheme', cbc('CompanyID', vatNumber) + taxScheme) +
      cac('PartyLegalEntity', cbc('RegistrationName', name)),
  )
}

const saudiArabia = cac('Country', cbc('IdentificationCode', 'SA'))

const buyerXml = ({ name, vatNumber, address }: NonNullable<DocumentInput['buyer']>) =>
  cac(
    'Party',
    cac('PostalAddress', (address && cbc('StreetName', address)) + saudiArabia) +
      cac('PartyTaxScheme', cbc('CompanyID', vatNumber) + taxScheme) +
      cac('PartyLegalEntity', cbc('RegistrationName', name)),
  )

const categoryXml = ({ category, rate }: Pick<DocumentLine, 'category' | 'rate'>) =>
  cbc('ID', category) + cbc('Percent', rate.toFixed(2))

/** The authority wants a reason from its own list; a store knows only its kind of tax, so each kind has its usual one. */
const exemptionCodes = { Z: 'VATEX-SA-35', E: 'VATEX-SA-29', O: 'VATEX-SA-OOS' }

const exemptionXml = ({ category, reason }: Pick<DocumentLine, 'category' | 'reason'>) =>
  category === 'S'
    ? ''
    : cbc('TaxExemptionReasonCode', exemptionCodes[category]) + cbc('TaxExemptionReason', reason)

function lineXml(line: DocumentLine, id: number, net: number): string {
  const tax = taxOf(net, line.rate)
  return cac(
    'InvoiceLine',
    cbc('ID', id) +
      cbc('InvoicedQuantity', line.quantity, 'unitCode="PCE"') +
      money('LineExtensionAmount', net) +
      cac('TaxTotal', money('TaxAmount', tax) + money('RoundingAmount', net + tax)) +
      cac('Item', cbc('Name', line.name) + cac('ClassifiedTaxCategory', categoryXml(line) + taxScheme)) +
      cac('Price', priceXml(line, net)),
  )
}

/** The price of one that leads to the line's amount: as it stood on the shelf, else with what was taken off it. */
function priceXml({ quantity, listPrice }: DocumentLine, net: number): string {
  const list = priceUnits(listPrice)
  if (Math.round(listPrice * quantity * 100) === net) return price('PriceAmount', list)
  const paid = priceUnits(net / 100 / quantity)
  // The authority subtracts them to the last digit, which no floating-point number of a dear one keeps.
  const off = list - paid
  if (off <= 0n) return price('PriceAmount', paid)
  return (
    price('PriceAmount', paid) +
    cac('AllowanceCharge', cbc('ChargeIndicator', 'false') + price('Amount', off) + price('BaseAmount', list))
  )
}

/** Ten decimals: a price times thousands of pieces still gives the line's amount. */
const priceDecimals = 10
const priceUnits = (amount: number) => BigInt(amount.toFixed(priceDecimals).replace('.', ''))

function price(name: string, units: bigint): string {
  const digits = String(units).padStart(priceDecimals + 1, '0')
  const text = `${digits.slice(0, -priceDecimals)}.${digits.slice(-priceDecimals)}`
  return cbc(name, text.replace(/\.?0+$/, ''), 'currencyID="SAR"')
}
