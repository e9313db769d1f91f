import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'

interface DocumentNotesProps {
  notes: string | null
  /** The document waits on this device. */
  isWaiting: boolean
  /** What its list says of one that waits and has no notes of its own. */
  waitingNote: string
}

/** The notes of a voucher or expense, and whether it is still on its way to the server. */
export const DocumentNotes = ({ notes, isWaiting, waitingNote }: DocumentNotesProps) =>
  notes && (
    <span className="flex min-w-0 items-center gap-2">
      {isWaiting && notes !== waitingNote && <Badge tone="warning">بانتظار المزامنة</Badge>}
      {/* On a till's screen the buttons of the row need the room. */}
      <Name written={notes === waitingNote} className="md:max-w-40 min-[75rem]:max-w-96">
        {notes}
      </Name>
    </span>
  )
