import type { ReactNode } from 'react'
import { NoticeBox } from '#src/ui/notice.tsx'

/** Says at the top of a statement whether its two sides agree. */
export const BalanceNotice = ({ balanced, children }: { balanced: boolean; children: ReactNode }) => (
  <NoticeBox tone={balanced ? 'success' : 'danger'} icon={balanced ? 'check_circle' : 'warning'}>
    {children}
  </NoticeBox>
)
