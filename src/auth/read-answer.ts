import type { z } from 'zod'
import { ApiError } from '#src/core/api-error.ts'

/** An answer of the sign-in service, checked. */
export function readAnswer<T>(schema: z.ZodType<T>, answer: unknown): T {
  const parsed = schema.safeParse(answer)
  if (!parsed.success) throw new ApiError('رد غير متوقع من خادم الدخول', 500, 'bad_response')
  return parsed.data
}
