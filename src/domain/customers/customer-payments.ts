import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { newId } from '#src/core/new-id.ts'
import { toNumber } from '#src/core/numbers.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcRows } from '#src/core/rpc.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { isConnectivityError } from '#src/offline/failures.ts'
import { enqueueOutboxOp } from '#src/offline/outbox.ts'
import { isWaitingHere, listPendingOutboxOps } from '#src/offline/outbox-counts.ts'
import type { OutboxOp } from '#src/offline/outbox-op.ts'
import { toast } from '#src/ui/toast.tsx'
import { renewShiftFigures } from '../shifts/shift-figures.ts'

const statementLine = z.object({
  entry_date: z.string().nullish(),
  description: z.string().nullable().default(''),
  debit: numberOrZero,
  credit: numberOrZero,
  reference: z.string().nullish(),
})
export type CustomerStatementLine = z.output<typeof statementLine>

const readStatement = rpcRows('customer_statement', statementLine)

export const fetchCustomerStatement = (
  api: ApiClient,
  customerId: string,
): Promise<CustomerStatementLine[]> => readStatement(api, { p_customer_id: customerId })

const customerPayment = z
  .object({
    id: z.string(),
    customer_id: z.string(),
    user_id: optionalText,
    amount: numberOrZero,
    payment_method: textOr('cash'),
    type: textOr('payment'),
    notes: optionalText,
    created_at: z.string(),
    customers: z.object({ name: optionalText }).nullable().default(null),
  })
  .transform(({ customers, ...payment }) => ({ ...payment, customer_name: customers?.name ?? null }))
export type CustomerPayment = z.output<typeof customerPayment>

export type CustomerPaymentInput = {
  customerId: string
  amount: number
  paymentMethod: string
  /** `payment` settles a debt, `deposit` is held for later purchases. */
  type: 'payment' | 'deposit'
  notes: string | null
  /** The repair ticket or preorder that a deposit is for: the posting writes it there. */
  document?: { kind: 'repair' | 'preorder'; id: string } | undefined
  /** Refuses more than is owed when the payment arrives. */
  upToDebt?: boolean
}

export type CustomerPaymentResult = {
  id: string
  balance_after: number
  /** The provisional reference while the payment waits on this device. */
  entry_number: string | null
  /** It waits on this device, of which the cashier has been told. */
  isQueued?: true
}

const table = 'customer_payments'

export const customerPaymentsApi = {
  table,

  async byCustomer(api: ApiClient, customerId: string): Promise<CustomerPayment[]> {
    const rows = await api.select(table, {
      select: '*,customers(name)',
      filters: { customer_id: `eq.${customerId}` },
      order: 'created_at.desc',
    })
    return validateRows(customerPayment, rows)
  },

  /**
   * Takes money from a customer. The id is that of the press, also when it comes again after a lost answer; without a
   * connection the payment waits on the device under it.
   */
  async record(api: ApiClient, input: CustomerPaymentInput, id = newId()): Promise<CustomerPaymentResult> {
    if (!(input.amount > 0)) throw new Error('مبلغ الدفعة يجب أن يكون أكبر من صفر')
    const payment = {
      id,
      user_id: useAppStore.getState().session?.user.id ?? null,
      shift_id: useAppStore.getState().shift?.id ?? null,
      customer_id: input.customerId,
      amount: input.amount,
      payment_method: input.paymentMethod,
      type: input.type,
      notes: input.notes,
      ...(input.document && { document: input.document }),
      created_at: presentTime().toISOString(),
    }
    const keepHere = async (): Promise<CustomerPaymentResult> => {
      const { offlineRef } = await enqueueOutboxOp({
        id,
        kind: 'customer_payment',
        refPrefix: 'PAY',
        payload: payment,
        createdAt: payment.created_at,
      })
      toast.info(`تم حفظ دفعة العميل محلياً (${offlineRef}) — ستُرحَّل تلقائياً عند عودة الإنترنت`)
      return { id, balance_after: 0, entry_number: offlineRef, isQueued: true }
    }
    if (await isWaitingHere(input.customerId)) return keepHere()
    try {
      const reply = await api.rpc('post_customer_payment', {
        p_payment: payment,
        p_up_to_debt: input.upToDebt,
      })
      void renewShiftFigures(api, useAppStore.getState().shift?.id)
      const row = ((Array.isArray(reply) ? reply[0] : reply) ?? {}) as Record<string, unknown>
      return {
        id: String(row.id ?? payment.id),
        balance_after: Number(row.balance_after ?? 0) || 0,
        entry_number: row.entry_number == null ? null : String(row.entry_number),
      }
    } catch (error) {
      if (!isConnectivityError(error)) throw error
      return keepHere()
    }
  },
}

/**
 * What is left of the deposits for a ticket or a preorder, for its sale to take off, with those that wait on this device.
 * Without an answer it is what stands on the document; the sale's posting tells of a difference.
 */
export async function depositLeft(
  api: ApiClient,
  { id, deposit }: { id: string; deposit: number },
): Promise<number> {
  const waiting = await sumOnThisDevice(
    ({ document }) => (document as { id?: unknown } | undefined)?.id === id,
  )
  if (deposit <= 0) return waiting
  const known = await api
    .rpc('deposit_left', { p_document_id: id })
    .then(z.number().parse)
    .catch(() => deposit)
  return round4(known + waiting)
}

const readDeposits = rpcRows('deposits_left', z.object({ document_id: z.string(), amount: z.number() }))

/** The same for a list of documents: each gets what is left of its deposits as `held`. */
export async function withDepositsLeft<Row extends { id: string; deposit: number }>(
  api: ApiClient,
  rows: readonly Row[],
): Promise<(Row & { held: number })[]> {
  const paid = rows.filter(({ deposit }) => deposit > 0).map(({ id }) => id)
  const left = paid.length > 0 ? await readDeposits(api, { p_document_ids: paid }).catch(() => null) : []
  const heldBy = (id: string) =>
    left?.reduce((sum, { document_id, amount }) => sum + (document_id === id ? amount : 0), 0)
  return rows.map((row) => ({ ...row, held: round4(heldBy(row.id) ?? row.deposit) }))
}

/** The sum of a customer's payments that wait on this device. */
export const paidOnThisDevice = (customerId: string): Promise<number> =>
  sumOnThisDevice((payment) => payment.customer_id === customerId)

async function sumOnThisDevice(isMeant: (payment: OutboxOp['payload']) => boolean): Promise<number> {
  const ops = await listPendingOutboxOps(useAppStore.getState().tenant?.id, 'customer_payment')
  const own = ops.filter(({ payload }) => isMeant(payload))
  return round4(own.reduce((sum, { payload }) => sum + toNumber(payload.amount as number), 0))
}

const methodLabels: Readonly<Record<string, string>> = {
  cash: 'نقدي',
  card: 'شبكة',
  transfer: 'شبكة',
  bank_transfer: 'تحويل بنكي',
  bank: 'تحويل بنكي',
  check: 'شيك',
}

export const customerPaymentMethodLabel = (method: string): string => methodLabels[method] ?? method

/** How a deposit can be paid, as options of a `SelectField`. */
export const depositMethods = ['cash', 'card', 'bank_transfer'].map((value) => ({
  value,
  label: customerPaymentMethodLabel(value),
}))
