/*
 * Checks who needs a supervisor's approval, and how verifyPin treats PINs and answers. The fake
 * client answers ok with the string 'yes' at first, so a check for mere truthiness would let it
 * through.
 */
import { expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { parseTokenResponse } from '#src/core/session.ts'
import { tokenAnswer } from '#tests/sign-in-stand-in.ts'
import { needsSupervisorApproval, supervisorPinService } from './supervisor-pin.tsx'

// The row with a null role stands for nobody signed in, who is treated like a cashier.
it.each([
  ['1', 'owner', false],
  ['1', 'admin', false],
  ['1', 'manager', true],
  ['1', null, true],
  ['0', 'cashier', false],
])('with the setting %s, a %s needs approval: %s', (setting, role, needed) => {
  const session = role && parseTokenResponse(tokenAnswer({ id: 'sara', role }))
  expect(needsSupervisorApproval({ require_supervisor_pin: setting }, session || null)).toBe(needed)
})

it('asks the server only about PINs that can exist, and takes nothing but its yes for a yes', async () => {
  const rpc = vi.fn(async () => ({ ok: 'yes', supervisor_name: 'نورة' }) as unknown)
  const verify = (pin: string) =>
    supervisorPinService.verifyPin({ rpc } as unknown as ApiClient, pin, 'pos_refund')
  expect((await verify('123')).ok).toBe(false)
  expect((await verify('123456789')).ok).toBe(false)
  // Three and nine digits lie outside the range of 4 to 8, so both are refused before any call.
  expect(rpc).not.toHaveBeenCalled()

  // The Arabic digits and the space are sent as '1234', yet the answer 'yes' still counts as a
  // refusal.
  expect((await verify('١٢ ٣٤')).ok).toBe(false)
  expect(rpc).toHaveBeenCalledWith('verify_supervisor_pin', {
    p_pin: '1234',
    p_action: 'pos_refund',
    p_details: null,
  })
  rpc.mockResolvedValue({ ok: true, supervisor_name: 'نورة' })
  expect(await verify('1234')).toMatchObject({ ok: true, supervisor_name: 'نورة' })
})
