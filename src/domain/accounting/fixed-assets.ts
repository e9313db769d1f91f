/*
 * Keeps the books of long-lived assets: records pass through zod schemas, pure functions derive
 * worth from them, and a service object talks to the database. Reads are plain selects checked row
 * by row, while changes go through database functions and can carry an idempotency key. Input is
 * tested before a create or a disposal is sent, so a refused value costs no request. The two hooks
 * at the end wrap the reads for screens. After a change, the keys in fixedAssetQueries have to be
 * refreshed, and they include the journal's.
 */
import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient, Filters } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { addDays } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { toNumber } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { anything, numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'
import { isUuid } from '../is-uuid.ts'
import { journalQueries } from './use-journal.ts'

/**
 * The id, code, name and purchase date must arrive as strings. The default of 12 for life_months
 * stands in only for a missing field; zod still refuses a null there.
 */
const fixedAsset = z.object({
  id: z.string(),
  code: z.string(),
  name: z.string(),
  category: optionalText,
  /** Its month is the first that is depreciated. */
  purchase_date: z.string(),
  cost: numberOrZero,
  /** What it will still be worth at the end of its life. */
  salvage_value: numberOrZero,
  life_months: z.number().default(12),
  method: textOr('straight_line'),
  accumulated_depreciation: numberOrZero,
  /** The part of it that it had lost before it was entered here. */
  depreciated_before: numberOrZero,
  status: textOr('active'),
  disposed_at: optionalText,
  disposal_amount: z.number().nullable().default(null),
  disposal_method: optionalText,
  disposal_entry_id: optionalText,
  purchase_entry_id: optionalText,
  notes: optionalText,
  created_at: z.string().optional(),
})
export type FixedAsset = z.output<typeof fixedAsset>

const assetDepreciation = z.object({
  id: z.string(),
  asset_id: z.string(),
  /** `2027-03` */
  period: z.string(),
  amount: numberOrZero,
  entry_id: optionalText,
  created_at: z.string().optional(),
})
/** One posted instalment. */
export type AssetDepreciation = z.output<typeof assetDepreciation>

/**
 * The figures that the calculations below need. Each function picks its own part, so a form can
 * ask for a value before a whole asset exists. Cost 1000 with salvage 100 leaves a base of 900;
 * salvage above cost gives 0, and a negative salvage cannot lift the base above the cost.
 */
type Worth = Pick<FixedAsset, 'cost' | 'salvage_value' | 'life_months' | 'accumulated_depreciation'>

/** What is spread over the asset's life. */
export const depreciableBase = ({ cost, salvage_value }: Pick<Worth, 'cost' | 'salvage_value'>): number =>
  Math.min(Math.max(cost - salvage_value, 0), cost)

/**
 * Equal instalments: a base of 900 over 36 months gives 25. The test on life_months keeps a life
 * of zero from dividing and answers 0. Nothing is rounded here.
 */
export const monthlyDepreciation = (asset: Omit<Worth, 'accumulated_depreciation'>): number =>
  asset.life_months > 0 ? depreciableBase(asset) / asset.life_months : 0

/**
 * Salvage plays no part in it. Cost 1000 with 600 accumulated leaves 400, which disposalGain takes
 * from the proceeds: 350 received gives -50.
 */
export const assetBookValue = (asset: Pick<Worth, 'cost' | 'accumulated_depreciation'>): number =>
  asset.cost - asset.accumulated_depreciation

export const isAssetDisposed = ({ status }: Pick<FixedAsset, 'status'>): boolean => status === 'disposed'

/**
 * A status that is neither fully depreciated nor disposed reads as active, including one this code
 * does not know.
 */
export function assetStatusLabel({ status }: Pick<FixedAsset, 'status'>): string {
  if (status === 'fully_depreciated') return 'مُهلَك بالكامل'
  return status === 'disposed' ? 'مستبعد' : 'نشط'
}

/** What an asset has lost up to a day, by the months that are over by then: what its opening entry holds of it. */
export function depreciatedBy(
  day: string,
  asset: Omit<Worth, 'accumulated_depreciation'> & Pick<FixedAsset, 'purchase_date'>,
) {
  // Counts months on one unbroken scale, so a difference across New Year comes out right: December
  // 2026 to January 2027 is 1.
  const monthOf = (date: Date) => date.getFullYear() * 12 + date.getMonth()
  // The added day makes a month count once its last day is reached. Bought on 2027-01-15, an asset
  // has lost 3 months by 2027-03-31, because the next day lies in April, but only 2 by 2027-03-30.
  // The purchase day itself does not matter, only its month.
  const months = monthOf(addDays(day, 1)) - monthOf(addDays(asset.purchase_date, 0))
  // Held between zero and the whole life: a day before the purchase gives 0, and an old asset
  // never loses more than its base.
  return monthlyDepreciation(asset) * Math.min(Math.max(months, 0), asset.life_months)
}

/** Below zero it is a loss. */
export const disposalGain = (
  asset: Pick<Worth, 'cost' | 'accumulated_depreciation'>,
  proceeds: number,
): number => proceeds - assetBookValue(asset)

/** `2027-03` */
export const currentPeriodKey = (date?: Date): string => todayIso(date).slice(0, 7)

/**
 * The cast only satisfies the compiler; the reply may hold another type, and toNumber does the
 * conversion.
 */
const lenientNumber = anything.transform((value) => toNumber(value as string))
/**
 * Shared by the run over all assets and the catch-up of one. A skipped field that is not a list
 * becomes an empty one, so callers can loop without a check.
 */
const runResult = z.object({
  posted: lenientNumber.transform(Math.trunc),
  amount: lenientNumber,
  /** Months or assets that were not posted. */
  skipped: anything.transform((value) => (Array.isArray(value) ? value.map(String) : [])),
})
export type DepreciationRunResult = z.output<typeof runResult>

const createAsset = rpcObject('create_fixed_asset', fixedAsset)
const disposeAsset = rpcObject('dispose_fixed_asset', fixedAsset)
const runOne = rpcObject('run_asset_depreciation', z.object({ amount: lenientNumber }))
const runAll = rpcObject('run_depreciation_all', runResult)
const runMissed = rpcObject('backfill_asset_depreciation', runResult)

export type PaidBy = 'cash' | 'bank'

export type FixedAssetInput = {
  code: string
  name: string
  cost: number
  lifeMonths: number
  category?: string | null
  salvageValue: number
  purchaseDate?: string | null
  /** What it had lost before, of an asset that is only entered now. */
  depreciatedBefore?: number
  notes?: string | null
  /** Bought now, and not only entered now. */
  postPurchaseEntry: boolean
  /**
   * Sent even when no purchase entry is asked for.
   */
  purchaseMethod: PaidBy
}

export type AssetDisposalInput = { assetId: string; proceeds: number; method: PaidBy; date: string }

/**
 * Made here without asking the server, yet of the same error class that callers meet as ApiError,
 * with status 400.
 */
const invalid = (message: string) => new ApiError(message, 400, 'validation')
/**
 * Text of blanks alone becomes null too, so an empty field is not stored as an empty string.
 */
const textOrNull = (text: string | null | undefined) => text?.trim() || null
/**
 * Without a key the option is left out altogether instead of being passed as undefined.
 */
const once = (idempotencyKey: string | undefined) => (idempotencyKey ? { idempotencyKey } : {})

export const fixedAssetsService = {
  table: 'fixed_assets',

  async list(api: ApiClient, activeOnly = false): Promise<FixedAsset[]> {
    // The active filter leaves out fully depreciated assets as well as disposed ones, since it
    // matches that one status exactly.
    const filters: Filters = activeOnly ? { status: 'eq.active' } : {}
    return validateRows(fixedAsset, await api.select('fixed_assets', { filters, order: 'code.asc' }))
  },

  async create(api: ApiClient, asset: FixedAssetInput, idempotencyKey?: string): Promise<FixedAsset> {
    // The checks are written as negations so that NaN, for which every comparison is false, is
    // refused along with zero and negatives.
    if (!(asset.cost > 0)) throw invalid('تكلفة الأصل يجب أن تكون موجبة')
    if (!(asset.lifeMonths > 0)) throw invalid('العمر الإنتاجي يجب أن يكون موجباً')
    // Salvage may be 0 but not equal to the cost, which would leave nothing to depreciate.
    if (!(asset.salvageValue >= 0 && asset.salvageValue < asset.cost)) {
      throw invalid('القيمة التخريدية يجب أن تكون بين 0 والتكلفة')
    }
    // The names are those the database function reads. An empty purchase date becomes null, and an
    // absent earlier depreciation becomes 0.
    const p_asset = {
      code: asset.code.trim(),
      name: asset.name.trim(),
      cost: asset.cost,
      life_months: asset.lifeMonths,
      category: textOrNull(asset.category),
      salvage_value: asset.salvageValue,
      purchase_date: asset.purchaseDate || null,
      depreciated_before: asset.depreciatedBefore ?? 0,
      notes: textOrNull(asset.notes),
      post_purchase_entry: asset.postPurchaseEntry,
      purchase_method: asset.purchaseMethod,
    }
    return createAsset(api, { p_asset }, once(idempotencyKey))
  },

  async remove(api: ApiClient, assetId: string, idempotencyKey?: string): Promise<void> {
    // Called directly and not through rpcObject because no record is read from the answer.
    await api.rpc('delete_fixed_asset', { p_asset_id: assetId }, undefined, idempotencyKey)
  },

  async dispose(
    api: ApiClient,
    { assetId, proceeds, method, date }: AssetDisposalInput,
    idempotencyKey?: string,
  ): Promise<FixedAsset> {
    // Zero is allowed, for an asset given up without payment; NaN is refused with the negatives.
    if (!(proceeds >= 0)) throw invalid('المتحصَّل لا يكون سالباً')
    const args = { p_asset_id: assetId, p_proceeds: proceeds, p_method: method, p_date: date }
    return disposeAsset(api, args, once(idempotencyKey))
  },

  /** Answers the amount posted. */
  async runDepreciation(
    api: ApiClient,
    assetId: string,
    period: string,
    idempotencyKey?: string,
  ): Promise<number> {
    const args = { p_asset_id: assetId, p_period: period, p_posting_date: null }
    return (await runOne(api, args, once(idempotencyKey))).amount
  },

  // Inside the body, runAll means the constant declared above and not this property, so the method
  // does not call itself.
  runAll: (api: ApiClient, period: string, idempotencyKey?: string): Promise<DepreciationRunResult> =>
    runAll(api, { p_period: period }, once(idempotencyKey)),

  backfill: (api: ApiClient, assetId: string, idempotencyKey?: string): Promise<DepreciationRunResult> =>
    runMissed(api, { p_asset_id: assetId }, once(idempotencyKey)),

  async schedule(api: ApiClient, assetId: string): Promise<AssetDepreciation[]> {
    // An id that is not a UUID answers an empty schedule without a request.
    if (!isUuid(assetId)) return []
    const filters = { asset_id: `eq.${assetId}` }
    return validateRows(
      assetDepreciation,
      await api.select('asset_depreciation', { filters, order: 'period.asc' }),
    )
  },
}

/** What is read again after anything that changes an asset. */
export const fixedAssetQueries = [['fixed_assets'], ['asset_depreciation'], ...journalQueries]

export function useFixedAssets() {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('fixed_assets'),
    // Called with the client alone, so the list holds assets of every status.
    queryFn: () => fixedAssetsService.list(api),
  })
}

export function useAssetSchedule(assetId: string) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.one('asset_depreciation', assetId),
    queryFn: () => fixedAssetsService.schedule(api, assetId),
  })
}
