import { describe, expect, it } from 'vitest'
import type { EntryLine } from './ledger.ts'
import { countedVat, vatLines } from './vat.ts'

const uses = new Map([
  ['1101', 'payment'],
  ['1103', 'payment'],
  ['2101', 'payment'],
  ['1105', 'vat'],
  ['2103', 'vat'],
  ['4101', 'sold'],
  ['1104', 'bought'],
  ['5201', 'bought'],
] as const)

it.each<[string, EntryLine[], object[]]>([
  [
    'beside what was bought, by the store’s own rate',
    [
      { account: '5201', debit: 100 },
      { account: '1105', debit: 15 },
      { account: '1101', balances: true },
    ],
    [{ kind: 'purchase', taxed: 100 }],
  ],
  [
    'of a part of it',
    [
      { account: '5201', debit: 100 },
      { account: '1105', debit: 3 },
      { account: '2101', credit: 103 },
    ],
    [{ kind: 'purchase', taxed: 20 }],
  ],
  [
    'never on more than stands beside it',
    [
      { account: '1101', debit: 60 },
      { account: '4101', credit: 40 },
      { account: '2103', credit: 20 },
    ],
    [{ kind: 'income', taxed: 40 }],
  ],
  [
    'without a base against money alone, when it is taken',
    [
      { account: '1101', debit: 15 },
      { account: '2103', credit: 15 },
    ],
    [{ kind: 'income', taxed: null }],
  ],
  [
    'not when the authority is paid',
    [
      { account: '2103', debit: 100 },
      { account: '1105', credit: 60 },
      { account: '1101', credit: 40 },
    ],
    [{ kind: null }, { kind: null }],
  ],
  [
    'not when the two accounts are netted',
    [
      { account: '2103', debit: 60 },
      { account: '1105', credit: 60 },
    ],
    [{ kind: null }, { kind: null }],
  ],
])('VAT counts %s', (_rule, lines, expected) => {
  const counted = countedVat({ sourceType: 'manual', description: '', lines }, uses, 15)
  expect(counted.filter((line) => line.account === '1105' || line.account === '2103')).toMatchObject(expected)
})

describe('the tax of a sale', () => {
  it('has a line for each rate, which add up to what the receipt says', () => {
    const goods = [
      { rate: 15, net: 33.333 },
      { rate: 15, net: 16.667 },
      { rate: 5, net: 10.004 },
      { rate: 0, net: 7 },
    ]
    expect(vatLines('credit', goods, { net: 67, tax: 8, decimals: 2 })).toEqual([
      { account: '2103', credit: 7.5, taxRate: 15, taxed: 50 },
      { account: '2103', credit: 0.5, taxRate: 5, taxed: 10 },
    ])
  })
})
