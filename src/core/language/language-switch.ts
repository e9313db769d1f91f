import { createElement, type ReactElement } from 'react'
import { toggleLanguage } from './language.ts'
import { useLanguage } from './use-language.ts'

interface LanguageSwitchProps {
  /** `dark` on a dark bar. */
  tone?: 'day' | 'dark'
  /** Narrower, for crowded bars. */
  compact?: boolean
}

const toneClass = {
  day: 'btn-outline',
  dark: 'border-white/25 text-white hover:bg-white/10',
}

/** Names the other language in that language, so it is made without the translating element factory. */
export function LanguageSwitch({ tone = 'day', compact = false }: LanguageSwitchProps): ReactElement {
  const arabic = useLanguage() === 'ar'
  const name = arabic ? 'Switch to English' : 'التبديل إلى العربية'
  const shown = arabic ? 'EN' : 'عربي'
  return createElement(
    'button',
    {
      type: 'button',
      dir: 'ltr',
      title: name,
      // Whoever steers by voice says what stands on the button.
      'aria-label': `${shown} – ${name}`,
      'data-testid': 'language-switch',
      onClick: () => void toggleLanguage(),
      className: `btn touch-target ${toneClass[tone]} ${compact ? 'btn-sm px-2' : 'px-3'}`,
    },
    createElement('span', { lang: arabic ? 'en' : 'ar' }, shown),
  )
}
