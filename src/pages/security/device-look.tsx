/*
 * Turns a device record into what the security page shows of it: an icon tile, a status badge and
 * one line of description, with a small wrapper for figures. Nothing here fetches or keeps state.
 * The devices panel and the rename dialog both build on these pieces, so a device is described in
 * the same words in each.
 */
import type { ReactNode } from 'react'
import type { IconName } from '#src/core/icon-names.ts'
import { inLanguage } from '#src/core/language/language.ts'
import type { Device } from '#src/domain/devices/this-device.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { statusTable } from '#src/ui/status-table.ts'

const formFactorLabels: Readonly<Record<string, string>> = {
  phone: 'هاتف',
  tablet: 'تابلت',
  laptop: 'لابتوب',
  desktop: 'سطح مكتب',
}

/**
 * Not every surface need be listed: the devices panel falls back to the raw value for one that
 * isn't.
 */
export const deviceSurfaceLabels: Readonly<Record<string, string>> = {
  pos: 'الكاشير',
  portal: 'منطقة الإدارة',
  admin: 'لوحة الأدمن',
  other: 'أخرى',
}

const deviceStatuses = statusTable([
  { key: 'active', label: 'نشط', tone: 'success' },
  { key: 'idle', label: 'خامل' },
  { key: 'revoked', label: 'مُنهى', tone: 'danger' },
])

function deviceIcon(device: Device | null): IconName {
  // The surface wins over the form factor: a phone on the portal gets the storefront. A null
  // device falls through to the plain icon.
  if (device?.surface === 'portal') return 'storefront'
  return device?.form_factor === 'phone' || device?.form_factor === 'tablet' ? 'devices_other' : 'devices'
}

/** `Chrome · Windows · لابتوب · الإصدار 4.3.16`; empty for a device that said nothing of itself. */
export function deviceDescription(device: Device): string {
  const { browser, os, form_factor, standalone, app_version } = device
  // A missing fact or an unknown form factor is falsy and gets dropped by flatMap, so no stray
  // separator is left: a browser and a phone alone give two facts and one dot.
  return [
    browser?.trim(),
    os?.trim(),
    formFactorLabels[form_factor ?? ''],
    standalone && 'تطبيق مثبَّت',
    // Isolated, or the dots of the version would turn the line round.
    app_version && `الإصدار \u2066${app_version}\u2069`,
  ]
    .flatMap((fact) => (fact ? inLanguage(fact) : []))
    .join(' · ')
}

export const DeviceStatusBadge = ({ device }: { device: Device }) => (
  <Badge {...deviceStatuses.badge(device.status)} />
)

export function DeviceTile({ device, isLit }: { device: Device | null; isLit: boolean }) {
  return (
    <span
      className={classNames(
        'flex size-10 shrink-0 items-center justify-center rounded-lg',
        isLit ? 'bg-accent-light text-primary' : 'bg-surface-variant text-secondary',
      )}
    >
      <Icon name={deviceIcon(device)} />
    </span>
  )
}

/** An address or a moment within a sentence. */
export const Figure = ({ children }: { children: ReactNode }) => <span className="num">{children}</span>
