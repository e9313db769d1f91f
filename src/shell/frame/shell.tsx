import { Outlet, useNavigate } from 'react-router'
import { useBusinessName } from '#src/core/brand/business-name.ts'
import { LanguageSwitch } from '#src/core/language/language-switch.ts'
import { useAuth } from '#src/core/runtime.tsx'
import { teardownExtensions } from '#src/extensions/boot.ts'
import { IconButton } from '#src/ui/button.tsx'

/** The frame round every signed-in page. */
export function Shell() {
  const businessName = useBusinessName()
  const auth = useAuth()
  const navigate = useNavigate()

  async function signOut() {
    teardownExtensions()
    await auth.signOut()
    await navigate('/login', { replace: true })
  }

  return (
    <div className="flex min-h-dvh flex-col">
      <header className="flex h-14 items-center gap-2 border-border border-b bg-surface px-4">
        <p className="min-w-0 flex-1 truncate font-extrabold text-primary-ink">{businessName}</p>
        <LanguageSwitch />
        <IconButton icon="logout" title="تسجيل الخروج" onClick={() => void signOut()} />
      </header>
      <main className="flex-1 p-4">
        <Outlet />
      </main>
    </div>
  )
}
