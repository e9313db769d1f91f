import { type ComponentType, lazy } from 'react'

type Module = { RosterView: ComponentType<{ view: 'roster' | 'compliance' }> }

// The weekly roster belongs to the staff screens. Where they are not part of the application, the page is its drawers.
const [load] = Object.values(import.meta.glob<Module>('../../domain/workforce/roster-view.tsx'))

export const RosterView = load && lazy(async () => ({ default: (await load()).RosterView }))
