import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'

export const minPasswordLength = 8

/** The person's own new password. The service takes it soon after the old one was checked (`verifyPassword`). */
export async function updatePassword(api: ApiClient, jwt: string, password: string): Promise<void> {
  if (password.length < minPasswordLength) {
    throw new ApiError('كلمة المرور يجب أن تكون 8 أحرف على الأقل', 400, 'validation')
  }
  await api.auth('/user', { password }, { jwt, method: 'PUT' })
}
