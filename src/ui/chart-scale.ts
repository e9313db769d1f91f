export interface ChartScale {
  low: number
  high: number
  /** From the lowest to the highest, with even steps. */
  ticks: number[]
}

/** Round figures beside a chart that hold all its values, and 0. */
export function chartScale(values: readonly number[], wantedSteps = 4): ChartScale {
  const known = values.filter(Number.isFinite)
  const least = Math.min(0, ...known)
  const most = Math.max(0, ...known)
  if (least === most) return { low: 0, high: 1, ticks: [0] }
  const rough = (most - least) / wantedSteps
  const size = 10 ** Math.floor(Math.log10(rough))
  const step = ([1, 2, 2.5, 5].find((factor) => factor * size >= rough * 0.999) ?? 10) * size
  const first = Math.floor(least / step)
  const last = Math.ceil(most / step)
  // Counted in whole steps: adding up 0.1 would end in 0.30000000000000004.
  const ticks = Array.from({ length: last - first + 1 }, (_, index) =>
    Number(((first + index) * step).toPrecision(12)),
  )
  return { low: first * step, high: last * step, ticks }
}
