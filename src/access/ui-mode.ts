/*
 * Keeps the choice between the simple and the full interface in a store that starts from the
 * record saved on the device.
 */
import { z } from 'zod'
import { create } from 'zustand'
import { deviceRecord } from '#src/core/device-record.ts'
import type { UiMode } from './modes.ts'

const saved = deviceRecord<{ uiMode: UiMode }>(
  'vantu_pos_ui_mode',
  z.object({ uiMode: z.enum(['simple', 'full']) }),
  { uiMode: 'simple' },
)

type UiModeState = {
  uiMode: UiMode
  setUiMode: (uiMode: UiMode) => void
  toggleUiMode: () => UiMode
}

/** The interface mode of this device. */
export const uiModeStore = create<UiModeState>((set, get) => ({
  uiMode: saved.read().uiMode,
  // Writes the record as well as the store, so the choice outlives a reload.
  setUiMode: (uiMode) => {
    saved.write({ uiMode })
    set({ uiMode })
  },
  toggleUiMode: () => {
    const uiMode = get().uiMode === 'simple' ? 'full' : 'simple'
    get().setUiMode(uiMode)
    return uiMode
  },
}))
