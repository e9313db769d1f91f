/*
 * Shows the question at the head of the `dishQuestions` queue and passes the answer to its `take`.
 * Ending a question removes it from the queue and settles the promise of whoever asked, which
 * brings up the next one.
 */
import { useStore } from 'zustand'
import type { ModifierChoice } from '#src/domain/catalogue/modifiers.ts'
import { ModifiersDialog } from '#src/domain/catalogue/modifiers-dialog.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { type DishQuestion, dishQuestions, takenBack } from './dish-questions.ts'

/** Asks how dishes are wanted. What is scanned meanwhile has its turn afterwards. */
export function DishDialog({ onScan }: { onScan: (code: string) => void }) {
  const question = useStore(dishQuestions, ({ waiting }) => waiting[0])
  // The key gives each question a dialog of its own; without it, choices ticked for one dish could
  // carry over to the next.
  return question && <OpenQuestion key={question.id} question={question} onScan={onScan} />
}

function OpenQuestion({ question, onScan }: { question: DishQuestion; onScan: (code: string) => void }) {
  const { name, groups, basePrice, line, take, end } = question
  const answer = useAction({
    // `take` reports a refusal as a returned string. Throwing it makes the call fail, so that a
    // refused answer doesn't pass for a finished one.
    call: async ({ choices, note }: { choices: readonly ModifierChoice[]; note: string }) => {
      const refusal = await take(choices, note)
      if (refusal) throw new Error(refusal)
    },
    onDone: () => end(null),
  })
  return (
    <ModifiersDialog
      product={{ name }}
      groups={groups}
      basePrice={basePrice}
      {...(line && { line })}
      busy={answer.busy}
      onClose={() => end(takenBack)}
      onConfirm={(choices, note) => void answer.run({ choices, note })}
      onScan={onScan}
    />
  )
}
