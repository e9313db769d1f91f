import type { z } from 'zod'
import { type Caller, holds, type Right } from './caller.ts'
import type { Database, Db } from './database/connection.ts'
import { forbidden, Refusal } from './refusal.ts'

interface StoreProcedure<Args extends z.ZodType> {
  may: Right
  args: Args
  /** `platform`: reaches accounts and devices too, and must itself keep to the caller's store. */
  rights?: 'procedures' | 'platform'
  run: (db: Db, args: z.output<Args>, caller: Caller) => Promise<unknown>
}

type Transaction = <Answer>(work: (db: Db) => Promise<Answer>) => Promise<Answer>

/**
 * Opens its transactions itself. Whatever takes long, such as hashing, belongs between them: the few connections to the
 * database serve everybody. And what one of them has counted stays, however the next one ends.
 */
interface SteppedProcedure<Args extends z.ZodType> extends Omit<StoreProcedure<Args>, 'run'> {
  steps: (transaction: Transaction, args: z.output<Args>, caller: Caller) => Promise<unknown>
}

/** For everybody, also without a session: it runs outside any store. */
interface OpenProcedure<Args extends z.ZodType> {
  may: 'anyone'
  args: Args
  run: (db: Db, args: z.output<Args>) => Promise<unknown>
}

// biome-ignore lint/suspicious/noExplicitAny: a registry holds procedures of every argument type.
type AnyArgs = any
export type Procedure = StoreProcedure<AnyArgs> | SteppedProcedure<AnyArgs> | OpenProcedure<AnyArgs>

/** An answer that is JSON already and goes out as it is. */
export class JsonText {
  readonly text: string

  constructor(text: string) {
    this.text = text
  }
}

/** One procedure of the backend. Its export name is the name it is called by. */
export function procedure<Args extends z.ZodType>(definition: StoreProcedure<Args>): StoreProcedure<Args>
export function procedure<Args extends z.ZodType>(definition: SteppedProcedure<Args>): SteppedProcedure<Args>
export function procedure<Args extends z.ZodType>(definition: OpenProcedure<Args>): OpenProcedure<Args>
export function procedure(definition: Procedure): Procedure {
  return definition
}

const isOpen = (called: Procedure): called is OpenProcedure<AnyArgs> => called.may === 'anyone'

export async function callProcedure(
  database: Database,
  name: string,
  called: Procedure,
  input: unknown,
  caller: Caller | null,
  idempotencyKey: string | null = null,
): Promise<unknown> {
  const parsed = called.args.safeParse(input ?? {})
  if (!parsed.success) {
    const [problem] = parsed.error.issues
    throw new Refusal('البيانات المرسلة غير صالحة', {
      code: '22023',
      details: `${problem?.path.join('.')}: ${problem?.message}`,
    })
  }
  if (isOpen(called)) return database.platform((db) => called.run(db, parsed.data))
  if (!caller) throw new Refusal('انتهت الجلسة — أعد تسجيل الدخول', { status: 401, code: 'PGRST301' })
  if (!holds(caller, called.may)) throw forbidden()
  const rights = called.rights ?? 'procedures'
  if ('steps' in called) return called.steps((work) => database.as(caller, rights, work), parsed.data, caller)
  return database.as(caller, rights, (db) =>
    idempotencyKey
      ? answerOnce(db, idempotencyKey, name, () => called.run(db, parsed.data, caller))
      : called.run(db, parsed.data, caller),
  )
}

/** The same key again answers what the first call answered and changes nothing. */
async function answerOnce(db: Db, key: string, name: string, run: () => Promise<unknown>): Promise<unknown> {
  // The row is taken before the work, so that a second press waits for the first one's end.
  const taken = await db.row`
    insert into idempotent_answers (key, procedure) values (${key}, ${name})
    on conflict do nothing returning key`
  if (!taken) {
    const first = await db.row<{ procedure: string; answer: unknown }>`
      select procedure, answer from idempotent_answers where key = ${key}`
    if (first?.procedure !== name) throw new Refusal('مفتاح العملية مستخدم لعملية أخرى', { status: 409 })
    return first.answer
  }
  const answer = await run()
  // Nobody presses the same button again after a week.
  await db.rows`
    delete from idempotent_answers where key in
      (select key from idempotent_answers where created_at < now() - interval '7 days' for update skip locked)`
  await db.query('update idempotent_answers set answer = $2 where key = $1', [
    key,
    JSON.stringify(answer ?? null),
  ])
  return answer
}
