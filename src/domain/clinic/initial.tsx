/** A person's first letter, for the eye to hold on to in a list. */
export const Initial = ({ name }: { name: string }) => (
  <span
    aria-hidden
    translate="no"
    className="flex size-10 shrink-0 items-center justify-center rounded-full bg-accent-light font-bold text-accent-ink"
  >
    {[...name.trim()][0] ?? '؟'}
  </span>
)
