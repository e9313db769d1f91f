import { ApiError } from '#src/core/api-error.ts'
import { toast } from '#src/ui/toast.tsx'

/** An `onError` that repeats what the server said, and has words of its own for every other failure. */
export const showFailure =
  (otherwise: string) =>
  (error: unknown): void =>
    toast.error(error instanceof ApiError ? error : otherwise)
