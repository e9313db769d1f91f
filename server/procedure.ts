import { setTimeout as sleep } from 'node:timers/promises'
import type { z } from 'zod'
import { type Caller, holds, type Right, storeItself } from './caller.ts'
import type { Database, Db } from './database/connection.ts'
import { fairLine } from './fair-line.ts'
import { keyedHash } from './identity/secret.ts'
import { forbidden, Refusal } from './refusal.ts'

interface StoreProcedure<Args extends z.ZodType> {
  may: Right
  args: Args
  /** `platform`: reaches accounts and devices too, and must itself keep to the caller's store. */
  rights?: 'procedures' | 'platform'
  /** Writes nothing, and so ends when its caller has left: figures of a search that the next letter overtook. */
  reads?: boolean
  /** It closes days or opens them: it waits for postings under way, and all others for it. */
  books?: 'closing'
  run: (db: Db, args: z.output<Args>, caller: Caller) => Promise<unknown>
}

/** `once`: called again with the same key it answers what it answered before, and changes nothing. */
export type Transaction = <Answer>(
  work: (db: Db) => Promise<Answer>,
  options?: { once: boolean },
) => Promise<Answer>

/**
 * Opens its transactions itself. Whatever takes long, such as hashing, belongs between them: the few connections to the
 * database serve everybody. And what one of them has counted stays, however the next one ends.
 */
interface SteppedProcedure<Args extends z.ZodType> extends Omit<StoreProcedure<Args>, 'run'> {
  steps: (transaction: Transaction, args: z.output<Args>, caller: Caller) => Promise<unknown>
}

/** The bytes of each statement's rows, which are JSON texts and have a comma before each. */
export type ReadJson = (statements: readonly string[]) => Promise<Buffer[][]>

/**
 * Reads so much that a server does it once at a time, for everybody in the store who waits by then: all of them get the same
 * answer, JSON as the database wrote it.
 */
interface CopyingProcedure<Args extends z.ZodType> {
  may: Right
  args: Args
  copy: (read: ReadJson) => Promise<Buffer<ArrayBuffer>>
}

/** For everybody, also without a session: it runs outside any store. */
interface OpenProcedure<Args extends z.ZodType> {
  may: 'anyone'
  args: Args
  run: (db: Db, args: z.output<Args>) => Promise<unknown>
}

// biome-ignore lint/suspicious/noExplicitAny: a registry holds procedures of every argument type.
type AnyArgs = any
export type Procedure =
  StoreProcedure<AnyArgs> | SteppedProcedure<AnyArgs> | CopyingProcedure<AnyArgs> | OpenProcedure<AnyArgs>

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
export function procedure<Args extends z.ZodType>(definition: CopyingProcedure<Args>): CopyingProcedure<Args>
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
  gone?: AbortSignal,
): Promise<unknown> {
  const parsed = called.args.safeParse(input ?? {})
  if (!parsed.success) {
    const [problem] = parsed.error.issues
    throw new Refusal('البيانات المرسلة غير صالحة', {
      code: '22023',
      details: `${problem?.path.join('.')}: ${problem?.message}`,
    })
  }
  tellUnread(name, input, parsed.data)
  if (isOpen(called)) return database.platform((db) => called.run(db, parsed.data))
  if (!caller) throw new Refusal('انتهت الجلسة — أعد تسجيل الدخول', { status: 401, code: 'PGRST301' })
  if (!holds(caller, called.may)) throw forbidden()
  if ('copy' in called) {
    // Each shows by themselves that they may still ask.
    await database.read(caller, [], gone)
    return nextCopy(database, `${name} ${caller.storeId}`, caller.storeId, called)
  }
  const rights = called.rights ?? 'procedures'
  if ('run' in called && called.reads) {
    return database.as(caller, rights, (db) => called.run(db, parsed.data, caller), { gone })
  }
  const transaction: Transaction = (work, { once } = { once: false }) =>
    database.as(
      caller,
      rights,
      (db) =>
        once && idempotencyKey ? answerOnce(db, idempotencyKey, name, parsed.data, () => work(db)) : work(db),
      { books: called.books },
    )
  return 'steps' in called
    ? called.steps(transaction, parsed.data, caller)
    : transaction((db) => called.run(db, parsed.data, caller), { once: true })
}

const inTurn = fairLine(1, 1)
const awaited = new Map<string, Promise<Buffer<ArrayBuffer>>>()
/** After a copy its store waits twice as long as that took: tills that fetch together leave most of the server to others. */
const rests = new Map<string, Promise<void>>()

/** Whoever comes before a copy begins shares it. One that is under way may lack what they have just written. */
function nextCopy(
  database: Database,
  key: string,
  storeId: string,
  { copy }: CopyingProcedure<AnyArgs>,
): Promise<Buffer<ArrayBuffer>> {
  const known = awaited.get(key)
  if (known) return known
  const next = (rests.get(key) ?? Promise.resolve()).then(() =>
    inTurn(storeId, async () => {
      awaited.delete(key)
      const began = performance.now()
      const made = await copy((statements) => readJson(database, storeId, statements))
      const rest = sleep(2 * (performance.now() - began), undefined, { ref: false }).then(
        () => void rests.delete(key),
      )
      rests.set(key, rest)
      return made
    }),
  )
  awaited.set(key, next)
  return next
}

async function readJson(
  database: Database,
  storeId: string,
  statements: readonly string[],
): Promise<Buffer[][]> {
  const rows = statements.map((): Buffer[] => [])
  const readings = statements.map((text, place) => ({
    text,
    values: [],
    onRow: (bytes: Buffer) => void rows[place]?.push(bytes),
  }))
  await database.read(storeItself(storeId), readings)
  return rows
}

const told = new Set<string>()

/** An argument that nobody reads is a mistyped name more often than a harmless rest. */
function tellUnread(name: string, sent: unknown, read: unknown): void {
  for (const path of unreadNames(sent, read)) {
    const line = `${name} does not read ${path}`
    // Any caller can invent names: what is remembered has an end.
    if (told.has(line) || told.size >= 500) continue
    told.add(line)
    console.warn(line)
  }
}

function unreadNames(sent: unknown, read: unknown, above = ''): string[] {
  if (Array.isArray(sent) && Array.isArray(read)) return unreadNames(sent[0], read[0], above)
  if (!isRecord(sent) || !isRecord(read)) return []
  return Object.keys(sent)
    .slice(0, 100)
    .flatMap((key) =>
      key in read ? unreadNames(sent[key], read[key], `${above}${key}.`) : `${above}${key.slice(0, 60)}`,
    )
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The same key again answers what the person's first call answered and changes nothing. */
async function answerOnce<Answer>(
  db: Db,
  key: string,
  name: string,
  args: unknown,
  run: () => Promise<Answer>,
): Promise<Answer> {
  const sent = keyedHash('kept answers', JSON.stringify(args, withoutMoment))
  // The row is taken before the work, so that a second press waits for the first one's end.
  const taken = await db.row`
    insert into idempotent_answers (key, procedure, arguments) values (${key}, ${name}, ${sent})
    on conflict do nothing returning key`
  // Procedures that reach every store must say here whose answers they mean.
  if (!taken) {
    const first = await db.row<{ procedure: string; arguments: string; answer: Answer }>`
      select procedure, arguments, answer from idempotent_answers
       where tenant_id = app.store_id() and user_id = app.user_id() and key = ${key}`
    // Without arguments it was kept under a secret that is lost.
    if (first?.procedure !== name || (first.arguments && first.arguments !== sent)) {
      throw new Refusal('مفتاح العملية مستخدم لعملية أخرى', { status: 409, code: 'idempotency_key_reused' })
    }
    return first.answer
  }
  const answer = await run()
  // Nobody presses the same button again after a week.
  await db.rows`
    delete from idempotent_answers where (tenant_id, user_id, key) in
      (select tenant_id, user_id, key from idempotent_answers
        where tenant_id = app.store_id() and created_at < now() - interval '7 days' for update skip locked)`
  // The answer may hold numbers that the end of the transaction gives. The whole shop waits from here on.
  await db.end()
  const kept = answer instanceof JsonText ? answer.text : JSON.stringify(answer ?? null)
  await db.rows`
    update idempotent_answers set answer = ${kept}
     where tenant_id = app.store_id() and user_id = app.user_id() and key = ${key}`
  return answer
}

/**
 * Each try may write down the document at its own moment, and in the shift that its till has open by then. It also knows of the
 * tries before it.
 */
const ofEachTry = ['created_at', 'shift_id', 'p_till', 'believed']
const withoutMoment = (name: string, value: unknown) => (ofEachTry.includes(name) ? undefined : value)
