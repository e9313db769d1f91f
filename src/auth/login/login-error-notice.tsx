import type { LoginErrorInfo, LoginErrorKind } from '#src/core/session-manager.ts'
import { Notice } from '#src/ui/notice.tsx'

/** These pass by themselves, or ask for one more step: nothing is wrong with the account. */
const passing: readonly LoginErrorKind[] = ['network', 'offline', 'mfa', 'mfa_expired']

export function LoginErrorNotice({ kind, message, hint }: LoginErrorInfo) {
  return (
    <Notice kind={passing.includes(kind) ? 'warning' : 'danger'} data-testid={`login-error-${kind}`}>
      <p className="font-semibold">{message}</p>
      {hint && <p className="mt-0.5 text-xs opacity-85">{hint}</p>}
    </Notice>
  )
}
