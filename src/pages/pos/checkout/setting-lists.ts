type Fields = Readonly<Record<string, unknown>>

/** A list that a setting keeps as JSON; entries that the mapper refuses are left out, and so is what is no list. */
export function parseSettingList<Entry>(
  text: string | undefined,
  mapper: (fields: Fields) => Entry | null,
): Entry[] {
  let list: unknown
  try {
    list = JSON.parse(text || '[]')
  } catch {
    return []
  }
  if (!Array.isArray(list)) return []
  return list
    .filter((entry): entry is Fields => typeof entry === 'object' && entry !== null)
    .flatMap((fields) => mapper(fields) ?? [])
}

export type Wallet = { name: string; number: string }

export const parseWallets = (text: string | undefined): Wallet[] =>
  parseSettingList(text, ({ name, number }) =>
    name ? { name: String(name), number: String(number ?? '') } : null,
  )

/** What one unit of a foreign currency is worth in the store's. */
export type ExchangeRate = { code: string; rate: number }

export const parseExchangeRates = (text: string | undefined): ExchangeRate[] =>
  parseSettingList(text, ({ code, rate }) =>
    code && Number(rate) > 0 ? { code: String(code), rate: Number(rate) } : null,
  )
