import type { ReactNode } from 'react'

export interface EditorPanelProps {
  title: ReactNode
  hint: ReactNode
  action: ReactNode
  children: ReactNode
}

/** A list of its own within the form, with the button that adds to it. */
export function EditorPanel({ title, hint, action, children }: EditorPanelProps) {
  return (
    <section className="flex flex-col gap-2">
      <div className="flex items-start gap-3">
        <div className="min-w-0 flex-1">
          <h3 className="font-bold text-sm">{title}</h3>
          <p className="text-secondary text-xs">{hint}</p>
        </div>
        {action}
      </div>
      {children}
    </section>
  )
}
