import type { ApiClient } from '#src/core/api-client.ts'
import type { Session } from '#src/core/session.ts'
import { toast } from '#src/ui/toast.tsx'
import { registerPasskey } from './passkeys.ts'

/** The end of a sign-in that was to link a fingerprint as well. Answers whether it is linked; never fails. */
export async function linkFingerprint(
  api: ApiClient,
  session: Session,
  tenantSlug: string,
): Promise<boolean> {
  try {
    await registerPasskey(api, session.accessToken, null, { session, tenantSlug })
    toast.success('تم تسجيل بصمتك بنجاح — يمكنك الدخول بلمسة واحدة من المرة القادمة')
    return true
  } catch (failure) {
    console.warn('The fingerprint was not linked', failure)
    toast.warning('تم تسجيل دخولك — لم يكتمل ربط البصمة، يمكنك تفعيلها من الشريط العلوي أو الأمان')
    return false
  }
}
