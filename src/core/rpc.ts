import { z } from 'zod'
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import type { ApiClient, ProcedureName } from './api-client.ts'
import { ApiError } from './api-error.ts'
import { validateRows } from './rows.ts'

export type RpcOptions = {
  signal?: AbortSignal
  /** For a posting whose arguments carry no identifier: made once per confirmed dialog. */
  idempotencyKey?: string
}

/**
 * A procedure that answers one record, alone or as the first of a list. A reply that does not fit the schema
 * fails with the message: `const openShift = rpcObject('open_shift', shift, 'رد غير متوقع …')`.
 */
export function rpcObject<Name extends ProcedureName, T>(
  procedure: Name,
  schema: z.ZodType<T>,
  unexpectedReply = 'رد غير متوقع من الخادم',
): (api: ApiClient, args?: ProcedureArgs[Name], options?: RpcOptions) => Promise<T> {
  return async (api, args, { signal, idempotencyKey } = {}) => {
    const reply = await api.rpc(procedure, args, signal, idempotencyKey)
    const parsed = schema.safeParse(Array.isArray(reply) ? reply[0] : reply)
    if (parsed.success) return parsed.data
    throw new ApiError(unexpectedReply, 500, 'bad_response', parsed.error.issues)
  }
}

/** A procedure that answers a list: the rows that fit the schema, none when the reply is no list. */
export function rpcRows<Name extends ProcedureName, T>(
  procedure: Name,
  schema: z.ZodType<T>,
): (api: ApiClient, args?: ProcedureArgs[Name], options?: RpcOptions) => Promise<T[]> {
  return async (api, args, { signal, idempotencyKey } = {}) => {
    const reply = await api.rpc(procedure, args, signal, idempotencyKey)
    return validateRows(schema, Array.isArray(reply) ? reply : [])
  }
}

/**
 * A list of figures that are added up: a row that does not fit fails the whole of it, for a sum without that row would
 * be wrong and nobody would see it. Empty when the reply is no list.
 */
export function rpcFigures<Name extends ProcedureName, T>(
  procedure: Name,
  schema: z.ZodType<T>,
): (api: ApiClient, args?: ProcedureArgs[Name]) => Promise<T[]> {
  return async (api, args) => {
    const reply = await api.rpc(procedure, args)
    const parsed = z.array(schema).safeParse(Array.isArray(reply) ? reply : [])
    if (parsed.success) return parsed.data
    throw new ApiError('رد غير متوقع من الخادم', 500, 'bad_response', parsed.error.issues)
  }
}
