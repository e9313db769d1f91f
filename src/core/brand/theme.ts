/*
 * Works out what a brand looks like on the page: its CSS variables, the colour of the browser's
 * frame and its icons. brandCssVariables builds a theme from the primary, accent and page colours,
 * and applyBrandToDocument writes it to the root element and the head. The platform's own look
 * lives in the stylesheet, so for it the variables are removed instead of set. Missing pictures
 * are replaced along a chain that ends, for a reseller, in a drawn letter.
 */
import {
  ensureContrastOnWhite,
  isDarkEnoughForWhite,
  normalizeHexColor,
  onPrimaryColor,
  parseHexColor,
  primaryDarkColor,
  tintColor,
} from './colors.ts'

/** The part of a brand that the eye sees. Colours are "#" and six hexadecimal digits. */
export interface BrandLook {
  kind: 'platform' | 'reseller'
  code: string | null
  name: string
  shortName: string
  /**
   * The colours as recorded; the page may show darker shades of the primary and the accent.
   */
  colors: { primary: string; accent: string; bg: string; onPrimary: string }
  /**
   * Null or empty means that there is no such picture, and the next in the chain is taken.
   */
  logoUrl: string | null
  icon192Url: string
  faviconUrl: string
}

/**
 * Also the fallback for a row's unreadable colours. In lower case, because pageGround compares the
 * text of bg with a normalized colour.
 */
export const platformColors = {
  primary: '#12203a',
  accent: '#05b0a5',
  bg: '#f3f7f7',
  onPrimary: '#ffffff',
} as const

/** The variables of `styles.css` that a reseller's brand replaces. */
const brandCssVariableNames = [
  '--color-primary',
  '--color-primary-light',
  '--color-primary-dark',
  '--color-accent',
  '--color-accent-light',
  '--color-success',
  '--color-success-light',
  '--color-warning',
  '--color-warning-light',
  '--color-info',
  '--color-info-light',
  '--color-sidebar-bg',
  '--color-sidebar-active',
  '--color-vertical',
  '--color-vertical-light',
  '--color-on-primary',
  '--color-background',
] as const

/**
 * A name left out tells applyBrandToDocument to remove that variable.
 */
type BrandCssVariables = Partial<Record<(typeof brandCssVariableNames)[number], string>>

/**
 * Shared by the theme, the browser's frame and the letter icon, so that all three show the same
 * shade.
 */
const readablePrimary = (brand: BrandLook) =>
  ensureContrastOnWhite(brand.colors.primary, platformColors.primary)

/** A whole theme out of the brand's few colours; empty for the platform, whose colours the stylesheet holds. */
export function brandCssVariables(brand: BrandLook): BrandCssVariables {
  if (brand.kind === 'platform') return {}
  const primary = readablePrimary(brand)
  // An accent that cannot be parsed becomes the primary, which is already dark enough.
  const accent = ensureContrastOnWhite(brand.colors.accent, primary)
  const accentLight = tintColor(accent, platformColors.accent)
  const accentGround = tintColor(accent, accent, 0.9)
  // Success follows the primary; warning and info follow the accent. The light primary is mixed
  // with 14% white and then darkened again if that made it unreadable. The page ground comes last
  // and adds one variable or none.
  return {
    '--color-primary': primary,
    '--color-primary-light': ensureContrastOnWhite(tintColor(primary, primary, 0.14), primary),
    '--color-primary-dark': primaryDarkColor(primary, platformColors.primary),
    '--color-accent': accent,
    '--color-accent-light': accentLight,
    '--color-success': primary,
    '--color-success-light': tintColor(primary, primary, 0.9),
    '--color-warning': accent,
    '--color-warning-light': accentGround,
    '--color-info': accent,
    '--color-info-light': accentGround,
    '--color-sidebar-bg': primary,
    '--color-sidebar-active': accent,
    '--color-vertical': primary,
    '--color-vertical-light': accentLight,
    '--color-on-primary': onPrimaryColor(primary),
    ...pageGround(brand.colors.bg),
  }
}

/** Screens are written dark on light, so a dark page colour is left out. */
function pageGround(bg: string): BrandCssVariables {
  // Dark means that white text could be read on it: '#101010' is left out, '#fff8f0' stays.
  if (!parseHexColor(bg) || isDarkEnoughForWhite(bg)) return {}
  const ground = normalizeHexColor(bg, platformColors.bg)
  // The platform's own ground is already in the stylesheet, so it needs no variable.
  return ground === platformColors.bg ? {} : { '--color-background': ground }
}

/** The colour of the browser's own frame round the page. */
export function brandThemeColor(brand: BrandLook): string {
  return brand.kind === 'platform' ? '#12203A' : readablePrimary(brand)
}

export function applyBrandToDocument(brand: BrandLook): void {
  // Without a document, as under plain Node, there is nothing to paint, and refreshBrand still
  // works.
  if (typeof document === 'undefined') return
  const root = document.documentElement
  const variables = brandCssVariables(brand)
  // Goes through every known name, not only those of this theme, so a change from a reseller to
  // the platform leaves no old colour behind.
  for (const name of brandCssVariableNames) {
    const value = variables[name]
    if (value) root.style.setProperty(name, value)
    else root.style.removeProperty(name)
  }
  root.dataset.brand = brand.kind
  // The code is written as data-brand-code; without one the attribute goes altogether, so no rule
  // matches an earlier brand.
  if (brand.code) root.dataset.brandCode = brand.code
  else delete root.dataset.brandCode

  headElement('meta', 'name', 'theme-color').setAttribute('content', brandThemeColor(brand))
  headElement('link', 'rel', 'icon').setAttribute('href', brandFaviconUrl(brand))
  headElement('link', 'rel', 'apple-touch-icon').setAttribute('href', brandTouchIconUrl(brand))
  // The first touch icon has just received the reseller's address and stays. The others are not
  // put back if the brand changes later on the same page.
  if (brand.kind === 'reseller') {
    // Phones take the largest of several touch icons, and the larger one is the platform's.
    for (const extra of [...document.head.querySelectorAll('link[rel="apple-touch-icon"]')].slice(1)) {
      extra.remove()
    }
  }
}

/**
 * Uses an element that is there before making one, so repeated calls do not pile up copies. The
 * attribute must match in full: a rel of "shortcut icon" is not found as "icon".
 */
function headElement(tag: string, attribute: string, value: string): Element {
  const found = document.head.querySelector(`${tag}[${attribute}="${value}"]`)
  if (found) return found
  const created = document.createElement(tag)
  created.setAttribute(attribute, value)
  document.head.append(created)
  return created
}

export function brandFaviconUrl(brand: BrandLook): string {
  if (brand.kind === 'platform') return brand.faviconUrl || '/favicon.png'
  return brand.faviconUrl || brand.icon192Url || letterIcon(brand)
}

/**
 * The square icon goes before the logo here; brandLogoUrl has them the other way round.
 */
export function brandTouchIconUrl(brand: BrandLook): string {
  if (brand.kind === 'platform') return brand.icon192Url || '/icons/icon-192.png'
  return brand.icon192Url || brand.logoUrl || letterIcon(brand)
}

export function brandLogoUrl(brand: BrandLook): string {
  if (brand.kind === 'platform') return brand.logoUrl || '/icons/icon-192.png'
  return brand.logoUrl || brand.icon192Url || letterIcon(brand)
}

const xmlEscapes: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

/** An icon for a brand without pictures: its first letter on its colour. */
export function letterIcon(brand: BrandLook): string {
  // Taking the first element of a string yields a whole character, so an emoji of two code units
  // is not cut in half. Two empty names leave the dot.
  const [letter = '•'] = brand.shortName.trim() || brand.name.trim()
  // One pass over the text, so the "&" of an escape is not escaped again.
  const text = letter.replace(/[&<>"]/g, (character) => xmlEscapes[character] ?? character)
  // The letter can be white on any brand because readablePrimary has darkened the ground for it.
  const svg =
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64">' +
    `<rect width="64" height="64" rx="14" fill="${readablePrimary(brand)}"/>` +
    '<text x="32" y="44" text-anchor="middle" font-family="Cairo,Segoe UI,Tahoma,sans-serif" ' +
    `font-size="34" font-weight="700" fill="#ffffff">${text}</text></svg>`
  // Encoding is needed: a bare "#" of the fill colour would end the address and start a fragment.
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
}
