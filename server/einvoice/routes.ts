import { Hono } from 'hono'
import { z } from 'zod'
import { isAdmin } from '../caller.ts'
import { signedIn } from '../identity/sessions.ts'
import { type Identity, readBody } from '../identity/visit.ts'
import { forbidden, notFound } from '../refusal.ts'
import { type EInvoicing, issueDocument } from './issue.ts'
import { onboard } from './onboarding.ts'
import { sendPending } from './sender.ts'

/** A receipt waits two seconds for its QR code, the way there and back included; one that has it can print. */
const patience = { withCode: 300, withoutCode: 1500 }

const code = z.object({ otp: z.string().regex(/^\d{6}$/) })
const wanted = z.object({
  kind: z.enum(['sale', 'refund']),
  id: z.guid(),
  /** The refused document that a new one is to follow. */
  refused_id: z.guid().optional(),
})

/** What the tills and the settings ask of e-invoicing, to be mounted at `/auth/v1/zatca`. */
export function einvoiceRoutes(identity: Identity, einvoicing: EInvoicing): Hono {
  return new Hono()
    .post('/sign', async (c) => {
      const caller = await signedIn(identity, c)
      const { refused_id: refusedId, ...source } = await readBody(c, wanted)
      const issued = await issueDocument(einvoicing, caller, source, { patience, refusedId })
      if (!issued) throw notFound('المستند غير موجود أو غير مكتمل')
      return c.json(issued)
    })

    .post('/onboard', async (c) => {
      const caller = await signedIn(identity, c)
      if (!isAdmin(caller)) throw forbidden()
      return c.json(await onboard(einvoicing, caller, (await readBody(c, code)).otp))
    })

    .post('/retry', async (c) => {
      const caller = await signedIn(identity, c)
      if (!isAdmin(caller)) throw forbidden()
      return c.json(await sendPending(einvoicing, caller))
    })
}
