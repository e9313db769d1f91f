import { useEffect, useRef } from 'react'
import { mayLeave } from '#src/ui/form-dialog.tsx'

/**
 * A page has no backdrop that keeps the menu away from what is being typed: while the form is changed, links lead
 * away after a question only.
 */
export function useAskedLinks({ changed }: { changed: boolean }): void {
  const agreed = useRef(false)
  useEffect(() => {
    if (!changed) return
    async function askFirst(event: MouseEvent): Promise<void> {
      const link = (event.target as Element).closest('a')
      if (!link || link.target === '_blank' || agreed.current) return
      event.preventDefault()
      event.stopPropagation()
      agreed.current = await mayLeave({ changed })
      if (agreed.current) link.click()
      agreed.current = false
    }
    const onClick = (event: MouseEvent) => void askFirst(event)
    window.addEventListener('click', onClick, true)
    return () => window.removeEventListener('click', onClick, true)
  }, [changed])
}
