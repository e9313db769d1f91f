/** Widths of the bars and spaces of each symbol, in modules, by its value; the last one ends every code. */
const symbols =
  `212222 222122 222221 121223 121322 131222 122213 122312 132212 221213 221312 231212 112232 122132 122231 113222
  123122 123221 223211 221132 221231 213212 223112 312131 311222 321122 321221 312212 322112 322211 212123 212321
  232121 111323 131123 131321 112313 132113 132311 211313 231113 231311 112133 112331 132131 113123 113321 133121
  313121 211331 231131 213113 213311 213131 311123 311321 331121 312113 312311 332111 314111 221411 431111 111224
  111422 121124 121421 141122 141221 112214 112412 122114 122411 142112 142211 241211 221114 413111 241112 134111
  111242 121142 121241 114212 124112 124211 411212 421112 421211 212141 214121 412121 111143 111341 131141 114113
  114311 411113 411311 113141 114131 311141 411131 211412 211214 211232 2331112`.split(/\s+/)

const startB = 104
const stop = 106

/** Light on both sides, without which no scanner finds the bars, in modules. */
export const quietZone = 10

export interface Code128 {
  /** Start and width of each, in modules. */
  bars: [start: number, width: number][]
  /** Of the whole code, in modules. */
  width: number
}

/** Latin letters, digits and signs. Anything else would be printed as another code than the product has. */
export const fitsCode128 = (text: string): boolean => /^[ -~]*$/.test(text)

/** In modules, without drawing it: start, check and stop are symbols too, and the last one has a bar more. */
export const code128Width = (text: string): number => 11 * (text.length + 3) + 2

export function code128Encode(text: string): Code128 {
  if (!fitsCode128(text)) throw new Error('الباركود يحوي حروفاً لا يمكن طباعتها كخطوط')
  const values = [startB, ...Array.from(text, (character) => character.charCodeAt(0) - 32)]
  const check = values.reduce((sum, value, position) => sum + value * Math.max(1, position), 0) % 103
  const bars: Code128['bars'] = []
  let width = 0
  for (const value of [...values, check, stop]) {
    for (const [index, element] of Array.from(symbols[value] ?? '', Number).entries()) {
      if (index % 2 === 0) bars.push([width, element])
      width += element
    }
  }
  return { bars, width }
}

/** The bars as one path, `height` high, behind their quiet zone. */
export const code128Path = ({ bars }: Code128, height: number): string =>
  bars.map(([start, width]) => `M${start + quietZone} 0h${width}v${height}h-${width}z`).join('')
