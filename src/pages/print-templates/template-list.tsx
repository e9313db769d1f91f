/*
 * Shows the templates as a column of buttons, in the order given, and reports the id of the one
 * pressed. The selection belongs to the parent: the list marks whichever row matches selectedId
 * and changes nothing by itself.
 */
import { Card } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { type PrintTemplate, templateBaseLabels } from './print-templates.ts'

interface TemplateListProps {
  templates: readonly PrintTemplate[]
  /**
   * An id that matches no template leaves every row unmarked.
   */
  selectedId: string
  onSelect: (id: string) => void
}

export function TemplateList({ templates, selectedId, onSelect }: TemplateListProps) {
  // The selected row is marked by colour and, for screen readers, by aria-current. The default
  // template is told apart by its icon alone. The label lookup needs no fallback, as an unknown
  // base has already been read as classic.
  return (
    <Card className="flex flex-col gap-1 p-2">
      {templates.map(({ id, name, base, is_default, options_json }) => (
        <button
          key={id}
          type="button"
          aria-current={id === selectedId}
          onClick={() => onSelect(id)}
          className={classNames(
            'flex min-h-12 items-center gap-3 rounded-lg px-3 py-2 text-start transition-colors',
            id === selectedId ? 'bg-accent-light text-primary-ink' : 'hover:bg-surface-variant',
          )}
        >
          <Icon name={is_default ? 'loyalty' : 'receipt'} size={18} className="shrink-0 text-primary" />
          <span className="min-w-0 flex-1">
            <Name written className="font-bold text-sm">
              {name}
            </Name>
            <span className="block text-secondary text-xs">
              {templateBaseLabels[base]} · <span className="num">{options_json.paperWidth}</span> مم
            </span>
          </span>
        </button>
      ))}
    </Card>
  )
}
