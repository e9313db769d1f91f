/*
 * Keeps the register of fixed assets in step with the ledger, from purchase through monthly
 * depreciation to disposal or deletion. Work on an existing asset begins by locking its row and
 * reading the months already posted; the checks rest on that reading, so the lock has to come
 * first. Depreciation is planned from the asset and the list of months up to now, and one
 * instalment is posted for each month due. An asset bought here carries the id of its purchase
 * entry; one without it is taken to be in the books by other means, which matters when it is
 * deleted or disposed of.
 */
import { z } from 'zod'
import { roundMoney } from '#src/core/rounding.ts'
import { type Activity, recordActivity } from '../activity.ts'
import { amount, amountAboveZero, text } from '../arguments.ts'
import type { Db } from '../database/connection.ts'
import {
  type Depreciable,
  type Instalment,
  monthsSince,
  planDepreciation,
  postInstalment,
} from '../posting/books/depreciation.ts'
import { account, assertOpenDay, postEntry, reverseEntry } from '../posting/books/ledger.ts'
import { moneyAccounts } from '../posting/money/tenders.ts'
import { procedure } from '../procedure.ts'
import { notFound, Refusal } from '../refusal.ts'

/*
 * Assets are paid for, and paid, from the cash box or the bank. No drawer answers for it: what lies in one belongs to its
 * shift until that is closed.
 */

const may = 'fixed_assets'
/**
 * The same words serve as journal type and as key of the fallback account, so a new method needs
 * both.
 */
const paidBy = z.enum(['cash', 'bank'])

/** Puts an asset into the register; one that is bought now also into the books. */
export const create_fixed_asset = procedure({
  may,
  args: z.object({
    p_asset: z.object({
      code: z.string().trim().min(1),
      name: z.string().trim().min(1),
      cost: amountAboveZero,
      life_months: z.coerce.number().int().min(1).max(1200),
      category: text,
      salvage_value: amount.default(0),
      purchase_date: z.iso.date().nullish(),
      /** Of an asset that the opening entry holds. */
      depreciated_before: amount.default(0),
      notes: text,
      post_purchase_entry: z.boolean().default(false),
      purchase_method: paidBy.default('cash'),
    }),
  }),
  run: async (db, { p_asset: asset }) => {
    // Amounts are rounded to the decimals of the store before they are compared, so the checks
    // judge the figures that are stored.
    const decimals = await decimalsOf(db)
    const cost = roundMoney(asset.cost, decimals)
    const salvage = roundMoney(asset.salvage_value, decimals)
    // What is bought now can't have lost value before, so a figure sent along is ignored.
    const before = asset.post_purchase_entry ? 0 : roundMoney(asset.depreciated_before, decimals)
    const today = await todayOf(db)
    const day = asset.purchase_date ?? today
    // The argument was above zero, but rounding can bring it there: 0.004 becomes 0 with two
    // decimals.
    if (cost <= 0) throw new Refusal('تكلفة الأصل يجب أن تكون موجبة')
    if (salvage >= cost) throw new Refusal('القيمة التخريدية يجب أن تكون بين 0 والتكلفة')
    // With a cost of 1000 and a salvage value of 100, up to 900 may be gone already; at exactly
    // 900 the asset is registered as fully depreciated.
    if (before > roundMoney(cost - salvage, decimals)) {
      throw new Refusal('ما أُهلك قبل التسجيل أكبر من التكلفة بعد القيمة التخريدية')
    }
    if (day > today) throw new Refusal('تاريخ الشراء لم يأتِ بعد', { code: 'future_date' })
    const id = await db.value<string>`
      insert into fixed_assets (code, name, category, purchase_date, cost, salvage_value, life_months, accumulated_depreciation,
        depreciated_before, status, notes)
      values (${asset.code}, ${asset.name}, ${asset.category}, ${day}, ${cost}, ${salvage}, ${asset.life_months}, ${before},
        ${before}, ${before >= roundMoney(cost - salvage, decimals) ? 'fully_depreciated' : 'active'}, ${asset.notes})
      on conflict (tenant_id, code) do nothing returning id`
    // A code already taken inserts nothing and returns no id. Letting the insert decide also
    // covers two requests with the same code at once.
    if (!id) throw new Refusal(`كود الأصل ${asset.code} مستخدم مسبقاً`, { status: 409, code: 'duplicate' })
    if (asset.post_purchase_entry) {
      const paidFrom = await moneyAccount(db, asset.purchase_method)
      // The entry names the asset as its source, so the row has to exist first; the id of the
      // entry is then written back to it.
      const entry = await postEntry(db, {
        sourceType: 'asset_purchase',
        sourceId: id,
        date: day,
        journalType: asset.purchase_method,
        description: `شراء أصل: ${asset.name}`,
        lines: [
          { account: account.fixedAssets, debit: cost },
          { account: paidFrom, credit: cost },
        ],
      })
      await db.rows`update fixed_assets set purchase_entry_id = ${entry?.id ?? null} where id = ${id}`
    }
    await record(db, 'asset_created', { id, ...asset }, cost)
    return db.row`select * from fixed_assets where id = ${id}`
  },
})

/** Takes an asset out of the register, and its purchase out of the books. Once it has lost value it can only be disposed of. */
export const delete_fixed_asset = procedure({
  may,
  args: z.object({ p_asset_id: z.guid() }),
  run: async (db, { p_asset_id: id }) => {
    const asset = await lockAsset(db, id)
    // Only instalments posted here count. Value lost before registration doesn't prevent deletion.
    if (asset.periods.length > 0) {
      throw new Refusal('رُحّلت أقساط إهلاك لهذا الأصل — يمكن استبعاده لا حذفه', {
        status: 409,
        code: 'depreciated',
      })
    }
    await db.rows`delete from fixed_assets where id = ${id}`
    // Without a purchase entry nothing was posted here, so there is nothing to reverse.
    if (asset.purchase_entry_id) {
      await reverseEntry(db, asset.purchase_entry_id, {
        sourceType: 'asset_purchase',
        sourceId: id,
        description: `حذف أصل: ${asset.name}`,
      })
    }
    await record(db, 'asset_deleted', asset, asset.cost)
    return null
  },
})

/** Sells or scraps an asset: what it brings in, less what it still stood in the books for, is a gain or a loss. */
export const dispose_fixed_asset = procedure({
  may,
  args: z.object({ p_asset_id: z.guid(), p_proceeds: amount, p_method: paidBy, p_date: z.iso.date() }),
  run: async (db, { p_asset_id: id, p_proceeds, p_method: method, p_date: day }) => {
    const asset = await lockAsset(db, id)
    const proceeds = roundMoney(p_proceeds, await decimalsOf(db))
    if (day > (await todayOf(db))) throw new Refusal('تاريخ الاستبعاد لم يأتِ بعد', { code: 'future_date' })
    if (day < asset.purchase_date) throw new Refusal('تاريخ الاستبعاد يسبق شراء الأصل')
    // Only an asset without a purchase entry can have come in with the opening entry. If it was
    // bought by that day, an earlier disposal would take out of the books what they did not yet
    // hold.
    const opened = asset.purchase_entry_id ? null : await openingDay(db)
    if (opened && asset.purchase_date <= opened && day < opened) {
      throw new Refusal(`الأصل في دفاترك منذ القيد الافتتاحي في ${opened} — اختر تاريخاً من هذا اليوم أو بعده`)
    }
    // The books of that day would take back more than the asset had lost by then.
    const last = asset.periods.at(-1)
    // Months are compared as text: after an instalment for 2025-03, any day of March is still
    // accepted, and 2025-02-28 is refused.
    if (last && day.slice(0, 7) < last) {
      throw new Refusal(`رُحّل إهلاك هذا الأصل حتى ${last} — اختر تاريخاً من هذا الشهر أو بعده`, {
        code: 'depreciated',
      })
    }
    const { cost, accumulated_depreciation: lost } = asset
    // The asset leaves at full cost along with the value it lost, and the last line takes the
    // rest. With a cost of 1000 and 600 lost it stands at 400: proceeds of 500 leave a gain of
    // 100, proceeds of 300 a loss of 100. At exactly 400 nothing is left over.
    const isGain = proceeds > cost - lost
    const entry = await postEntry(db, {
      sourceType: 'asset_disposal',
      sourceId: id,
      date: day,
      journalType: proceeds > 0 ? method : 'general',
      description: `${proceeds > 0 ? 'بيع أصل' : 'استبعاد أصل'}: ${asset.name}`,
      lines: [
        { account: await moneyAccount(db, method), debit: proceeds },
        { account: account.accumulatedDepreciation, debit: lost },
        { account: account.fixedAssets, credit: cost },
        { account: isGain ? account.otherRevenue : account.operatingExpenses, balances: true },
      ],
    })
    // From here on lockAsset refuses the asset, so it can't be disposed of twice, depreciated
    // further or deleted.
    const disposed = await db.row`
      update fixed_assets
         set status = 'disposed', disposed_at = ${day}, disposal_amount = ${proceeds}, disposal_method = ${method},
             disposal_entry_id = ${entry?.id ?? null}
       where id = ${id} returning *`
    await record(db, 'asset_disposed', asset, proceeds)
    return disposed
  },
})

/** The day of the first opening entry that still stands and brought assets into the books. */
const openingDay = (db: Db) => db.value<string | null>`
  select min(e.posting_date)
    from journal_entries e join journal_entry_lines l on l.entry_id = e.id and l.account_code = ${account.fixedAssets}
   where e.source_type = 'opening' and not exists (select from journal_entries r where r.reversal_of = e.id)`

/**
 * The month always has two digits, so comparing periods as text follows the calendar; the checks
 * below rely on it.
 */
const period = z.string().regex(/^\d{4}-(0[1-9]|1[0-2])$/)
const monthAhead = () => new Refusal('لا يُرحَّل إهلاك شهر لم يأتِ بعد', { code: 'future_date' })

/** One month's instalment of one asset, dated by the server. */
export const run_asset_depreciation = procedure({
  may,
  args: z.object({ p_asset_id: z.guid(), p_period: period, p_posting_date: z.null().optional() }),
  run: async (db, { p_asset_id: id, p_period: wanted }) => {
    const asset = await lockAsset(db, id)
    if (wanted < asset.purchase_date.slice(0, 7)) throw new Refusal('هذا الشهر يسبق شراء الأصل')
    if (asset.periods.includes(wanted)) {
      throw new Refusal(`رُحّل قسط ${wanted} لهذا الأصل من قبل`, { status: 409, code: 'already_run' })
    }
    if (asset.status === 'fully_depreciated') throw new Refusal('الأصل مُهلَك بالكامل — لم يبقَ منه قسط')
    const months = await monthsSince(db, asset.purchase_date)
    // The list ends with the present month and the purchase month was checked above, so a month
    // not found lies ahead.
    const month = months.find((known) => known.period === wanted)
    if (!month) throw monthAhead()
    // Has to precede the plan, which sets closed months apart from those due: the refusal would
    // otherwise speak of missed months.
    await assertOpenDay(db, month.day)
    const { due, covered } = planDepreciation(asset, months, await decimalsOf(db))
    if (covered.includes(wanted)) throw new Refusal(`إهلاك ${wanted} ضمن ما أُهلك قبل تسجيل الأصل`)
    const instalment = due.find((planned) => planned.period === wanted)
    // Neither posted, closed nor covered, yet not due: the instalments end before this month, and
    // what is still owed belongs to earlier months that backfilling posts.
    if (!instalment) {
      throw new Refusal('انتهى العمر الإنتاجي للأصل — تدارك أشهره الفائتة أولاً', { code: 'missed_months' })
    }
    await postInstalment(db, asset, instalment)
    return { amount: instalment.amount }
  },
})

/** One month's instalment of every asset that is due one; skipped are those that a closed period keeps out. */
export const run_depreciation_all = procedure({
  may,
  args: z.object({ p_period: period }),
  run: async (db, { p_period: wanted }) => {
    // Locks the whole register, then leaves out assets with nothing more to lose and those
    // disposed of.
    const assets = (await lockAssets(db, null)).filter(({ status }) => status === 'active')
    const first = assets.map((asset) => asset.purchase_date).sort()[0]
    // One list of months serves all assets, so it starts at the earliest purchase. A date of
    // 2025-02-28 sorts before 2025-03, but 2025-03-15 does not; then, or with no assets at all,
    // the list starts at the wanted month, and the check for a month ahead still works.
    const months = await monthsSince(db, first && first < wanted ? first : `${wanted}-01`)
    if (!months.some((month) => month.period === wanted)) throw monthAhead()
    const decimals = await decimalsOf(db)
    const posted: number[] = []
    const skipped: string[] = []
    for (const asset of assets) {
      const { due, closed } = planDepreciation(asset, months, decimals)
      if (closed.includes(wanted)) skipped.push(asset.code)
      // Earlier months that an asset lacks are not posted here; they wait for the backfill.
      const ofMonth = due.filter((instalment) => instalment.period === wanted)
      posted.push(...(await postAll(db, asset, ofMonth)))
    }
    return runAnswer(posted, skipped, decimals)
  },
})

/** All that one asset lacks up to the present month; skipped are the months that a closed period keeps out. */
export const backfill_asset_depreciation = procedure({
  may,
  args: z.object({ p_asset_id: z.guid() }),
  run: async (db, { p_asset_id: id }) => {
    const asset = await lockAsset(db, id)
    const decimals = await decimalsOf(db)
    // Here the skipped entries are months, while the run over all assets answers with asset codes.
    const { due, closed } = planDepreciation(asset, await monthsSince(db, asset.purchase_date), decimals)
    return runAnswer(await postAll(db, asset, due), closed, decimals)
  },
})

/**
 * Posts one instalment after another in the order of the plan and returns the planned amounts;
 * with nothing due the list is empty.
 */
async function postAll(db: Db, asset: Asset, due: readonly Instalment[]): Promise<number[]> {
  for (const instalment of due) await postInstalment(db, asset, instalment)
  return due.map((instalment) => instalment.amount)
}

/**
 * The sum is rounded once more because adding decimal fractions drifts, as 0.1 + 0.2 does.
 */
const runAnswer = (amounts: readonly number[], skipped: readonly string[], decimals: number) => ({
  posted: amounts.length,
  amount: roundMoney(
    amounts.reduce((sum, posted) => sum + posted, 0),
    decimals,
  ),
  skipped,
})

/**
 * A row as lockAssets reads it, with the posted months in ascending order, so the last one is the
 * latest.
 */
interface Asset extends Depreciable {
  id: string
  code: string
  name: string
  status: 'active' | 'fully_depreciated' | 'disposed'
  purchase_entry_id: string | null
}

/** One asset, or all. Whoever asks for the same at the same moment waits here, and then reads what the first one did. */
async function lockAssets(db: Db, id: string | null): Promise<Asset[]> {
  // Locking and reading are separate statements: at PostgreSQL's read committed level the second
  // one sees instalments committed while the first one waited. Without an id, coalesce compares
  // each id with itself and takes all rows. Locking in order of id keeps two such runs from
  // blocking each other.
  await db.rows`select id from fixed_assets where id = coalesce(${id}::uuid, id) order by id for update`
  return db.rows<Asset>`
    select id, code, name, status, purchase_date, cost, salvage_value, life_months, accumulated_depreciation, depreciated_before, purchase_entry_id,
           array(select period from asset_depreciation where asset_id = a.id order by period) as periods
      from fixed_assets a where id = coalesce(${id}::uuid, id) order by code`
}

/**
 * The way in for work on a single asset; a missing or disposed one is refused here, so callers
 * need not check for either.
 */
async function lockAsset(db: Db, id: string): Promise<Asset> {
  const [asset] = await lockAssets(db, id)
  if (!asset) throw notFound('الأصل غير موجود')
  if (asset.status === 'disposed') {
    throw new Refusal('سبق استبعاد هذا الأصل', { status: 409, code: 'disposed' })
  }
  return asset
}

const decimalsOf = async (db: Db) => (await db.value<number>`select app.decimals()`) as number

const todayOf = async (db: Db) => (await db.value<string>`select app.today()`) as string

/**
 * The store's own choice of account for the method comes first, the standard one only where none
 * is set.
 */
const moneyAccount = async (db: Db, method: z.output<typeof paidBy>) =>
  (await moneyAccounts(db)).get(method) ?? account[method]

/**
 * The caller chooses the sum: the cost when an asset is created or deleted, the proceeds when it
 * is disposed of.
 */
const record = (
  db: Db,
  action: Activity['action'],
  { id, code, name }: Pick<Asset, 'id' | 'code' | 'name'>,
  sum: number,
) =>
  recordActivity(db, {
    action,
    entityType: 'fixed_asset',
    entityId: id,
    details: `${code} — ${name}: ${sum}`,
  })

declare module './contract.ts' {
  interface Areas {
    fixedAssets: typeof import('./fixed-assets.ts')
  }
}
