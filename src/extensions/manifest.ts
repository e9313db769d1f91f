import type { ComponentType } from 'react'
import type { FeatureFlag } from '#src/access/features.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import type { IconName } from '#src/core/icon-names.ts'
import type { Session } from '#src/core/session.ts'
import type { TenantInfo } from '#src/core/tenant.ts'
import type { ReceiptFunction } from './receipt-contribution.ts'
import type { SlotName, SlotProps } from './slots.ts'

/** Loads a part of an extension when it is first needed. */
export type ModuleLoader<Offered> = () => Promise<{ default: Offered }>

/** An entry that an extension adds to a menu. */
export type NavEntry = {
  system: 'retail' | 'accounting' | 'employees'
  /** The label of the menu group. */
  group: string
  label: string
  path: string
  icon: IconName
  /** The path of the entry in front of which this one stands. */
  before?: string
  /** Also on the system's shortcut rail. */
  quick?: boolean
}

/** Given to an extension that has work of its own to start. */
export type ExtensionStart = {
  api: ApiClient
  tenant: TenantInfo | null
  session: Session | null
  log: (text: string) => void
}

export type ExtensionManifest = {
  key: string
  name: string
  description: string
  icon: IconName
  /** What works without a connection, told to people; nothing acts on it. */
  offline: { mode: 'none' | 'partial'; note: string }
  routes: Readonly<Record<string, ModuleLoader<ComponentType>>>
  nav: readonly NavEntry[]
  slots: { readonly [Name in SlotName]?: ModuleLoader<ComponentType<SlotProps<Name>>> }
  receipt?: ModuleLoader<ReceiptFunction>
  setup?: (start: ExtensionStart) => void | Promise<void>
  teardown?: () => void | Promise<void>
}

export type AddonManifest = ExtensionManifest

export type CapabilityManifest = ExtensionManifest & {
  /** The switch in the store's features that turns it on. */
  flag: FeatureFlag
  /** Switches of other capabilities without which it stays off. */
  requires: readonly FeatureFlag[]
  /** Its own words for things; declared, and applied by nobody. */
  labels?: Readonly<Record<string, string>>
}
