/*
 * Offers the buttons that a cheque's current state permits and carries out the chosen step after a
 * confirmation. Clearing, bouncing and cancelling run through one shared action: it asks the
 * question, calls the service, reports success and refreshes the cheque queries. Depositing and
 * notes need more input, so they are handed back to the parent, which opens a dialog. Which
 * buttons appear is decided by the cheque rules alone; write permission is checked by the parent.
 */
import { useMoney } from '#src/core/app-store.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  canBounceCheque,
  canCancelCheque,
  canClearCheque,
  canDepositCheque,
  isIncomingCheque,
} from '#src/domain/accounting/cheque-rules.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import type { ConfirmRequest } from '#src/ui/confirm.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { type Cheque, chequesService } from './cheques.ts'
import { chequeQueries } from './use-cheque-banks.ts'

interface ChequeActionsProps {
  cheque: Cheque
  onDeposit: () => void
  onNotes: () => void
}

/**
 * These words are also method names on chequesService, where 'bounce' and 'cancel' are looked up
 * by value, so renaming one here means renaming the method.
 */
type Move = 'clear' | 'bounce' | 'cancel'

/** What a cheque's state allows. Whoever presses after somebody else reads what that one has done. */
export function ChequeActions({ cheque, onDeposit, onNotes }: ChequeActionsProps) {
  const api = useApi()
  const money = useMoney()
  const isIncoming = isIncomingCheque(cheque)
  // One action serves all three moves, so a single busy flag locks the others while one is
  // running. The notes button stays usable, as it changes no state.
  const move = useAction({
    // Clearing has its own branch because its method takes the key as third argument; the other
    // two have an optional argument before it, left undefined here.
    call: (wanted: Move, key) =>
      wanted === 'clear'
        ? chequesService.clear(api, cheque.id, key)
        : chequesService[wanted](api, cheque.id, undefined, key),
    confirm: (wanted) => questionOf(wanted, cheque, money.format(cheque.amount)),
    // Bounce and cancel have one message each. What remains is clearing, worded as collected for
    // an incoming cheque and as paid out for an outgoing one.
    success: (_moved, wanted) => {
      if (wanted === 'bounce') return 'تم تسجيل ارتداد الشيك'
      if (wanted === 'cancel') return 'تم إلغاء الشيك'
      return isIncoming ? 'تم تحصيل الشيك' : 'تم صرف الشيك'
    },
    refresh: chequeQueries,
  })
  const { busy } = move
  const inRow = { size: 'sm', className: 'h-8 min-h-8 px-2.5' } as const
  return (
    <span className="inline-flex items-center gap-1">
      {canDepositCheque(cheque) && (
        <Button {...inRow} disabled={busy} onClick={onDeposit}>
          إيداع
        </Button>
      )}
      {canClearCheque(cheque) && (
        <Button {...inRow} loading={busy} onClick={() => void move.run('clear')}>
          {isIncoming ? 'تحصيل' : withEnglish('صرف', 'Mark as cleared')}
        </Button>
      )}
      {canBounceCheque(cheque) && (
        <IconButton
          icon="undo"
          tone="danger"
          title="ارتداد"
          disabled={busy}
          onClick={() => void move.run('bounce')}
        />
      )}
      {canCancelCheque(cheque) && (
        <IconButton
          icon="block"
          tone="danger"
          title="إلغاء"
          disabled={busy}
          onClick={() => void move.run('cancel')}
        />
      )}
      <IconButton
        icon="edit_note"
        tone={cheque.notes ? 'primary' : 'muted'}
        title="ملاحظات"
        onClick={onNotes}
      />
    </span>
  )
}

/**
 * Words the confirmation for each move. Bouncing speaks of the customer's balance and cancelling
 * of the supplier's, so the texts fit only if the rules offer bouncing for incoming and cancelling
 * for outgoing cheques.
 */
function questionOf(move: Move, cheque: Cheque, amount: string): ConfirmRequest {
  const { cheque_number: number } = cheque
  if (move === 'bounce') {
    return {
      title: 'ارتداد الشيك',
      body: `سيُعاد مبلغ ${amount} إلى ذمة العميل`,
      confirmLabel: 'تأكيد الارتداد',
      danger: true,
    }
  }
  if (move === 'cancel') {
    return {
      title: 'إلغاء الشيك الصادر',
      body: `سيعود مبلغ ${amount} إلى ذمة المورد`,
      confirmLabel: 'تأكيد الإلغاء',
      cancelLabel: 'رجوع',
      danger: true,
    }
  }
  // Only 'clear' reaches this point. A new move would silently get this question unless it has a
  // branch above.
  return isIncomingCheque(cheque)
    ? {
        title: 'تحصيل الشيك',
        body: `تأكيد تحصيل الشيك ${number} بمبلغ ${amount}؟`,
        confirmLabel: 'تحصيل',
      }
    : {
        title: 'صرف الشيك',
        body: `تأكيد صرف الشيك ${number} من البنك بمبلغ ${amount}؟`,
        confirmLabel: withEnglish('صرف', 'Mark as cleared'),
      }
}
