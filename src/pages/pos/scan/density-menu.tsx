/*
 * Draws a button that opens a menu of display sizes and stores the chosen one in the device
 * preferences. The presets supply the entries, the stored density decides which one is checked,
 * and the only state held here is whether the menu is open. A choice goes to the preferences and
 * closes the menu; the new density then comes back through the hook and moves the check mark.
 */
import { useRef, useState } from 'react'
import { type PosDensity, posDensityPresets, useDevicePrefs } from '#src/core/device-prefs.ts'
import { Button } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon, type IconProps } from '#src/ui/icon.tsx'
import { MenuItem, PopoverMenu } from '#src/ui/popover-menu.tsx'

/**
 * A full Record, so a density added to the type without an icon here fails to compile.
 */
const icons: Record<PosDensity, IconProps['name']> = {
  compact: 'checklist',
  comfortable: 'category',
  large: 'grid',
}

/** How large this device draws the catalogue and the cart. */
export function DensityMenu({ dense = false }: { dense?: boolean }) {
  const { density, setDensity } = useDevicePrefs()
  const [open, setOpen] = useState(false)
  const buttonRef = useRef<HTMLButtonElement>(null)
  return (
    <>
      <Button
        ref={buttonRef}
        icon="tune"
        title="حجم العرض"
        aria-label="حجم العرض"
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        className={dense ? 'h-10 w-9 px-0' : 'h-12 w-9 px-0'}
      />
      <PopoverMenu
        anchorRef={buttonRef}
        open={open}
        onClose={() => setOpen(false)}
        minWidth={160}
        aria-label="حجم العرض"
      >
        {posDensityPresets.map(({ id, label }) => (
          <MenuItem
            key={id}
            role="menuitemradio"
            aria-checked={id === density}
            onClick={() => {
              setDensity(id)
              setOpen(false)
            }}
            className={classNames(id === density && 'font-bold')}
          >
            <Icon name={icons[id]} size={16} />
            <span className="flex-1">{label}</span>
            {id === density && <Icon name="check" size={16} />}
          </MenuItem>
        ))}
      </PopoverMenu>
    </>
  )
}
