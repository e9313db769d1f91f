/** Channels from 0 to 255; fractional until written back. */
type Rgb = readonly [number, number, number]

const white: Rgb = [255, 255, 255]
const black: Rgb = [0, 0, 0]
/**
 * Stands on grounds too light for white text; written as '#1a1a2e'.
 */
const darkText: Rgb = [26, 26, 46]

/** What WCAG 2 asks between running text and its ground. */
const readable = 4.5

/**
 * Takes three or six digits, with or without "#"; anything else, eight digits with transparency
 * included, is null. In '#0f0' each digit is doubled, which gives 0, 255, 0.
 */
export function parseHexColor(text: string | null | undefined): Rgb | null {
  const digits = text?.trim().match(/^#?([0-9a-f]{3}|[0-9a-f]{6})$/i)?.[1]
  if (!digits) return null
  const size = digits.length / 3
  const channel = (index: number) => {
    const part = digits.slice(index * size, (index + 1) * size)
    return Number.parseInt(size === 1 ? part + part : part, 16)
  }
  return [channel(0), channel(1), channel(2)]
}

/**
 * The padding keeps two digits for each channel: 5 becomes '05'.
 */
function toHex(color: Rgb): string {
  return `#${color.map((channel) => Math.round(channel).toString(16).padStart(2, '0')).join('')}`
}

/**
 * The fallback is returned as it is written, so it should be in normal form already.
 */
export function normalizeHexColor(text: string | null | undefined, fallback: string): string {
  const color = parseHexColor(text)
  return color ? toHex(color) : fallback
}

/**
 * From 0 for black to 1 for white. Each channel is made linear before weighing, since its stored
 * value does not grow evenly with the light.
 */
export function relativeLuminance(color: Rgb): number {
  const linear = (channel: number) => {
    const share = channel / 255
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  }
  return 0.2126 * linear(color[0]) + 0.7152 * linear(color[1]) + 0.0722 * linear(color[2])
}

/** From 1 (the same) to 21 (black on white). */
export function contrastRatio(a: Rgb, b: Rgb): number {
  const [one, other] = [relativeLuminance(a), relativeLuminance(b)]
  // The lighter one goes on top, so the order of the arguments does not matter. Black and white
  // give 1.05 / 0.05 = 21.
  return (Math.max(one, other) + 0.05) / (Math.min(one, other) + 0.05)
}

export function mixColor(a: Rgb, b: Rgb, share: number): Rgb {
  // A share outside 0 to 1 would push channels past the two colours.
  const t = Math.min(1, Math.max(0, share))
  const channel = (index: 0 | 1 | 2) => a[index] + (b[index] - a[index]) * t
  return [channel(0), channel(1), channel(2)]
}

/** Darkens the colour until it can be read on white, and white on it. */
export function ensureContrastOnWhite(text: string, fallback: string): string {
  let color = parseHexColor(text) ?? parseHexColor(fallback)
  if (!color) return fallback
  // Each step keeps 92% of every channel. White, the lightest start, passes after ten steps at
  // about 111, so the limit of 24 leaves room.
  for (let step = 0; step < 24 && contrastRatio(color, white) < readable; step++) {
    color = mixColor(color, black, 0.08)
  }
  return toHex(color)
}

export function isDarkEnoughForWhite(text: string): boolean {
  const color = parseHexColor(text)
  return color !== null && contrastRatio(color, white) >= readable
}

/** The text colour for a ground of this colour. */
export function onPrimaryColor(text: string): string {
  // A text that is no colour gets white; isDarkEnoughForWhite alone would answer false for it and
  // lead to dark text.
  return parseHexColor(text) && !isDarkEnoughForWhite(text) ? toHex(darkText) : toHex(white)
}

/**
 * The share is that of white: 0.85 turns black into '#d9d9d9'.
 */
export function tintColor(text: string, fallback: string, share = 0.85): string {
  const color = parseHexColor(text) ?? parseHexColor(fallback)
  return color ? toHex(mixColor(color, white, share)) : fallback
}

export function primaryDarkColor(text: string, fallback: string): string {
  const color = parseHexColor(text) ?? parseHexColor(fallback)
  return color ? toHex(mixColor(color, black, 0.35)) : fallback
}
