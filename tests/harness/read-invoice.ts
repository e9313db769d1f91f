import { createHash, verify, X509Certificate } from 'node:crypto'
import { XmlC14NMode, XmlDocument, XmlElement } from 'libxml2-wasm'

/*
 * Signed invoices as somebody else sees them: read and made canonical by libxml2, hashed plainly, and verified by OpenSSL
 * with nothing but the certificate. None of the code that signs has a part in it.
 */

const names = {
  inv: 'urn:oasis:names:specification:ubl:schema:xsd:Invoice-2',
  cac: 'urn:oasis:names:specification:ubl:schema:xsd:CommonAggregateComponents-2',
  cbc: 'urn:oasis:names:specification:ubl:schema:xsd:CommonBasicComponents-2',
  ext: 'urn:oasis:names:specification:ubl:schema:xsd:CommonExtensionComponents-2',
  ds: 'http://www.w3.org/2000/09/xmldsig#',
  xades: 'http://uri.etsi.org/01903/v1.3.2#',
}

/** One invoice as others read it. Its memory is never given back: a test run reads some hundreds. */
export interface ReadInvoice {
  /** The text at a path, empty when there is none. */
  text(path: string): string
  texts(path: string): string[]
  /** SHA-256 of the canonical invoice without signature and QR code, base64. */
  hash: string
  /** The signed properties, cut out and written anew. */
  properties: string
}

export function readInvoice(xml: string): ReadInvoice {
  const whole = XmlDocument.fromString(xml)
  const texts = (path: string) => whole.find(path, names).map((node) => (node as XmlElement).content)
  const hashed = XmlDocument.fromString(xml)
  for (const path of [
    '//ext:UBLExtensions',
    '/inv:Invoice/cac:Signature',
    "//cac:AdditionalDocumentReference[cbc:ID='QR']",
  ]) {
    for (const node of hashed.find(path, names)) node.remove()
  }
  const canonical = hashed.canonicalizeToString({ mode: XmlC14NMode.XML_C14N_1_1 })
  hashed.dispose()
  const properties = whole.get('//xades:SignedProperties', names)
  return {
    properties: properties instanceof XmlElement ? writtenAnew(properties) : '',
    texts,
    text: (path) => texts(path)[0] ?? '',
    hash: createHash('sha256').update(canonical).digest('base64'),
  }
}

const escaped = (text: string) => text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;')

/**
 * As the authority writes an element before it hashes it: with each namespace where it begins to be used. One that an element
 * has declared in the document counts as its content, so that the element is not empty.
 */
function writtenAnew(element: XmlElement, known: readonly string[] = []): string {
  const { prefix, namespaceUri, nsDeclarations } = element
  const declared = Object.entries({ [prefix]: namespaceUri, ...nsDeclarations }).filter(
    ([name]) => !known.includes(name),
  )
  const inside = [...known, ...declared.map(([name]) => name)]
  let content = ''
  for (let node = element.firstChild; node; node = node.next) {
    content += node instanceof XmlElement ? writtenAnew(node, inside) : escaped(node.content)
  }
  const opening = [
    `${prefix}:${element.name}`,
    ...declared.map(([name, uri]) => `xmlns:${name}="${uri}"`),
    ...element.attrs.map(({ name, value }) => `${name}="${escaped(value)}"`),
  ].join(' ')
  const isEmpty = !content && Object.keys(nsDeclarations).length === 0
  return isEmpty ? `<${opening}/>` : `<${opening}>${content}</${prefix}:${element.name}>`
}

/** The nine fields of a signed document's QR code, each in hexadecimal digits; a length of 128 and more follows an 81. */
function fieldsInCode(base64: string): string[] {
  const bytes = Buffer.from(base64, 'base64')
  const fields: string[] = []
  for (let at = 0; at < bytes.length; ) {
    const isLong = bytes[at + 1] === 0x81
    const start = at + (isLong ? 3 : 2)
    const length = bytes[start - 1] ?? 0
    if (bytes[at] !== fields.length + 1 || length >= 0x80 !== isLong || start + length > bytes.length)
      return []
    fields.push(bytes.toString('hex', start, start + length))
    at = start + length
  }
  return fields
}

/** What differs between the QR code and the invoice that it stands on. */
function faultsInCode({ text, hash }: ReadInvoice, certificate: X509Certificate): string[] {
  const code = text("//cac:AdditionalDocumentReference[cbc:ID='QR']//cbc:EmbeddedDocumentBinaryObject")
  const [stamp = '', ...others] = fieldsInCode(code).reverse()
  const hex = (value: string | Buffer) => Buffer.from(value).toString('hex')
  const expected = [
    text('//cac:AccountingSupplierParty//cbc:RegistrationName'),
    text('//cac:AccountingSupplierParty//cbc:CompanyID'),
    `${text('/inv:Invoice/cbc:IssueDate')}T${text('/inv:Invoice/cbc:IssueTime')}`,
    text('//cac:LegalMonetaryTotal/cbc:PayableAmount'),
    text('/inv:Invoice/cac:TaxTotal/cbc:TaxAmount'),
    hash,
    text('//ds:SignatureValue'),
    certificate.publicKey.export({ type: 'spki', format: 'der' }),
  ]
  // The issuer's signature is a certificate's last part, behind its length and one empty byte.
  const isStamp = hex(certificate.raw).endsWith(`${(stamp.length / 2 + 1).toString(16)}00${stamp}`)
  if (others.length !== expected.length || !isStamp) return ['QR code: invalid format']
  return expected.flatMap((value, place) => {
    const said = others.at(-1 - place) ?? ''
    return said === hex(value) ? [] : [`QR code: field ${place + 1} says ${Buffer.from(said, 'hex')}`]
  })
}

/** Everything that is wrong with a signed document; `certificate` is the one its seller was given, base64. */
export function faultsInInvoice(
  xml: string,
  said: { hash: string; uuid: string },
  certificate: string,
): string[] {
  const invoice = readInvoice(xml)
  const hexHash = (text: string) =>
    Buffer.from(createHash('sha256').update(text).digest('hex')).toString('base64')
  const issued = new X509Certificate(Buffer.from(certificate, 'base64'))
  const pairs: [string, string, string][] = [
    ['hash', said.hash, invoice.hash],
    ['uuid', said.uuid, invoice.text('/inv:Invoice/cbc:UUID')],
    ['digest', invoice.text("//ds:Reference[@Id='invoiceSignedData']/ds:DigestValue"), invoice.hash],
    ['certificate', invoice.text('//ds:X509Certificate'), certificate],
    [
      'digest of the properties',
      invoice.text("//ds:Reference[@URI='#xadesSignedProperties']/ds:DigestValue"),
      hexHash(invoice.properties),
    ],
    ['digest of the certificate', invoice.text('//xades:CertDigest/ds:DigestValue'), hexHash(certificate)],
  ]
  const isSigned = verify(
    'sha256',
    Buffer.from(invoice.hash, 'base64'),
    issued.publicKey,
    Buffer.from(invoice.text('//ds:SignatureValue'), 'base64'),
  )
  return [
    ...pairs.flatMap(([what, one, other]) => (one === other ? [] : [`${what}: ${one} is not ${other}`])),
    ...(isSigned ? [] : ['the signature is of something else']),
    ...faultsInCode(invoice, issued),
    ...faultsInSums(invoice),
  ]
}

export interface ChainedInvoice {
  icv: number
  pih: string
  invoice_hash: string
  signed_xml: string
  uuid: string
}

/** Every document of a store, in the order of its counter: each counts one further and names the one before it. */
export function faultsInChain(documents: readonly ChainedInvoice[]): string[] {
  return documents.flatMap((document, index) => {
    const read = readInvoice(document.signed_xml)
    const reference = (id: string) => `//cac:AdditionalDocumentReference[cbc:ID='${id}']`
    const before = documents[index - 1]?.invoice_hash ?? document.pih
    const faults = [
      document.icv !== index + 1 && 'the counter skips or repeats',
      read.text(`${reference('ICV')}/cbc:UUID`) !== String(document.icv) && 'the invoice counts otherwise',
      document.pih !== before && 'the chain is forked',
      read.text(`${reference('PIH')}//cbc:EmbeddedDocumentBinaryObject`) !== before &&
        'the invoice names another',
      ...faultsInInvoice(
        document.signed_xml,
        { hash: document.invoice_hash, uuid: document.uuid },
        read.text('//ds:X509Certificate'),
      ),
    ]
    return faults.filter((fault) => fault !== false).map((fault) => `#${document.icv}: ${fault}`)
  })
}

/** Lines, groups of tax and totals must add up to the last halala. */
function faultsInSums({ text, texts }: ReadInvoice): string[] {
  const halalas = (path: string) => texts(path).map((amount) => Math.round(Number(amount) * 100))
  const sum = (path: string) => halalas(path).reduce((all, amount) => all + amount, 0)
  const total = '//cac:LegalMonetaryTotal'
  const rates = texts('//cac:TaxSubtotal/cac:TaxCategory/cbc:Percent').map(Number)
  const taxes = halalas('//cac:TaxSubtotal/cbc:TaxAmount')
  const taxables = halalas('//cac:TaxSubtotal/cbc:TaxableAmount')
  // What the authority leaves at each rate.
  const isOff = taxes.some((tax, index) => {
    const rate = rates[index] ?? 0
    return rate === 0 ? tax !== 0 : Math.abs(tax - ((taxables[index] ?? 0) * rate) / 100) > 1
  })
  const quantities = texts('//cbc:InvoicedQuantity').map(Number)
  const prices = texts('//cac:Price/cbc:PriceAmount').map(Number)
  const nets = halalas('//cac:InvoiceLine/cbc:LineExtensionAmount')
  // To the last digit: as whole numbers of twenty decimals.
  const exact = (path: string) =>
    texts(path).map((amount) => {
      const [whole, decimals = ''] = amount.split('.')
      return BigInt(whole + decimals.padEnd(20, '0'))
    })
  const discounted = '//cac:Price[cac:AllowanceCharge/cbc:BaseAmount]'
  const [offs, lists] = ['Amount', 'BaseAmount'].map((name) =>
    exact(`${discounted}/cac:AllowanceCharge/cbc:${name}`),
  )
  const isWrongPrice = exact(`${discounted}/cbc:PriceAmount`).some(
    (amount, place) => amount !== (lists?.[place] ?? 0n) - (offs?.[place] ?? 0n),
  )
  const rules: [string, number, number][] = [
    ['lines', sum('//cac:InvoiceLine/cbc:LineExtensionAmount'), sum(`${total}/cbc:LineExtensionAmount`)],
    ['groups', sum('//cac:TaxSubtotal/cbc:TaxableAmount'), sum(`${total}/cbc:TaxExclusiveAmount`)],
    ['taxes that their rates come to', Number(isOff), 0],
    ['prices that are not list price less discount', Number(isWrongPrice), 0],
    ['tax', taxes.reduce((all, tax) => all + tax, 0), halalas('//cac:TaxTotal/cbc:TaxAmount')[0] ?? 0],
    [
      'total',
      sum(`${total}/cbc:TaxExclusiveAmount`) + (halalas('//cac:TaxTotal/cbc:TaxAmount')[0] ?? 0),
      sum(`${total}/cbc:TaxInclusiveAmount`),
    ],
    [
      'payable',
      sum(`${total}/cbc:TaxInclusiveAmount`) + sum(`${total}/cbc:PayableRoundingAmount`),
      sum(`${total}/cbc:PayableAmount`),
    ],
    ...nets.map((net, index): [string, number, number] => [
      `price ${index + 1}`,
      Math.round((quantities[index] ?? 0) * (prices[index] ?? 0) * 100),
      net,
    ]),
  ]
  const wrong = rules.flatMap(([what, one, other]) =>
    one === other ? [] : [`${what}: ${one} is not ${other}`],
  )
  return text('//cac:InvoiceLine/cbc:ID') ? wrong : [...wrong, 'no lines']
}
