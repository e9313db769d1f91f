/*
 * Draws signing keys, builds certificate requests and self-signed certificates, and reads a
 * certificate back into the parts that signing needs. A key from drawKey goes into either builder,
 * which writes its public half and signs the encoded content with its private half. ownCertificate
 * returns the same frameless base64 that readCertificate takes, whereas a request comes out as
 * PEM.
 */
import {
  createPublicKey,
  generateKeyPairSync,
  type KeyObject,
  randomBytes,
  sign,
  X509Certificate,
} from 'node:crypto'
import { CertificationRequest, CertificationRequestInfo } from '@peculiar/asn1-csr'
import { AsnConvert, OctetString } from '@peculiar/asn1-schema'
import {
  AlgorithmIdentifier,
  Attribute,
  AttributeTypeAndValue,
  AttributeValue,
  Certificate,
  Extension,
  Extensions,
  GeneralName,
  GeneralNames,
  Name,
  RelativeDistinguishedName,
  SubjectPublicKeyInfo,
  TBSCertificate,
  Validity,
} from '@peculiar/asn1-x509'
import type { Environment } from './authority.ts'

/** The only curve that the authority takes. */
export const drawKey = (): KeyObject => generateKeyPairSync('ec', { namedCurve: 'secp256k1' }).privateKey

/** What signing writes of a certificate. */
export interface SigningCertificate {
  /** The certificate itself, as base64 without a frame. */
  text: string
  /**
   * The whole SPKI structure in DER, algorithm included, not the bare curve point.
   */
  publicKey: Buffer
  /** The issuer's signature below the certificate: it proves that the key is known to the authority. */
  stamp: Buffer
  issuer: string
  /**
   * Decimal, though node gives hexadecimal: `0A` becomes `10`.
   */
  serial: string
}

/**
 * Decoding base64 skips characters it does not know, so damaged text fails only when
 * X509Certificate parses the bytes, and that throws.
 */
export function readCertificate(text: string): SigningCertificate {
  const der = Buffer.from(text, 'base64')
  const certificate = new X509Certificate(der)
  return {
    text,
    publicKey: certificate.publicKey.export({ type: 'spki', format: 'der' }),
    stamp: Buffer.from(AsnConvert.parse(der, Certificate).signatureValue),
    // The most particular name first, as directories write it.
    issuer: certificate.issuer.split('\n').reverse().join(', '),
    serial: BigInt(`0x${certificate.serialNumber}`).toString(),
  }
}

/**
 * ownCertificate uses only the first three fields; the rest go into the alternative name of a
 * request.
 */
export interface CertificateSubject {
  commonName: string
  organization: string
  unit: string
  /** The store's e-invoicing unit: maker, model and serial number. */
  egsSerial: string
  vatNumber: string
  invoiceTypeFlag: string
  address: string
}

const oid = {
  commonName: '2.5.4.3',
  surname: '2.5.4.4',
  country: '2.5.4.6',
  organization: '2.5.4.10',
  unit: '2.5.4.11',
  title: '2.5.4.12',
  businessCategory: '2.5.4.15',
  registeredAddress: '2.5.4.26',
  userId: '0.9.2342.19200300.100.1.1',
  alternativeName: '2.5.29.17',
  certificateTemplate: '1.3.6.1.4.1.311.20.2',
  extensionRequest: '1.2.840.113549.1.9.14',
  ecdsaWithSha256: '1.2.840.10045.4.3.2',
}

/**
 * `mock` has no template, so the types rule out a request for it.
 */
const templates: Record<Exclude<Environment, 'mock'>, string> = {
  sandbox: 'TSTZATCA-Code-Signing',
  simulation: 'PREZATCA-Code-Signing',
  production: 'ZATCA-Code-Signing',
}

/** What the authority makes a certificate from; PEM. */
export function certificateRequest(
  subject: CertificateSubject,
  key: KeyObject,
  environment: keyof typeof templates,
): string {
  // These attributes serve as carriers: the unit's serial travels as surname, the invoice flag as
  // title. nameOf cuts each at 64 characters, so a longer address loses its end without an error.
  const details = nameOf([
    [oid.surname, subject.egsSerial],
    [oid.userId, subject.vatNumber],
    [oid.title, subject.invoiceTypeFlag],
    [oid.registeredAddress, subject.address],
    [oid.businessCategory, 'Retail'],
  ])
  const template = new AttributeValue({ printableString: templates[environment] })
  // An extension's value is an octet string around DER, hence each is serialized before it is
  // wrapped.
  const extensions = new Extensions([
    new Extension({
      extnID: oid.certificateTemplate,
      extnValue: new OctetString(AsnConvert.serialize(template)),
    }),
    new Extension({
      extnID: oid.alternativeName,
      extnValue: new OctetString(
        AsnConvert.serialize(new GeneralNames([new GeneralName({ directoryName: details })])),
      ),
    }),
  ])
  const info = new CertificationRequestInfo({
    subject: subjectName(subject),
    subjectPKInfo: publicKeyOf(key),
  })
  // A request has no field for extensions, so they travel as an attribute. It must be added before
  // the signature below, which covers the serialized `info`.
  info.attributes.push(
    new Attribute({ type: oid.extensionRequest, values: [AsnConvert.serialize(extensions)] }),
  )
  const request = new CertificationRequest({
    certificationRequestInfo: info,
    signatureAlgorithm: ecdsa(),
    signature: signed(AsnConvert.serialize(info), key),
  })
  // Breaks after 64 characters only if more follow: 128 characters get one break and no empty last
  // line.
  const lines = Buffer.from(AsnConvert.serialize(request))
    .toString('base64')
    .replace(/.{64}(?=.)/g, '$&\n')
  return `-----BEGIN CERTIFICATE REQUEST-----\n${lines}\n-----END CERTIFICATE REQUEST-----\n`
}

/** The certificate of a store that only tries e-invoicing out: signed by its own key, known to nobody. Base64. */
export function ownCertificate(subject: CertificateSubject, key: KeyObject, now: Date): string {
  const name = subjectName(subject)
  // A copy, because setUTCFullYear changes its date and `now` is still needed as the start. From
  // 29 February the end falls on 1 March.
  const end = new Date(now)
  end.setUTCFullYear(end.getUTCFullYear() + 5)
  // The mask below brings the first byte into 0x40 to 0x7f: 0xff becomes 0x7f, which DER would
  // otherwise read as negative, and 0x00 becomes 0x40.
  const serial = randomBytes(16)
  // A serial number is above zero.
  serial[0] = ((serial[0] ?? 0) & 0x7f) | 0x40
  // Versions count from zero, so 2 means X.509 v3. Issuer and subject are the same name, as the
  // certificate vouches for itself.
  const content = new TBSCertificate({
    version: 2,
    serialNumber: new Uint8Array(serial).buffer,
    signature: ecdsa(),
    issuer: name,
    validity: new Validity({ notBefore: now, notAfter: end }),
    subject: name,
    subjectPublicKeyInfo: publicKeyOf(key),
  })
  const certificate = new Certificate({
    tbsCertificate: content,
    signatureAlgorithm: ecdsa(),
    signatureValue: signed(AsnConvert.serialize(content), key),
  })
  return Buffer.from(AsnConvert.serialize(certificate)).toString('base64')
}

const subjectName = ({ unit, organization, commonName }: CertificateSubject) =>
  nameOf([
    [oid.country, 'SA'],
    [oid.unit, unit],
    [oid.organization, organization],
    [oid.commonName, commonName],
  ])

// Directories keep 64 characters of most names.
const nameOf = (parts: [type: string, text: string][]) =>
  new Name(
    parts.map(([type, text]) => {
      // X.509 wants the country as a printable string; UTF-8 leaves room for Arabic in the others.
      // The cut counts characters of the JavaScript string, not bytes.
      const value = new AttributeValue(
        type === oid.country ? { printableString: text } : { utf8String: text.slice(0, 64) },
      )
      return new RelativeDistinguishedName([new AttributeTypeAndValue({ type, value })])
    }),
  )

/**
 * createPublicKey derives the public half, so the private key is not part of what is exported.
 */
const publicKeyOf = (key: KeyObject) =>
  AsnConvert.parse(createPublicKey(key).export({ type: 'spki', format: 'der' }), SubjectPublicKeyInfo)

const ecdsa = () => new AlgorithmIdentifier({ algorithm: oid.ecdsaWithSha256 })

/**
 * For EC keys node's sign gives the DER form that X.509 expects. The copy matters: a Buffer can be
 * a view into a larger pool, and its `.buffer` would then hand over foreign bytes as well.
 */
const signed = (content: ArrayBuffer, key: KeyObject): ArrayBuffer =>
  new Uint8Array(sign('sha256', Buffer.from(content), key)).buffer
