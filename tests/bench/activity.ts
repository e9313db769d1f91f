/*
 * Measures the procedure `activity_search` as the owner of a new store calls it. The log is filled
 * by one insert and analyzed; then the searches run one after another, each seven times. What is
 * reported is the median time beside the number of hits, and some searches carry no aim because
 * they are only observed.
 */
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import { database, newStore } from '#tests/harness/store.ts'

const entryCount = 1_000_000

/** An owner searches years of the activity log. */
export async function bench() {
  const { id, owner } = await newStore()
  await database().platform(async (db) => {
    // The `true` limits this setting to the current transaction, so it belongs in the same
    // callback as the insert.
    await db.value`select set_config('vantu.store', ${id}, true)`
    // One in a hundred is a refund; the rest are sales of twenty cashiers over three years.
    await db.rows`
      insert into activity_log (action, details, user_name, user_id, ip, device_id, created_at)
      select case when n % 100 = 0 then 'refund_created' else 'sale_completed' end,
             case when n % 100 = 0 then 'RF-' else 'INV-' end || lpad(n::text, 7, '0') || ' — ' || n % 977 || '.5',
             'كاشير ' || n % 20, md5((n % 20)::text)::uuid, '192.168.1.' || n % 20, md5((n % 20)::text)::uuid,
             now() - n * interval '95 seconds'
        from generate_series(1, ${entryCount}::int) n`
  })
  // Without fresh statistics after so large an insert, the planner would choose its plans by
  // guesswork.
  await database().platform((db) => db.rows`analyze activity_log`)
  const search = async (args: ProcedureArgs['activity_search']) => {
    const times = []
    let found = 0
    for (let turn = 0; turn < 7; turn++) {
      const began = performance.now()
      const rows = (await owner.rpc('activity_search', { p_limit: 50, ...args })) as { total_count: number }[]
      times.push(performance.now() - began)
      found = rows[0]?.total_count ?? 0
    }
    // Sorted, the fourth of seven times is the median, so one slow first turn does not show.
    const middle = times.sort((one, other) => one - other)[3] ?? 0
    return `${middle.toFixed(0)} ms for ${found.toLocaleString('en')} hits`
  }
  // One entry in a hundred is a refund, so 'RF-' stands in 10,000 of them, the upper end of this
  // aim.
  const aim = 'under 100 ms for up to 10,000 hits'
  const place = 'in an activity log of 1,000,000 entries'
  return [
    { name: `a text ${place}`, value: await search({ p_search: 'RF-' }), aim },
    {
      name: `an action by its name ${place}`,
      value: await search({ p_search: 'مرتجع', p_search_actions: ['refund', 'refund_created'] }),
      aim,
    },
    { name: `one invoice ${place}`, value: await search({ p_search: 'INV-0012345' }), aim },
    { name: `what one cashier did ${place}`, value: await search({ p_user_id: await someCashier() }) },
    { name: `a text that every entry holds ${place}`, value: await search({ p_search: '192.168' }) },
    { name: `the newest page ${place}`, value: await search({}) },
  ]
}

/**
 * Must be derived as the insert derives `user_id`: the md5 of `n % 20` as text. Cashier 3 has
 * 50,000 entries.
 */
const someCashier = async () =>
  (await database().platform((db) => db.value<string>`select md5('3')::uuid`)) as string
