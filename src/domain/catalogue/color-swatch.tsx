import { getLanguage } from '#src/core/language/language.ts'
import { storedTextInEnglish } from '#src/core/language/translate.ts'

// untranslated: the words by which shops name the colours of their goods
export const swatchColors: Readonly<Record<string, string>> = {
  أبيض: 'white',
  أسود: 'black',
  أحمر: 'red',
  أزرق: 'dodgerblue',
  أخضر: 'green',
  أصفر: 'gold',
  رمادي: 'gray',
  بني: 'saddlebrown',
  وردي: 'hotpink',
  برتقالي: 'darkorange',
  بنفسجي: 'purple',
  ذهبي: 'goldenrod',
  فضي: 'silver',
}

/** `color` is the word that somebody typed; one that stands for no known colour is an empty circle. */
export function ColorSwatch({ color, size = 14 }: { color: string; size?: number }) {
  return (
    <span
      role="img"
      aria-label={getLanguage() === 'en' ? storedTextInEnglish(color) : color}
      translate="no"
      className="inline-block shrink-0 rounded-full border border-border-strong"
      style={{ width: size, height: size, background: swatchColors[color.trim()] ?? 'transparent' }}
    />
  )
}
