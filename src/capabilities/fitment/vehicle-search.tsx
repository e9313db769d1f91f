/*
 * Finds parts for a vehicle and ties that vehicle to the cart. The form and the buttons of
 * registered customers both end in `choose`, which saves the vehicle, fills the fields and sets
 * what is searched. Three states stay apart: `fields` is being typed, `asked` is searched, and
 * `current` is what the invoice will name, so typing alone touches neither search nor cart. When
 * the noted vehicle changes elsewhere, useNotedVehicle brings fields and search into line with it.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect, useId, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { withEnglish } from '#src/core/language/language.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import type { SidePanelContext } from '#src/extensions/slots.ts'
import { Button } from '#src/ui/button.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { toast } from '#src/ui/toast.tsx'
import { loadFitmentVehicle, saveFitmentVehicle, useFitmentVehicle } from './current-vehicle.ts'
import { fitmentService } from './fitment-service.ts'
import { PartHits, usePartSearch } from './part-hits.tsx'
import { type CustomerVehicle, type FitmentVehicle, vehicleLabel, yearTyped } from './vehicles.ts'

/**
 * The inputs need texts, so "no vehicle" is four empty ones here, while `asked` and the saved
 * vehicle use null.
 */
const none: FitmentVehicle = { make: '', model: '', year: '', plate: '' }

export function VehicleSearch({ ctx }: { ctx: SidePanelContext }) {
  const api = useApi()
  const current = useFitmentVehicle()
  const [fields, setFields] = useState(() => loadFitmentVehicle() ?? none)
  // Whoever comes back from the products finds the parts of the vehicle that is chosen.
  const [asked, setAsked] = useState<FitmentVehicle | null>(loadFitmentVehicle)
  // With no vehicle asked for, the search gets null.
  const query = usePartSearch(asked && searchedBy(asked), (vehicle) => fitmentService.byVehicle(api, vehicle))

  // Fills the fields and the search together; null empties both. It doesn't save, so it also
  // serves for a vehicle that is already in the cart.
  const show = (vehicle: FitmentVehicle | null) => {
    setFields(vehicle ?? none)
    setAsked(vehicle)
  }
  const choose = useNotedVehicle(show)

  // Gives an input its value and its handler. The spread keeps the plate, which has no input in
  // this form, so it is saved along with the rest.
  const field = (key: 'make' | 'model' | 'year') => ({
    value: fields[key],
    onChange: ({ target }: { target: { value: string } }) =>
      setFields({ ...fields, [key]: key === 'year' ? yearTyped(target.value) : target.value }),
  })

  return (
    <div className="flex flex-col gap-3">
      <CustomerVehicles
        onChoose={(customerId, vehicle) => {
          // Choosing a registered vehicle also sets its owner as the customer.
          ctx.setCustomer(customerId)
          choose(vehicle)
        }}
      />
      <form
        className="grid grid-cols-[1fr_1fr_5rem] gap-2"
        onSubmit={(event) => {
          event.preventDefault()
          // A year alone is too little to search by, so nothing is saved or searched then.
          if (!fields.make.trim() && !fields.model.trim()) return toast.warning('أدخل الماركة أو الموديل')
          // Compares only what the search uses. Submitting Toyota, Corolla, 2015 twice gives equal
          // texts, so the query has nothing new to react to and is run again by hand below.
          const isSame = asked && JSON.stringify(searchedBy(asked)) === JSON.stringify(searchedBy(fields))
          choose(fields)
          if (isSame) void query.refetch()
        }}
      >
        <TextField label={withEnglish('الماركة', 'Make')} autoComplete="off" {...field('make')} />
        <TextField label="الموديل" autoComplete="off" {...field('model')} />
        <TextField ltr inputMode="numeric" label="السنة" autoComplete="off" {...field('year')} />
        <div className="col-span-full flex flex-wrap gap-2">
          <Button type="submit" variant="primary" icon="search" loading={query.isFetching} className="flex-1">
            القطع المتوافقة
          </Button>
          {(current || fields.make || fields.plate) && (
            <Button icon="close" title="إلغاء المركبة" onClick={() => choose(null)}>
              إلغاء
            </Button>
          )}
        </div>
      </form>
      {current && (
        <p className="flex items-center gap-2 rounded-lg bg-accent-light px-3 py-2 text-sm">
          <Icon name="directions_car" size={16} className="shrink-0 text-accent-ink" />
          <span className="shrink-0">تُوسم الفاتورة بـ:</span>
          <Name className="min-w-0 font-semibold">{vehicleLabel(current)}</Name>
        </p>
      )}
      <PartHits query={query} ctx={ctx} />
    </div>
  )
}

/** The plate finds no parts. */
const searchedBy = ({ make, model, year }: FitmentVehicle) => ({ make, model, year })

/**
 * Chooses the vehicle of this cart. When the cart leaves, or another one comes back, `show` gets the vehicle that is there
 * then.
 */
function useNotedVehicle(show: (vehicle: FitmentVehicle | null) => void) {
  // Selected as text because the store compares results by identity: equal contents then cause no
  // new render. No vehicle reads as "null".
  const noted = useStore(handoffStore, (state) => JSON.stringify(state.noted.fitment ?? null))
  // The noted vehicle that the screen already reflects, whether chosen here or taken from the
  // store.
  const own = useRef(noted)
  const latest = useRef(show)
  // Runs after each render and stands above the next effect, so that one calls the newest `show`
  // without listing it as a dependency.
  useEffect(() => {
    latest.current = show
  })
  useEffect(() => {
    // Equal means that the change was made here and is already shown. Otherwise the cart left or
    // was replaced, and its vehicle is loaded.
    if (noted === own.current) return
    own.current = noted
    latest.current(loadFitmentVehicle())
  }, [noted])
  return (vehicle: FitmentVehicle | null) => {
    saveFitmentVehicle(vehicle)
    // Read back from the store after saving, so that the text is exactly what the selector above
    // will give. Without it the effect would take this choice for one from elsewhere and show it a
    // second time.
    own.current = JSON.stringify(handoffStore.getState().noted.fitment ?? null)
    show(vehicle)
  }
}

interface CustomerVehiclesProps {
  onChoose: (customerId: string, vehicle: CustomerVehicle) => void
}

/**
 * Searches customers and offers their vehicles as buttons. The typed text is its own state and
 * doesn't touch the vehicle form.
 */
function CustomerVehicles({ onChoose }: CustomerVehiclesProps) {
  const api = useApi()
  const [text, setText] = useState('')
  // Each text has its own query, and an empty one asks nothing. While loading or after a failure
  // without data, `customers` is empty and no list appears. The network mode lets the query run
  // when the browser reports itself offline, and a failure isn't tried again.
  const { data: customers = [] } = useQuery({
    queryKey: queryKeys.list('customers', { vehicles: text }),
    queryFn: () => fitmentService.customersWithVehicles(api, text),
    enabled: text !== '',
    networkMode: 'always',
    retry: false,
  })
  const id = useId()
  return (
    <div className="flex flex-col gap-1.5">
      <label className="field-label" htmlFor={id}>
        مركبات عميل مسجَّل — بالاسم أو الهاتف أو اللوحة
      </label>
      <SearchInput id={id} value={text} onChange={setText} />
      {text !== '' && customers.length > 0 && (
        <ul className="max-h-64 divide-y divide-border overflow-y-auto rounded-lg border border-border">
          {customers.map((customer) => (
            <li key={customer.id} className="flex flex-col gap-1.5 px-3 py-2">
              <div className="flex min-w-0 items-center gap-2 text-sm">
                <Icon name="person" size={16} className="shrink-0 text-secondary" />
                <Name className="min-w-0 font-semibold">{customer.name}</Name>
                {customer.phone && (
                  <span className="num ms-auto text-secondary text-xs">{customer.phone}</span>
                )}
              </div>
              {customer.vehicles.length === 0 ? (
                <p className="text-hint text-xs">بلا مركبات مسجَّلة</p>
              ) : (
                <div className="flex flex-wrap gap-1.5">
                  {customer.vehicles.map((vehicle, place) => (
                    <Button
                      // biome-ignore lint/suspicious/noArrayIndexKey: two may be written alike
                      key={place}
                      size="sm"
                      icon="directions_car"
                      onClick={() => {
                        // An empty text closes the list, so the chosen vehicle's parts come into
                        // view.
                        setText('')
                        onChoose(customer.id, vehicle)
                      }}
                    >
                      <Name>{vehicleLabel(vehicle)}</Name>
                    </Button>
                  ))}
                </div>
              )}
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
