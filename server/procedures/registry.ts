/*
 * Imports the area files of its own folder when it runs and gathers their procedure exports into
 * one map, so an area joins by lying here, with no list to keep.
 */
import { readdirSync } from 'node:fs'
import type { Procedure } from '../procedure.ts'

const folder = new URL('./', import.meta.url)

/** Every procedure of the area files beside this one, by the name it is called by. */
export async function loadProcedures(): Promise<ReadonlyMap<string, Procedure>> {
  // A name with a second dot, such as repairs.service.test.ts, fails the pattern, so no test is
  // imported.
  const files = readdirSync(folder).filter((name) => /^(?!registry\.)[\w-]+\.ts$/.test(name))
  const areas: object[] = await Promise.all(files.map((name) => import(new URL(name, folder).href)))
  const procedures = new Map<string, Procedure>()
  for (const [name, value] of areas.flatMap((area) => Object.entries(area))) {
    if (!isProcedure(value)) continue
    if (procedures.has(name)) throw new Error(`Two procedures are called ${name}`)
    procedures.set(name, value)
  }
  return procedures
}

const isProcedure = (value: unknown): value is Procedure =>
  typeof value === 'object' && value !== null && 'may' in value && 'args' in value
