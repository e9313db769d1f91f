/*
 * Shows the option groups of one dish, keeps a draft of the choices and the kitchen note, and
 * hands both over once no group lacks a choice. Each press goes from `ModifierSection` up to the
 * dialog, where `toggleChoice` makes the next list; the checked marks, the badges and the total in
 * the footer all follow from that list. Until the confirm button is pressed nothing leaves the
 * dialog, so closing it drops the draft. The rules on how many may be chosen live in
 * `modifier-choices.ts`, which keeps the display and the final check in agreement.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import {
  type ModifierChoice,
  type ModifierGroup,
  type ModifierOption,
  priceWithModifiers,
  readModifierChoices,
} from '#src/domain/catalogue/modifiers.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import { classNames } from '#src/ui/class-names.ts'
import { TextAreaField } from '#src/ui/fields.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, Notice } from '#src/ui/notice.tsx'
import { useScansOfDialog } from '#src/ui/scan-guard.ts'
import { TillButton } from '#src/ui/till-button.tsx'
import { isMissing, isSingleChoice, toggleChoice } from './modifier-choices.ts'

export interface ModifiersDialogProps {
  product: Pick<PosProduct, 'name'>
  /**
   * Shown in this order, which also decides the group that a refusal names when several lack
   * choices.
   */
  groups: readonly ModifierGroup[]
  /** Of the dish without options. */
  basePrice: number
  /** The dish is in the cart already. */
  line?: Pick<CartLine, 'meta' | 'note'>
  /** The dish is being added. */
  busy?: boolean
  onClose: () => void
  /**
   * Called only when every group has its minimum. It gets no price: the total in the footer is for
   * display, and the caller works out its own. The note comes as typed, untrimmed.
   */
  onConfirm: (choices: readonly ModifierChoice[], note: string) => void
  /** Takes what is scanned meanwhile. */
  onScan?: (code: string) => void
}

/** Asks how the dish is wanted. */
export function ModifiersDialog(props: ModifiersDialogProps) {
  const { product, groups, basePrice, line, busy, onClose, onConfirm, onScan = null } = props
  const money = useMoney()
  // Read from the line on the first render only. If the line changes while the dialog stays
  // mounted, the draft keeps what it has; another line needs a fresh mount.
  const [choices, setChoices] = useState<readonly ModifierChoice[]>(() =>
    readModifierChoices(line?.meta ?? {}),
  )
  const [note, setNote] = useState(line?.note ?? '')
  // Wrapped in an object on purpose: each refused confirmation makes a new one, so the effect
  // below runs and scrolls again even when the same group is still missing. With the bare group as
  // state, a second press would change nothing.
  const [refusal, setRefusal] = useState<{ missing: ModifierGroup } | null>(null)
  const refusalRef = useRef<HTMLDivElement>(null)
  const bodyRef = useRef<HTMLDivElement>(null)
  useScansOfDialog(bodyRef, onScan)
  // Runs once the notice is in the document, so its ref is set by then, and before the browser
  // paints. When the refusal is cleared there is no notice and nothing scrolls.
  useLayoutEffect(() => {
    // A long dish has been scrolled by now, and the reason stands at its top.
    if (refusal) refusalRef.current?.scrollIntoView({ block: 'center' })
  }, [refusal])

  function confirm(): void {
    // Only the minimum is checked here, as `toggleChoice` keeps presses from going past the
    // maximum. A group that wants 2 and has 1 is refused; one with a minimum of 0 never is.
    const missing = groups.find((group) => isMissing(choices, group))
    if (missing) setRefusal({ missing })
    else onConfirm(choices, note)
  }

  return (
    <Modal
      open
      onClose={onClose}
      busy={busy}
      title={`خيارات وإضافات: ${product.name}`}
      footer={
        <>
          <TillButton disabled={busy} onClick={onClose}>
            إلغاء
          </TillButton>
          <output className="num flex flex-1 items-center justify-center font-extrabold text-2xl">
            {money.format(priceWithModifiers(basePrice, choices))}
          </output>
          <TillButton variant="primary" loading={busy} onClick={confirm}>
            {line ? 'تطبيق' : 'إضافة للطلب'}
          </TillButton>
        </>
      }
    >
      <div ref={bodyRef} className="flex flex-col gap-4">
        {refusal && (
          <Notice
            ref={refusalRef}
            kind="danger"
          >{`يرجى اختيار ${refusal.missing.min_select} على الأقل من «${refusal.missing.name}»`}</Notice>
        )}
        {groups.map((group) => (
          <ModifierSection
            key={group.id}
            group={group}
            choices={choices}
            onToggle={(option) => {
              // Any press removes the notice, even one in another group. That is no approval:
              // `confirm` looks through all groups again.
              setRefusal(null)
              // In a full group that allows several, a new option gives back the same array, so
              // the choices stay as they were.
              setChoices(toggleChoice(choices, group, option))
            }}
          />
        ))}
        <TextAreaField
          label="ملاحظة للمطبخ (اختياري — مثل: بدون بصل، زيادة صوص)"
          rows={2}
          value={note}
          onChange={(event) => setNote(event.target.value)}
        />
      </div>
    </Modal>
  )
}

interface ModifierSectionProps {
  group: ModifierGroup
  choices: readonly ModifierChoice[]
  onToggle: (option: ModifierOption) => void
}

/**
 * Keeps no state of its own. It receives the choices of the whole dish, not just its group's, and
 * `isMissing` picks out those that count here.
 */
export function ModifierSection({ group, choices, onToggle }: ModifierSectionProps) {
  const money = useMoney()
  const required = group.min_select > 0 ? `مطلوب ${group.min_select}` : 'اختياري'
  return (
    <fieldset className="min-w-0">
      <legend className="mb-1.5 flex w-full items-center gap-2">
        <Name className="font-bold">{group.name}</Name>
        <Badge tone={isMissing(choices, group) ? 'danger' : 'neutral'}>
          <span>{required}</span>
          <span>{`· حتى ${group.max_select}`}</span>
        </Badge>
      </legend>
      <div className="grid gap-2 sm:grid-cols-2">
        {group.modifier_options.map((option) => {
          // Matched by option id alone, just as `toggleChoice` decides between adding and taking
          // back, so a checked option is always one that the next press removes.
          const checked = choices.some((choice) => choice.option_id === option.id)
          return (
            <label
              key={option.id}
              className={classNames(
                'flex min-h-12 cursor-pointer items-center gap-2.5 rounded-lg border px-3 py-1.5 transition-colors',
                checked ? 'border-accent-ink bg-accent-light' : 'border-border hover:border-accent-ink',
              )}
            >
              <input
                type={isSingleChoice(group) ? 'radio' : 'checkbox'}
                name={group.id}
                checked={checked}
                // A press on the chosen one of a radio group changes nothing for the browser, and here takes it back.
                onClick={() => onToggle(option)}
                readOnly
                className="size-5 shrink-0 accent-primary"
              />
              <span className="min-w-0 flex-1 font-semibold">
                <Name>{option.name}</Name>
              </span>
              {option.price_delta !== 0 && (
                <span className="num text-secondary text-sm">
                  {(option.price_delta > 0 ? '+' : '') + money.number(option.price_delta)}
                </span>
              )}
            </label>
          )
        })}
      </div>
    </fieldset>
  )
}
