import { createHash, type KeyObject, sign } from 'node:crypto'
import { describeZatcaTlv, signedTlvField, tlvBase64 } from '#src/domain/einvoice/qr-content.ts'
import type { SigningCertificate } from './certificates.ts'
import { attached, type DocumentInput, documentXml, type UnsignedXml, xmlText } from './document-xml.ts'

export interface SignedDocument {
  xml: string
  /** SHA-256 of the canonical invoice, base64: the next document names it. */
  hash: string
  /** The nine fields of the QR code. */
  qr: string
}

const sha256 = (text: string) => createHash('sha256').update(text, 'utf8').digest()
/** Hashes of everything but the invoice itself travel as the base64 of their hexadecimal text: so the authority reads them. */
const hexHash = (text: string) => Buffer.from(sha256(text).toString('hex')).toString('base64')

/** What the first document of a unit names as the one before it. */
export const firstPih = hexHash('0')

export function signDocument(
  input: DocumentInput,
  key: KeyObject,
  certificate: SigningCertificate,
  now: Date,
): SignedDocument {
  const { payable, tax, ...unsigned } = documentXml(input)
  const { seller } = input
  const said = [seller.name, seller.vatNumber, `${input.date}T${input.time}`, payable, tax]
  return withSignature(unsigned, said, key, certificate, now)
}

/** The same document under another certificate: its hash, and the chain that goes on from it, stay as they are. */
export function signAnew(
  xml: string,
  key: KeyObject,
  certificate: SigningCertificate,
  now: Date,
): SignedDocument {
  const parts = signedParts.exec(xml)
  if (!parts) throw new Error('No document of this server')
  const [, opening = '', head = '', qr = '', rest = ''] = parts
  const said = describeZatcaTlv(qr).slice(0, 5)
  return withSignature(
    { opening, head, rest },
    said.map(({ value }) => value),
    key,
    certificate,
    now,
  )
}

/** `said` are the first five fields of the QR code. */
function withSignature(
  unsigned: Pick<UnsignedXml, 'opening' | 'head' | 'rest'>,
  said: readonly string[],
  key: KeyObject,
  certificate: SigningCertificate,
  now: Date,
): SignedDocument {
  const hash = sha256(unsigned.opening + unsigned.head + unsigned.rest)
  // The authority has the 32 bytes of the hash signed, not the text that was hashed.
  const signature = sign('sha256', hash, key)
  const hashText = hash.toString('base64')
  const signatureText = signature.toString('base64')
  const fields = [...said, hashText, signatureText, certificate.publicKey, certificate.stamp]
  const qr = tlvBase64(Buffer.concat(fields.map((value, index) => signedTlvField(index + 1, value))))
  const xml = [
    '<?xml version="1.0" encoding="UTF-8"?>\n',
    unsigned.opening,
    extensionXml(hashText, signatureText, certificate, now),
    unsigned.head,
    attached('QR', qr),
    signaturePlace,
    unsigned.rest,
  ].join('')
  return { xml, hash: hashText, qr }
}

const dsig = 'http://www.w3.org/2000/09/xmldsig#'
const xades = 'http://uri.etsi.org/01903/v1.3.2#'
const c14n = 'http://www.w3.org/2006/12/xml-c14n11'
const sha256Name = 'http://www.w3.org/2001/04/xmlenc#sha256'
const ubl = 'urn:oasis:names:specification:ubl:'

const signaturePlace =
  `<cac:Signature><cbc:ID>${ubl}signature:Invoice</cbc:ID>` +
  `<cbc:SignatureMethod>${ubl}dsig:enveloped:xades</cbc:SignatureMethod></cac:Signature>`

const [beforeCode, afterCode] = attached('QR', '|').split('|')
const signedParts = new RegExp(
  `(<Invoice [^>]*>)<ext:UBLExtensions>.*</ext:UBLExtensions>(.*)${beforeCode}([^<]*)${afterCode}${signaturePlace}(.*)`,
  's',
)

const withoutPart = (path: string) =>
  `<ds:Transform Algorithm="http://www.w3.org/TR/1999/REC-xpath-19991116"><ds:XPath>not(//ancestor-or-self::${path})</ds:XPath></ds:Transform>`

function extensionXml(
  invoiceHash: string,
  signature: string,
  certificate: SigningCertificate,
  now: Date,
): string {
  const properties = signedProperties(certificate, now)
  return [
    `<ext:UBLExtensions><ext:UBLExtension><ext:ExtensionURI>${ubl}dsig:enveloped:xades</ext:ExtensionURI><ext:ExtensionContent>`,
    `<sig:UBLDocumentSignatures xmlns:sig="${ubl}schema:xsd:CommonSignatureComponents-2" xmlns:sac="${ubl}schema:xsd:SignatureAggregateComponents-2" xmlns:sbc="${ubl}schema:xsd:SignatureBasicComponents-2">`,
    `<sac:SignatureInformation><cbc:ID>${ubl}signature:1</cbc:ID><sbc:ReferencedSignatureID>${ubl}signature:Invoice</sbc:ReferencedSignatureID>`,
    `<ds:Signature xmlns:ds="${dsig}" Id="signature"><ds:SignedInfo><ds:CanonicalizationMethod Algorithm="${c14n}"/>`,
    '<ds:SignatureMethod Algorithm="http://www.w3.org/2001/04/xmldsig-more#ecdsa-sha256"/>',
    '<ds:Reference Id="invoiceSignedData" URI=""><ds:Transforms>',
    withoutPart('ext:UBLExtensions'),
    withoutPart('cac:Signature'),
    withoutPart("cac:AdditionalDocumentReference[cbc:ID='QR']"),
    `<ds:Transform Algorithm="${c14n}"/></ds:Transforms>`,
    `<ds:DigestMethod Algorithm="${sha256Name}"/><ds:DigestValue>${invoiceHash}</ds:DigestValue></ds:Reference>`,
    `<ds:Reference Type="${dsig}SignatureProperties" URI="#xadesSignedProperties">`,
    `<ds:DigestMethod Algorithm="${sha256Name}"/><ds:DigestValue>${hexHash(standingAlone(properties))}</ds:DigestValue></ds:Reference></ds:SignedInfo>`,
    `<ds:SignatureValue>${signature}</ds:SignatureValue>`,
    `<ds:KeyInfo><ds:X509Data><ds:X509Certificate>${certificate.text}</ds:X509Certificate></ds:X509Data></ds:KeyInfo>`,
    `<ds:Object><xades:QualifyingProperties xmlns:xades="${xades}" Target="signature">`,
    properties,
    '</xades:QualifyingProperties></ds:Object></ds:Signature></sac:SignatureInformation></sig:UBLDocumentSignatures>',
    '</ext:ExtensionContent></ext:UBLExtension></ext:UBLExtensions>',
  ].join('')
}

function signedProperties(certificate: SigningCertificate, now: Date): string {
  return [
    '<xades:SignedProperties Id="xadesSignedProperties"><xades:SignedSignatureProperties>',
    `<xades:SigningTime>${now.toISOString().slice(0, 19)}Z</xades:SigningTime><xades:SigningCertificate><xades:Cert><xades:CertDigest>`,
    `<ds:DigestMethod Algorithm="${sha256Name}"/><ds:DigestValue>${hexHash(certificate.text)}</ds:DigestValue></xades:CertDigest>`,
    `<xades:IssuerSerial><ds:X509IssuerName>${xmlText(certificate.issuer)}</ds:X509IssuerName>`,
    `<ds:X509SerialNumber>${certificate.serial}</ds:X509SerialNumber></xades:IssuerSerial></xades:Cert></xades:SigningCertificate>`,
    '</xades:SignedSignatureProperties></xades:SignedProperties>',
  ].join('')
}

/**
 * The authority cuts the properties out of the document, writes them anew and hashes that: each element then declares its
 * namespace itself, unless one round it has done so. In the document none may: it would be written otherwise there.
 */
const standingAlone = (properties: string) =>
  properties
    .replace('<xades:SignedProperties', `$& xmlns:xades="${xades}"`)
    .replace(/<ds:\w+/g, `$& xmlns:ds="${dsig}"`)
