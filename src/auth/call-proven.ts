import { ApiError } from '#src/core/api-error.ts'

/** Asks the signed-in person for their password; false when they don't give it. */
export type AskPassword = () => Promise<boolean>

/** Makes a call that the service may refuse until its person has typed the password, and then makes it again. */
export async function callProven<Answer>(
  call: () => Promise<Answer>,
  askPassword?: AskPassword,
): Promise<Answer> {
  try {
    return await call()
  } catch (failure) {
    const wantsPassword = failure instanceof ApiError && failure.code === 'password_needed'
    if (!wantsPassword || !(await askPassword?.())) throw failure
    return call()
  }
}
