import { describe, expect, it } from 'vitest'
import {
  decodeZatcaTlv,
  describeZatcaTlv,
  encodeZatcaTlv,
  isPhase2Qr,
  signedTlvField,
  tlvBase64,
  tlvField,
} from './qr-content.ts'

const input = {
  sellerName: 'Bobs Market ',
  vatNumber: ' 310122393500003',
  timestamp: new Date('2022-04-25T15:30:00Z'),
  total: 1000,
  vatAmount: 150,
}
const join = (...fields: Uint8Array[]) => tlvBase64(Buffer.concat(fields))

describe('what a till writes', () => {
  it('stands in five fields of tag, length and value', () => {
    const hex = Buffer.from(encodeZatcaTlv(input) ?? '', 'base64').toString('hex')
    const text = (value: string) => Buffer.from(value).toString('hex')
    expect(hex).toBe(
      [
        `010b${text('Bobs Market')}`,
        `020f${text('310122393500003')}`,
        `0314${text('2022-04-25T15:30:00Z')}`,
        `0407${text('1000.00')}`,
        `0506${text('150.00')}`,
      ].join(''),
    )
  })

  it.each([
    ['a local time in UTC', { timestamp: new Date('2026-03-01T01:00:00+03:00') }, 3, '2026-02-28T22:00:00Z'],
    ['a half that is stored exactly upwards', { total: 0.125 }, 4, '0.13'],
    ['a half that is stored a hair low downwards', { total: 1.005 }, 4, '1.00'],
    [
      'of a long name what its length can say',
      { sellerName: 'ن'.repeat(150) },
      1,
      `${'ن'.repeat(127)}\uFFFD`,
    ],
  ])('writes %s', (_rule, change, tag, value) => {
    expect(decodeZatcaTlv(encodeZatcaTlv({ ...input, ...change }) ?? '').get(tag)).toBe(value)
  })

  it.each([{ sellerName: ' ' }, { vatNumber: '' }])('is nothing without %o', (change) => {
    expect(encodeZatcaTlv({ ...input, ...change })).toBeNull()
  })
})

describe('what somebody else wrote', () => {
  const signature = [tlvField(6, 'hash'), tlvField(7, 'signature'), tlvField(8, Uint8Array.of(0x30, 0xff))]
  const signed = join(...signature)

  it.each([127, 128, 129, 150, 255])('says a name of %i bytes, signed or not', (length) => {
    for (const sellerName of ['n'.repeat(length), 'ن'.repeat(length / 2) + 'n'.repeat(length % 2)]) {
      const long = join(signedTlvField(1, sellerName), ...signature)
      expect(decodeZatcaTlv(long).get(1)).toBe(sellerName)
      expect(decodeZatcaTlv(encodeZatcaTlv({ ...input, sellerName }) ?? '').get(1)).toBe(sellerName)
    }
    const [, ...lengths] = signedTlvField(1, 'n'.repeat(length)).subarray(0, -length)
    expect(lengths).toEqual(length < 128 ? [length] : [0x81, length])
  })

  it('is signed when it has hash, signature and key', () => {
    expect([signed, encodeZatcaTlv(input), '', null, 'ليس رمزاً'].map(isPhase2Qr)).toEqual([
      true,
      false,
      false,
      false,
      false,
    ])
  })

  it('shows keys in base64, unknown fields by number, and a cut field as far as it goes', () => {
    const cut = tlvBase64(Buffer.from([...Buffer.from(signed, 'base64'), 12, 9, 0x61]))
    expect(describeZatcaTlv(cut).slice(2)).toEqual([
      expect.objectContaining({ tag: 8, value: 'MP8=', byteLength: 2, isCrypto: true }),
      { tag: 12, label: 'حقل TLV #12', value: 'a', byteLength: 1, isCrypto: true },
    ])
  })
})
