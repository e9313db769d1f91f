/*
 * Writes 100,000 parts with vehicles and part numbers in one statement, then times five searches
 * as the shop's owner. Each search runs once beforehand to count its hits, which go into the row's
 * name, so that a fast answer that found nothing is noticed. What the searches should find follows
 * from the arithmetic in fill.
 */
import { callerOf } from '#server/seed/history.ts'
import { median } from '#tests/harness/median.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'

const parts = 100_000

/** How long a customer waits at the counter of a shop with 100,000 parts for the first 100 that fit. */
export async function bench() {
  const shop = await newStore({ type: 'spare_parts' })
  const filled = await fill(shop)
  // Answers a function rather than a result, so that the same question can be asked again for each
  // measurement.
  const vehicle =
    (p_make: string | null, p_model: string | null, p_year: number | null = null) =>
    () =>
      shop.owner.rpc('products_by_fitment', { p_make, p_model, p_year })
  const number = (p_q: string) => () => shop.owner.rpc('products_by_part_number', { p_q })
  // Make 3 belongs to the parts whose number ends in 2 or 3, hence 20,000. With model 7 it leaves
  // two in 400, hence 500. The last text differs from the stored OEM-0077777-X in case and
  // separators.
  const asked: [string, () => Promise<unknown>][] = [
    ['a make that a fifth of them fit', vehicle('make 3', null)],
    ['one model and year', vehicle('make 3', 'model 7', 2012)],
    ['a year that hardly any part of the make fits', vehicle('make 3', null, 1971)],
    ['the beginning of all numbers', number('OEM')],
    ['a whole number', number('oem 0077777 x')],
  ]
  const rows = []
  for (const [name, ask] of asked) {
    const hits = ((await ask()) as unknown[]).length
    const time = await median(25, ask)
    rows.push({
      name: `parts by ${name} (${hits} found)`,
      value: `${time.toFixed(1)} ms`,
      aim: 'under 20 ms',
    })
  }
  return [
    { name: `— ${parts.toLocaleString('en')} parts, written in ${filled.toFixed(0)} s —`, value: '' },
    ...rows,
  ]
}

/** Each fits two vehicles and has two numbers; every third is sold out. Answers the seconds that it took. */
async function fill(shop: TestStore): Promise<number> {
  const [owner] = (await shop.owner.select('staff', {})) as unknown as Parameters<typeof callerOf>[1][]
  if (!owner) throw new Error('The shop has nobody.')
  const start = performance.now()
  // Part 73 fits make 3 and make 4, both as model 7 (73 / 10 % 40) from 2010 to 2015, and has the
  // numbers OEM-0000073-X and ALT 73.
  await database().as(callerOf(shop.id, owner, new Date()), 'procedures', (db) =>
    db.query(
      `insert into products (name, barcode, sell_price, stock_qty, attrs)
       select 'قطعة رقم ' || n, (6280000000000 + n)::text, n % 90 + 10, n % 3, jsonb_build_object(
                'oem_numbers', jsonb_build_array('OEM-' || lpad(n::text, 7, '0') || '-X', 'ALT ' || n),
                'fitment', (select jsonb_agg(jsonb_build_object('make', 'make ' || (n + other) % 10, 'model', 'model ' || n / 10 % 40,
                              'year_from', case when n % 5000 = 0 then '1970' else '2010' end, 'year_to', '2015', 'engine', ''))
                              from generate_series(0, 1) other))
         from generate_series(1, $1::int) n`,
      [parts],
    ),
  )
  return (performance.now() - start) / 1000
}
