/*
 * Checks what the menus show in each mode, how a store's own choices are kept against the default,
 * and how those choices are read from and written to a setting. A plain grocery without features
 * or choices is the starting point, and rows change only what they test.
 */
import { expect, it } from 'vitest'
import {
  isNavPathOffered,
  isPathVisible,
  isSystemVisible,
  parsePathSet,
  serializePathSet,
  togglePathVisibility,
  type UiMode,
  type VisibilityContext,
} from './modes.ts'

const store = (more: Partial<VisibilityContext> = {}): VisibilityContext => ({
  businessType: 'grocery',
  baseKind: 'retail',
  features: {},
  enabledPaths: new Set(),
  hiddenPaths: new Set(),
  ...more,
})

// The last row hides a page that full mode would show: hiding is tested before anything else.
it.each<[string, string, UiMode, VisibilityContext, boolean]>([
  ['daily pages always show', '/reports', 'simple', store(), true],
  ['advanced ones do not', '/coupons', 'simple', store({ businessType: 'cafe' }), false],
  ['unless the full mode is on', '/coupons', 'full', store(), true],
  [
    'an accounting office is always in full mode',
    '/coupons',
    'simple',
    store({ baseKind: 'accounting' }),
    true,
  ],
  ['a business type brings its own', '/loyalty', 'simple', store({ businessType: 'cafe' }), true],
  ['a feature brings its own', '/serial-numbers', 'simple', store({ features: { serials: true } }), true],
  ['the store shows one', '/coupons', 'simple', store({ enabledPaths: new Set(['/coupons']) }), true],
  ['the store hides one in every mode', '/pos', 'full', store({ hiddenPaths: new Set(['/pos']) }), false],
])('menus: %s', (_rule, path, mode, context, visible) => {
  expect(isPathVisible(path, mode, context)).toBe(visible)
})

// The same hidden key gives two answers, depending on whether accounting is the current system.
it('never takes away the system a person is in', () => {
  const hidden = store({ hiddenPaths: new Set(['sys:accounting']) })
  expect(isSystemVisible('accounting', 'accounting', 'simple', hidden)).toBe(true)
  expect(isSystemVisible('accounting', 'retail', 'full', hidden)).toBe(false)
  expect(isSystemVisible('employees', 'retail', 'full', hidden)).toBe(true)
})

it.each<[string, UiMode, string]>([
  ['a page that is hidden by default', 'simple', '/coupons'],
  ['a page that is shown by default', 'full', '/coupons'],
  ['a system', 'simple', 'sys:accounting'],
])('keeps only what differs from the default: %s', (_what, mode, key) => {
  const toggle = (visible: boolean, from: { enabledPaths: Set<string>; hiddenPaths: Set<string> }) =>
    togglePathVisibility({ key, visible, mode, ctx: store(), ...from })
  // Shared by both calls, which works because the toggle copies the sets it is given.
  const none = { enabledPaths: new Set<string>(), hiddenPaths: new Set<string>() }
  const shown = toggle(true, none)
  const hidden = toggle(false, none)
  // One of the two choices equals the default and stores nothing. In simple mode showing
  // `/coupons` adds one key and hiding it adds none; in full mode it is the reverse.
  expect(shown.enabledPaths.size + hidden.hiddenPaths.size).toBe(1)
  // Going back must leave no trace of the earlier choice in either set.
  expect(toggle(false, shown)).toEqual(hidden)
  expect(toggle(true, hidden)).toEqual(shown)
})

// `{}` is valid JSON but no list, so it is read as comma text and becomes a key itself.
it.each([
  ['/coupons, /loyalty,', ['/coupons', '/loyalty']],
  ['["/b","/a"," ",5]', ['/b', '/a']],
  ['[]', []],
  ['{}', ['{}']],
  ['  ', []],
])('reads the setting %s', (text, keys) => {
  expect([...parsePathSet(text)]).toEqual(keys)
})

it('writes an empty choice as no text at all', () => {
  expect(serializePathSet(new Set())).toBe('')
  // Keys are trimmed before duplicates are dropped, so ` /b` and `/b` become one.
  expect(serializePathSet([' /b', '/a', '/b', ''])).toBe('["/a","/b"]')
})

// A stationer is offered leads by its type alone, whereas batches need the `expiry` feature.
it.each([
  ['accounting', 'sys:accounting', false],
  ['accounting', 'sys:employees', true],
  ['grocery', '/leads', false],
  ['stationery', '/leads', true],
  ['grocery', '/batches', false],
  ['general', '/anything', true],
])('offers a store of type %s the choice of %s: %s', (type, key, offered) => {
  expect(isNavPathOffered(type, 'retail', key, {})).toBe(offered)
})
