/*
 * Shows on the dashboard what doctors have brought in today: the sum, the number of invoices and
 * the leading doctors. The figures come from one query that repeats every minute, and QueryCard
 * hands the loaded rows to the function inside it, where the sums are made. The dashboard's
 * context affects nothing but the spacing of the card.
 */
import { useQuery } from '@tanstack/react-query'
import { Link } from 'react-router'
import { useCanAccess } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Name } from '#src/ui/name.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import { todayRevenueByDoctor } from '../doctors.ts'

/** What today's invoices with a doctor come to, whatever period the dashboard shows. */
export default function DoctorsTodayCard({ ctx }: SlotProps<'dashboard.cards'>) {
  const api = useApi()
  const money = useMoney()
  // Without access to the doctors page the card still shows its figures, just not the link.
  const canOpen = useCanAccess('/doctors').allowed
  // The key carries the same name and empty parameters as the call, so refreshing that key reaches
  // this card.
  const query = useQuery({
    queryKey: queryKeys.rpc('doctors_today', {}),
    queryFn: () => todayRevenueByDoctor(api, {}),
    refetchInterval: 60_000,
  })
  return (
    <QueryCard
      title="إيراد الأطباء اليوم"
      action={
        canOpen && (
          <Link to="/doctors" className="touch-target font-bold text-accent-ink text-sm hover:underline">
            الأطباء
          </Link>
        )
      }
      query={query}
      failure="تعذّر تحميل إيراد الأطباء"
      className={classNames(ctx.compact && 'gap-1.5! p-3!')}
    >
      {(doctors) => {
        // The sums run over all rows, while names are shown for three at most: with five doctors
        // the total covers all five. The rows come highest first, so those three are the leading
        // ones.
        const invoices = doctors.reduce((sum, doctor) => sum + doctor.invoices, 0)
        return (
          <>
            <div>
              <b className="num block w-fit text-xl">
                {money.format(doctors.reduce((sum, { total }) => sum + total, 0))}
              </b>
              <span className="text-secondary text-xs">
                {doctors.length > 0 ? `${invoices} فاتورة بطبيب` : 'لا فواتير بطبيب اليوم'}
              </span>
            </div>
            {doctors.slice(0, 3).map(({ doctor_id, doctor_name, total }) => (
              <div key={doctor_id} className="flex items-baseline gap-3 text-sm">
                <span className="flex min-w-0 flex-1">
                  <Name>{doctor_name || 'طبيب'}</Name>
                </span>
                <span className="num">{money.format(total)}</span>
              </div>
            ))}
          </>
        )
      }}
    </QueryCard>
  )
}
