import type { z } from 'zod'

/**
 * Every area file of this folder names itself here, by its last lines. Types alone: the web application reads them, and
 * nothing of the server with them.
 */
// biome-ignore lint/suspicious/noEmptyInterface: the area files fill it.
export interface Areas {}

type Together<Union> = (Union extends unknown ? (area: Union) => void : never) extends (
  area: infer All,
) => void
  ? All
  : never
type Procedures = Together<Areas[keyof Areas]>

/** What each procedure takes, by its name. A call of any other name or argument does not compile. */
export type ProcedureArgs = {
  [Name in keyof Procedures as Procedures[Name] extends { may: unknown; args: z.ZodType }
    ? Name
    : never]: Procedures[Name] extends { args: infer Args extends z.ZodType } ? z.input<Args> : never
}
