import type { Db } from '../../database/connection.ts'

/**
 * Tells whoever manages the store of a till that may book on wrong days: once a day for each person, whose name the text
 * begins with, however many of their documents arrive.
 */
export const tellOfClock = (db: Db, title: string, text: string) => db.rows`
  insert into merchant_notifications (kind, severity, title, body)
  select 'device_clock', 'warning', ${title}, ${text}
   where not exists (select from merchant_notifications where kind = 'device_clock' and title = ${title}
                        and starts_with(body, split_part(${text}, ': ', 1) || ': ') and created_at > app.now() - interval '1 day')`
