/*
 * Looks up parts by a typed or scanned number and hands the running query to the hit list. Typing
 * changes only `text`; the search follows `asked`, which is set on submit, so the hits of the last
 * number stay while the next one is being typed.
 */
import { useState } from 'react'
import { normalizeDigits } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { SidePanelContext } from '#src/extensions/slots.ts'
import { Button } from '#src/ui/button.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { fitmentService } from './fitment-service.ts'
import { PartHits, usePartSearch } from './part-hits.tsx'

export function PartNumberSearch({ ctx }: { ctx: SidePanelContext }) {
  const api = useApi()
  const [text, setText] = useState('')
  const [asked, setAsked] = useState<{ number: string } | null>(null)
  const query = usePartSearch(asked, ({ number }) => fitmentService.byPartNumber(api, number))
  return (
    <div className="flex flex-col gap-3">
      <form
        className="flex items-end gap-2"
        onSubmit={(event) => {
          event.preventDefault()
          // Digits are normalized before the comparison, so one number written with two kinds of
          // digits counts as the same. A blank field ends here and leaves the last search as it
          // was.
          const number = normalizeDigits(text).trim()
          if (number === '') return
          // The same number leaves `asked` unchanged, so the query is run again by hand; another
          // number starts a search through `asked`.
          if (number === asked?.number) void query.refetch()
          else setAsked({ number })
        }}
      >
        <TextField
          ltr
          data-takes-scans
          className="flex-1"
          label="رقم OEM أو البديل أو الباركود"
          autoComplete="off"
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
        <Button type="submit" variant="primary" icon="search" loading={query.isFetching}>
          بحث
        </Button>
      </form>
      <PartHits query={query} ctx={ctx} />
    </div>
  )
}
