/*
 * Lets the options of one line be changed and checks them against the limits of their groups
 * before handing them back. The dialog works on its own copy of the choices, so cancelling leaves
 * the line as it was. Every change passes through one function that also takes away the last
 * refusal, and limits are checked when applying, not while choosing. The foot of the dialog shows
 * the choices in words and the price they lead to.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { round4 } from '#src/core/rounding.ts'
import { chosenOf, isMissing, toggleChoice } from '#src/domain/catalogue/modifier-choices.ts'
import {
  type ModifierChoice,
  type ModifierGroup,
  modifierOptionText,
  priceWithModifiers,
} from '#src/domain/catalogue/modifiers.ts'
import { ModifierSection } from '#src/domain/catalogue/modifiers-dialog.tsx'
import { Button } from '#src/ui/button.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { EmptyState } from '#src/ui/states.tsx'

export interface ModifierPickerDialogProps {
  productName: string
  groups: readonly ModifierGroup[]
  /** Of a unit without options. */
  basePrice: number
  /**
   * Just the starting point: it seeds the state, and a later change of this prop while the dialog
   * is open has no effect.
   */
  initial: readonly ModifierChoice[]
  onClose: () => void
  /**
   * Called just with choices that passed the check; closing afterwards is left to the caller.
   */
  onApply: (choices: readonly ModifierChoice[]) => void
}

/** Changes the options of a line that is in the cart already. */
export function ModifierPickerDialog(props: ModifierPickerDialogProps) {
  const { productName, groups, basePrice, initial, onClose, onApply } = props
  const money = useMoney()
  const [choices, setChoices] = useState(initial)
  const [refusal, setRefusal] = useState<string | null>(null)
  // Rounded because sums of decimals drift: 0.1 and 0.2 add up to slightly more than 0.3. Without
  // it, surcharges and reductions that cancel out could leave a tiny rest and show a pointless +
  // or −.
  const added = round4(choices.reduce((sum, choice) => sum + choice.price_delta, 0))

  // A refusal keeps the dialog open with the choices intact, so that they can be put right.
  function apply(): void {
    const problem = validateModifierSelection(groups, choices)
    if (problem) setRefusal(problem)
    else onApply(choices)
  }
  // The old refusal goes first, as it spoke of choices that no longer stand. Clearing all choices
  // comes this way too, even when a group requires one; that is noticed on applying.
  function choose(next: readonly ModifierChoice[]): void {
    setRefusal(null)
    setChoices(next)
  }

  // The sum shows the base price, then the signed total of the options, then the result: a base of
  // 10 with options of 3 and -1 reads as 10 + 2 = 12 in the money format. The middle part is left
  // out when the options add up to 0.
  return (
    <Modal
      open
      onClose={onClose}
      title={<RecordTitle icon="tune" what="إضافات" name={`«${productName}»`} />}
      footer={
        <>
          {choices.length > 0 && (
            <Button className="me-auto" onClick={() => choose([])}>
              مسح الاختيار
            </Button>
          )}
          <Button onClick={onClose}>إلغاء</Button>
          <Button variant="primary" onClick={apply}>
            تطبيق
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-4">
        {groups.length === 0 && (
          <EmptyState
            icon="tune"
            title="لا توجد مجموعات إضافات"
            hint="أضِف مجموعات وخيارات من شاشة «إضافات الأصناف»"
          />
        )}
        {groups.map((group) => (
          <ModifierSection
            key={group.id}
            group={group}
            choices={choices}
            onToggle={(option) => choose(toggleChoice(choices, group, option))}
          />
        ))}
        {refusal && <Notice kind="danger">{refusal}</Notice>}
        <div className="flex flex-wrap items-baseline justify-between gap-x-4 gap-y-1 rounded-lg bg-surface-variant px-3 py-2 text-sm">
          <span className="min-w-0 text-secondary">
            {choices.length === 0 ? (
              'بلا إضافات'
            ) : (
              <Name>
                {choices.map((choice) => modifierOptionText(choice, money.number.bind(money))).join('، ')}
              </Name>
            )}
          </span>
          <output className="num font-bold" dir="ltr">
            {money.number(basePrice)}
            {added !== 0 && ` ${added > 0 ? '+' : '−'} ${money.number(Math.abs(added))}`}
            {` = ${money.format(priceWithModifiers(basePrice, choices))}`}
          </output>
        </div>
      </div>
    </Modal>
  )
}

/** What the first group lacks or has too much of; null when all is well. */
export function validateModifierSelection(
  groups: readonly ModifierGroup[],
  choices: readonly ModifierChoice[],
): string | null {
  // Groups are checked in their given order and the first problem ends the search, so the user
  // sees one message at a time. Without groups there is nothing to break, and the result is null.
  for (const group of groups) {
    const { name, min_select: least, max_select: most } = group
    if (isMissing(choices, group)) {
      return `«${name}»: اختر ${least === 1 ? 'خياراً واحداً' : `${least} خيارات`} على الأقل`
    }
    // Exactly the upper limit is still fine: with a limit of 2, two choices pass and a third is
    // refused.
    if (chosenOf(choices, group).length > most) {
      return `«${name}»: الحد الأقصى ${most === 1 ? 'خيار واحد' : `${most} خيارات`}`
    }
  }
  return null
}
