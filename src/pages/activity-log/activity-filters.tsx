/*
 * Draws the three selects that narrow the activity log by user, action and device. The chosen
 * values live with the caller: each select reads its value from the filters and reports a change
 * through onFilter under the same key. Staff and devices are fetched here, while the actions with
 * their counts are handed in.
 */
import { useQuery } from '@tanstack/react-query'
import type { DateRange } from '#src/core/date-presets.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type ActivityGroup, shownActivityAction } from '#src/domain/activity/activity-actions.ts'
import type { ActivityActionCount } from '#src/domain/activity/activity-log.ts'
import { useCanManageDevices, useStoreDevices } from '#src/domain/devices/store-devices.ts'
import { deviceDisplayName } from '#src/domain/devices/this-device.ts'
import { Card } from '#src/ui/card.tsx'
import { SelectField } from '#src/ui/fields.tsx'

export type ActivityLogFilters = {
  group: ActivityGroup
  range: DateRange
  userId: string
  /** One action alone, in place of the group. */
  action: string
  deviceId: string
}

export interface ActivityFiltersProps {
  filters: ActivityLogFilters
  onFilter: (key: 'userId' | 'action' | 'deviceId', value: string) => void
  /** What has happened in the store, and how often. */
  actions: readonly ActivityActionCount[]
}

/**
 * Mirrors the columns asked for in the staff query. The cast there is not checked at run time, so
 * the two must be changed together.
 */
type Person = { user_id: string; display_name: string | null; is_active: boolean }

export function ActivityFilters({ filters, onFilter, actions }: ActivityFiltersProps) {
  const api = useApi()
  const people = useQuery({
    queryKey: ['staff', 'activity-filter'],
    queryFn: async () => {
      const wanted = { select: 'user_id,display_name,is_active', order: 'display_name.asc' }
      return (await api.select('staff', wanted)) as Person[]
    },
    staleTime: 300_000,
  }).data
  // Whoever may not manage devices sees the select disabled, with a placeholder saying whose list
  // it is. The same flag goes to useStoreDevices.
  const mayChooseDevice = useCanManageDevices()
  const devices = useStoreDevices(mayChooseDevice).data?.devices

  // Ties a select to one filter: the key that reads the value is also the one reported on change,
  // so a field cannot write to another's filter.
  const chosen = (key: 'userId' | 'action' | 'deviceId') => ({
    value: filters[key],
    onChange: (event: { target: { value: string } }) => onFilter(key, event.target.value),
  })
  // Staff who are no longer active stay in the list, marked as such, so their past entries can
  // still be looked up. A person without a display name is listed by id. Lists that have not
  // arrived yet count as empty.
  return (
    <Card className="grid gap-3 p-3 sm:grid-cols-3">
      <SelectField
        {...chosen('userId')}
        label="المستخدم"
        names
        placeholder="كل المستخدمين"
        options={(people ?? []).map(({ user_id, display_name, is_active }) => ({
          value: user_id,
          label: `${display_name || user_id}${is_active ? '' : ` (${withEnglish('معطَّل', 'disabled')})`}`,
        }))}
      />
      <SelectField
        {...chosen('action')}
        label="الإجراء"
        placeholder="حسب التصنيف أعلاه"
        options={actions.map(({ action, cnt }) => ({
          value: action,
          label: `${shownActivityAction(action)} (${cnt})`,
        }))}
      />
      <SelectField
        {...chosen('deviceId')}
        label="الجهاز"
        names
        disabled={!mayChooseDevice}
        placeholder={mayChooseDevice ? 'كل الأجهزة' : 'قائمة الأجهزة للمالك/مدير النظام'}
        options={(devices ?? []).map((device) => ({
          value: device.id,
          label: `${deviceDisplayName(device)}${device.is_current ? ` (${withEnglish('هذا الجهاز', 'this device')})` : ''}`,
        }))}
      />
    </Card>
  )
}
