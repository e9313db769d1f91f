import { type QueryKey, useQueryClient } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { containsArabic } from '#src/core/language/ui-text.ts'
import { newId } from '#src/core/new-id.ts'
import { type ConfirmRequest, confirmDialog } from './confirm.tsx'
import { toast } from './toast.tsx'
import { leaveUnasked } from './unsaved.ts'

export interface ActionOptions<Input, Result> {
  /**
   * The work. The second argument is the identifier of a new row, or goes to `api.rpc` where the procedure's arguments
   * have none of their own: it stays the same while the same input is tried again, so that a lost answer writes nothing
   * twice.
   */
  call: (input: Input, idempotencyKey: string) => Promise<Result>
  /** Asked first; declining ends the action. Null asks nothing. */
  confirm?: (input: Input) => ConfirmRequest | null
  /** The toast afterwards; nothing shows none. */
  success?: string | ((result: Result, input: Input) => string | null | undefined)
  /** Shown for a failure that has no Arabic sentence of its own: `'تعذّر حفظ المورد'`. */
  failure?: string
  /** Starts of the query keys that are read again afterwards; after a failure too, which may hide a posting. */
  refresh?: readonly QueryKey[]
  /** After success only: the place to close the dialog. */
  onDone?: (result: Result, input: Input) => void
  /** In place of the toast with the failure's message. */
  onError?: (error: unknown, input: Input) => void
}

export interface Action<Input, Result> {
  /** Answers what the call answered; undefined when it was declined, failed, or is still running from an earlier press. */
  run: (input: Input) => Promise<Result | undefined>
  busy: boolean
}

/**
 * What a button does on the server, with its question, its toasts and the refresh of the lists:
 *
 *     const remove = useAction({
 *       call: (product: Product) => products.remove(product.id),
 *       confirm: ({ name }) => ({ title: 'تأكيد الحذف', body: `هل تريد حذف "${name}"؟`, danger: true }),
 *       success: 'تم حذف المنتج',
 *       refresh: [['products']],
 *     })
 */
export function useAction<Input = void, Result = unknown>(
  options: ActionOptions<Input, Result>,
): Action<Input, Result> {
  const queries = useQueryClient()
  const [busy, setBusy] = useState(false)
  // A second press may come before the first one has drawn the button disabled.
  const running = useRef(false)
  const attempt = useRef<{ input: string; key: string } | null>(null)

  async function run(input: Input): Promise<Result | undefined> {
    if (running.current) return undefined
    running.current = true
    let called = false
    try {
      const question = options.confirm?.(input)
      if (question && !(await confirmDialog(question))) return undefined
      setBusy(true)
      const written = JSON.stringify(input) ?? ''
      if (attempt.current?.input !== written) attempt.current = { input: written, key: newId() }
      called = true
      const result = await options.call(input, attempt.current.key)
      attempt.current = null
      const message = typeof options.success === 'function' ? options.success(result, input) : options.success
      if (message) toast.success(message)
      leaveUnasked(() => options.onDone?.(result, input))
      return result
    } catch (error) {
      if (options.onError) options.onError(error, input)
      else toast.error(messageOf(error, options.failure))
      return undefined
    } finally {
      if (called) for (const queryKey of options.refresh ?? []) void queries.invalidateQueries({ queryKey })
      running.current = false
      setBusy(false)
    }
  }

  return { run, busy }
}

/** What went wrong, in words for the user: the failure's own where it has any. */
function messageOf(error: unknown, failure = 'حدث خطأ غير متوقع'): string {
  const own = error instanceof Error ? error.message : String(error)
  return containsArabic(own) ? own : failure
}
