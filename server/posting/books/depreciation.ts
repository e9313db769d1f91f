import { roundMoney } from '#src/core/rounding.ts'
import type { Db } from '../../database/connection.ts'
import { account, postEntry } from './ledger.ts'

/** What an asset loses month by month. */
export interface Depreciable {
  purchase_date: string
  cost: number
  salvage_value: number
  life_months: number
  accumulated_depreciation: number
  /** The part of it that the asset had lost before it was entered here. */
  depreciated_before: number
  /** The months that have their instalment, as `2027-03`. */
  periods: readonly string[]
}

export interface Month {
  period: string
  /** Its last day, or today while it runs: its instalment is booked on it. */
  day: string
  /** The books still take entries of that day. */
  isOpen: boolean
}

export interface Instalment extends Month {
  amount: number
}

export interface DepreciationPlan {
  /** What can be posted by now, in this order. */
  due: Instalment[]
  /** Months of the planned life without an instalment, which the books no longer take. */
  closed: string[]
  /** The first months, which what was used up before covers. */
  covered: string[]
}

/**
 * One instalment for each month of an asset's life. Those that a closed period kept out follow after its planned end, also
 * one a month. The last one takes the rest, so that all of them come to cost less salvage value exactly. What an asset had
 * lost before it was entered here covers its first months.
 */
export function planDepreciation(
  asset: Depreciable,
  months: readonly Month[],
  decimals: number,
): DepreciationPlan {
  const { cost, salvage_value: salvage, life_months: life, accumulated_depreciation: before } = asset
  const whole = Math.max(cost - salvage, 0)
  // An instalment of less than a coin would never be posted.
  const usual = Math.max(roundMoney(whole / life, decimals), 10 ** -decimals)
  let rest = roundMoney(whole - before, decimals)
  const ofAsset = months.filter(({ period }) => period >= asset.purchase_date.slice(0, 7))
  const covered = whole > 0 ? Math.min(Math.round((asset.depreciated_before / whole) * life), life - 1) : 0
  let count = asset.periods.length + covered
  const plan: DepreciationPlan = {
    due: [],
    closed: [],
    covered: ofAsset.slice(0, covered).map(({ period }) => period),
  }
  for (const [place, month] of ofAsset.entries()) {
    if (rest <= 0) break
    if (place < covered) continue
    if (asset.periods.includes(month.period)) continue
    if (!month.isOpen) {
      if (place < life) plan.closed.push(month.period)
      continue
    }
    count += 1
    const amount = count >= life ? rest : Math.min(usual, rest)
    rest = roundMoney(rest - amount, decimals)
    plan.due.push({ ...month, amount })
  }
  return plan
}

/** All months from that of a day to the present one. */
export const monthsSince = (db: Db, day: string) =>
  db.rows<Month>`
    select to_char(month, 'YYYY-MM') as period, day, app.first_open_day(day) = day as "isOpen"
      from generate_series(date_trunc('month', ${day}::timestamp), app.today()::timestamp, interval '1 month') month
     cross join lateral (select least((month + interval '1 month')::date - 1, app.today()) as day) last
     order by month`

/** The asset's row is locked by the caller, who has planned the instalment. */
export async function postInstalment(
  db: Db,
  asset: { id: string; name: string },
  { period, day, amount }: Instalment,
): Promise<void> {
  const entry = await postEntry(db, {
    sourceType: 'depreciation',
    sourceId: asset.id,
    date: day,
    description: `إهلاك ${asset.name} — ${period}`,
    lines: [
      { account: account.depreciationExpense, debit: amount },
      { account: account.accumulatedDepreciation, credit: amount },
    ],
  })
  await db.rows`
    with posted as (
      insert into asset_depreciation (asset_id, period, amount, entry_id) values (${asset.id}, ${period}, ${amount}, ${entry?.id ?? null})
    )
    update fixed_assets
       set accumulated_depreciation = accumulated_depreciation + ${amount},
           status = case when accumulated_depreciation + ${amount} >= cost - salvage_value then 'fully_depreciated' else status end
     where id = ${asset.id}`
}
