import type { Context } from 'hono'
import { Refusal } from '../refusal.ts'

/** The request's body; an empty one is an empty record. */
export async function readJson(c: Context): Promise<unknown> {
  const text = await c.req.text()
  if (!text) return {}
  try {
    return JSON.parse(text)
  } catch {
    throw new Refusal('البيانات المرسلة غير صالحة', { code: 'PGRST102' })
  }
}
