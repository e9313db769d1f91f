import { useState } from 'react'

/** A switch of the language builds the page anew; what somebody has typed into it by then lives on here. */
const typed = new Map<string, string>()

/** Like `useState` for a text of the sign-in page. */
export function useTyped(field: 'store' | 'email' | 'password', initial: string | (() => string)) {
  const [text, setText] = useState(
    () => typed.get(field) ?? (typeof initial === 'string' ? initial : initial()),
  )
  const change = (next: string) => {
    typed.set(field, next)
    setText(next)
  }
  return [text, change] as const
}

/** Once somebody is in, the next one begins with empty fields. */
export const forgetTyped = (): void => typed.clear()
