/*
 * Holds back an operation until a supervisor has typed a PIN that the server accepts. A screen
 * calls requestApproval from useSupervisorApproval, which answers at once if the settings and the
 * user's role need no approval; otherwise it stores the request and returns a promise. The stored
 * request makes gateModal show the dialog, which sends the PIN through
 * supervisorPinService.verifyPin. Approval settles the promise with true; closing the dialog, a
 * newer request or leaving the screen settles it with false.
 */
import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { normalizeDigits } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type Session, sessionRole } from '#src/core/session.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { Button } from '#src/ui/button.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { toast } from '#src/ui/toast.tsx'
import { failureMessage } from './failure-message.ts'

/** True when the store wants a supervisor's PIN for what this user is about to do. */
export function needsSupervisorApproval(
  settings: Readonly<Record<string, string>>,
  session: Session | null,
): boolean {
  // Nobody signed in counts as a cashier, so a missing session asks for approval rather than
  // skipping it.
  const role = session ? sessionRole(session) : 'cashier'
  return storeSetting('require_supervisor_pin', settings) && role !== 'owner' && role !== 'admin'
}

/**
 * Digits of other scripts are converted first, because \D matches them too and would drop them:
 * '١٢ ٣٤' becomes '1234'.
 */
export const digitsOnly = (text: string): string => normalizeDigits(text).replace(/\D/g, '')

export type PinVerdict = { ok: boolean; error?: string | null; supervisor_name?: string | null }

export type SupervisorPinRow = {
  user_id: string
  display_name: string | null
  role: string | null
  has_pin: boolean
  updated_at: string | null
}

export const supervisorPinService = {
  // Any answer other than a literal true counts as no PIN.
  hasPin: async (api: ApiClient): Promise<boolean> => (await api.rpc('has_supervisor_pin')) === true,

  async listPins(api: ApiClient): Promise<SupervisorPinRow[]> {
    const rows = await api.rpc('list_supervisor_pins')
    // An answer that is no list reads as an empty one, so callers can loop over it without a
    // check.
    return Array.isArray(rows) ? rows : []
  },

  /** An empty PIN takes the user's away. */
  setPin: (api: ApiClient, userId: string, pin: string): Promise<unknown> =>
    api.rpc('set_supervisor_pin', { p_user_id: userId, p_pin: digitsOnly(pin) }),

  /** The server finds the supervisor by the PIN and records the approval. */
  async verifyPin(
    api: ApiClient,
    pin: string,
    action: string,
    details?: string | null,
    sum?: ApprovedSum,
  ): Promise<PinVerdict> {
    const digits = digitsOnly(pin)
    // Counts the digits after cleaning, so '12 34' passes with four. A PIN outside the range comes
    // back as a refusal with a message, not as a thrown failure, and the server is not asked.
    if (digits.length < 4 || digits.length > 8) {
      return { ok: false, error: 'أدخل رمز مشرف مكوّناً من 4 إلى 8 أرقام' }
    }
    // The document and its amount go together or not at all: without a sum the spread adds neither
    // key. A failed call is thrown on to the caller.
    const verdict = await api.rpc('verify_supervisor_pin', {
      p_pin: digits,
      p_action: action,
      p_details: details ?? null,
      ...(sum && { p_document_id: sum.documentId, p_amount: sum.amount }),
    })
    // An empty answer becomes an object without fields, hence a refusal.
    const { ok, error, supervisor_name } = (verdict ?? {}) as Partial<PinVerdict>
    // The comparison with true keeps a truthy value such as 'yes' from approving anything.
    return { ok: ok === true, error, supervisor_name }
  },
}

/** The cart or document whose discounts are approved, or the sale that goods come back of, and the most that it may come to. */
export type ApprovedSum = { documentId: string; amount: number }

export type ApprovalRequest = {
  /** The key of the operation for the audit log, as `pos_refund`. */
  action: string
  actionLabel: string
  details?: string
  /** Why the server asks. */
  reason?: string | undefined
  /**
   * Passed on to the server with the PIN; leave it out where no document or amount is involved.
   */
  sum?: ApprovedSum
}

export interface SupervisorPinDialogProps extends ApprovalRequest {
  open: boolean
  onClose: () => void
  /**
   * Gets the name from the server's answer, or a general word for a supervisor if there was none.
   */
  onApproved: (supervisorName: string) => void
}

export function SupervisorPinDialog({ open, ...request }: SupervisorPinDialogProps) {
  // Mounted anew for each request, so that no typed PIN outlives its dialog.
  return open ? <PinDialog {...request} /> : null
}

function PinDialog({
  action,
  actionLabel,
  details,
  reason,
  sum,
  onClose,
  onApproved,
}: Omit<SupervisorPinDialogProps, 'open'>) {
  const api = useApi()
  // Holds cleaned digits, at most eight, since the field filters each change before storing it.
  const [pin, setPin] = useState('')
  const [error, setError] = useState('')
  const [busy, setBusy] = useState(false)

  async function submit() {
    // Enter in the form reaches this function too, so the state of the button alone would not stop
    // a second request.
    if (busy) return
    // The lower bound is enough here, as the field cuts off anything beyond eight digits.
    if (pin.length < 4) {
      setError('أدخل رمز المشرف (4 إلى 8 أرقام)')
      return
    }
    setBusy(true)
    setError('')
    try {
      const verdict = await supervisorPinService.verifyPin(api, pin, action, details, sum)
      // Any answer empties the field, a refusal included, so the next try starts from nothing. If
      // the call throws, this line is skipped and the PIN stays for another attempt.
      setPin('')
      if (verdict.ok) {
        const name = verdict.supervisor_name || 'المشرف'
        toast.success(`تمت موافقة ${name}`)
        onApproved(name)
      } else {
        // A refusal leaves the dialog open; the promise behind it stays unsettled until approval,
        // closing or replacement.
        setError(verdict.error || 'رمز المشرف غير صحيح')
      }
    } catch (failure) {
      setError(failureMessage(failure, 'تعذّر التحقق من رمز المشرف'))
    } finally {
      // Runs after a refusal and a thrown failure alike; otherwise the dialog would stay locked,
      // since `busy` blocks submitting and closing.
      setBusy(false)
    }
  }

  return (
    <Modal
      open
      size="sm"
      onClose={() => {
        // While a PIN is being checked the dialog stays, because closing would answer false
        // although the server may be about to approve.
        if (!busy) onClose()
      }}
      title={
        <span className="flex items-center gap-2">
          <Icon name="shield" size={20} className="text-accent-ink" />
          <span>موافقة المشرف مطلوبة</span>
        </span>
      }
      footer={
        <>
          <Button disabled={busy} onClick={onClose}>
            إلغاء
          </Button>
          <Button variant="primary" icon="verified_user" loading={busy} onClick={() => void submit()}>
            اعتماد العملية
          </Button>
        </>
      }
    >
      <form
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          // Keeps the browser from sending the form itself and reloading the page.
          event.preventDefault()
          void submit()
        }}
      >
        <div className="rounded-lg bg-surface-variant px-3.5 py-2.5">
          <p className="font-bold">{actionLabel}</p>
          {details && <p className="text-secondary text-sm">{details}</p>}
          {reason && <p className="mt-1 text-secondary text-sm">{reason}</p>}
        </div>
        {error && <Notice kind="danger">{error}</Notice>}
        <TextField
          label="رمز المشرف / المدير (PIN)"
          type="password"
          ltr
          inputMode="numeric"
          autoComplete="one-time-code"
          placeholder="••••"
          maxLength={8}
          inputClassName="text-lg tracking-[0.4em]"
          value={pin}
          readOnly={busy}
          onChange={(event) => setPin(digitsOnly(event.target.value).slice(0, 8))}
        />
        <p className="text-secondary text-xs">
          يُسجَّل اسم المشرف المعتمد وتوقيت الموافقة تلقائياً في سجل التدقيق الأمني.
        </p>
      </form>
    </Modal>
  )
}

/**
 * `answer` is the resolver of the promise that requestApproval gave out, so calling it lets the
 * waiting screen go on.
 */
type OpenRequest = ApprovalRequest & { answer: (approved: boolean) => void }

/**
 * For screens whose steps may need a supervisor: draw `gateModal` once, and go on only when `requestApproval` answers
 * true. It does so at once where no approval is needed.
 */
export function useSupervisorApproval(): {
  requestApproval: (request: ApprovalRequest) => Promise<boolean>
  gateModal: ReactNode
} {
  const [request, setRequest] = useState<OpenRequest | null>(null)
  // The same request as in the state, but readable from callbacks and the cleanup below, which
  // would otherwise see the value of an older render.
  const waiting = useRef<OpenRequest | null>(null)

  // Both copies change here and nowhere else, which keeps the drawn dialog and the waiting promise
  // in step.
  const put = useCallback((next: OpenRequest | null) => {
    waiting.current = next
    setRequest(next)
  }, [])

  // When the screen goes away with a request open, its promise ends with false. Once a request is
  // settled the ref is null, and nothing happens.
  useEffect(() => () => waiting.current?.answer(false), [])

  const requestApproval = useCallback(
    (wanted: ApprovalRequest) => {
      // Reads the store at the moment of the call, so a changed setting or user counts without a
      // new render.
      const { settings, session } = useAppStore.getState()
      if (!needsSupervisorApproval(settings, session)) return Promise.resolve(true)
      // Whoever waits for a request that is pushed aside must not wait for ever.
      waiting.current?.answer(false)
      // The dialog appears because the resolver is stored in the state; the promise stays open
      // until something calls it.
      return new Promise<boolean>((answer) => put({ ...wanted, answer }))
    },
    [put],
  )

  // Answers the caller first, then clears the request, which takes the dialog off the screen.
  const settle = (approved: boolean) => {
    request?.answer(approved)
    put(null)
  }

  // Null while nothing is asked, so the screen can draw it at all times.
  const gateModal = request && (
    <SupervisorPinDialog
      open
      action={request.action}
      actionLabel={request.actionLabel}
      details={request.details}
      reason={request.reason}
      sum={request.sum}
      onClose={() => settle(false)}
      onApproved={() => settle(true)}
    />
  )
  return { requestApproval, gateModal }
}
