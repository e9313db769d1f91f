/*
 * Shows a dashboard card with three counts: warranties ending soon, those in force and open
 * claims. The outer component settles access and the inner one reads the settings and the report.
 * The alert days from the settings go into both the query and the label, so the number and its
 * caption speak of the same span.
 */
import { Link } from 'react-router'
import { useCanAccess } from '#src/access/use-access.ts'
import { StatTile } from '#src/domain/reports/blocks.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { classNames } from '#src/ui/class-names.ts'
import { QueryCard } from '#src/ui/query-card.tsx'
import { useWarrantyReport, useWarrantySettings } from '../use-warranty.ts'

/** The warranties as they stand now, whatever period the dashboard shows. */
export default function WarrantyDashboardCard(props: SlotProps<'dashboard.cards'>) {
  // The check stands outside the card because hooks can't be skipped: without access the inner
  // component never mounts, and its report is not requested.
  return useCanAccess('/warranty').allowed && <Warranties {...props} />
}

function Warranties({ ctx }: SlotProps<'dashboard.cards'>) {
  const { alertDays } = useWarrantySettings()
  return (
    <QueryCard
      title="الضمانات"
      action={
        <Link to="/warranty" className="touch-target font-bold text-accent-ink text-sm hover:underline">
          الاستعلام
        </Link>
      }
      query={useWarrantyReport(alertDays, 0)}
      failure="تعذّر تحميل الضمانات"
      className={classNames(ctx.compact && 'gap-1.5! p-3!')}
    >
      {({ active, expiring, claims }) => (
        <div className="grid grid-cols-3 gap-2">
          <StatTile
            icon="event_busy"
            label={`تنتهي خلال ${alertDays} يوماً`}
            value={expiring}
            tone={expiring > 0 ? 'warning' : 'muted'}
          />
          <StatTile icon="verified_user" label="ضمانات سارية" value={active} tone="success" />
          <StatTile icon="build" label="مطالبات مفتوحة" value={claims.open} />
        </div>
      )}
    </QueryCard>
  )
}
