/*
 * Runs one administrative command on the stores' database: the first word picks an entry from a
 * table, and the rest are its arguments. A known command gets an opened database, does its work
 * and returns a string, which is printed at the end; failures are thrown and end as one message
 * with exit code 1. Except when the secret itself is being replaced, the server's secret is opened
 * before the command runs. Help is printed without touching the database.
 */
import { once } from 'node:events'
import { createInterface } from 'node:readline/promises'
import { parseArgs } from 'node:util'
import type { Database } from '#server/database/connection.ts'
import { readyDatabase } from '#server/database/ready.ts'
import { openDeletionRequests, resetPassword } from '#server/identity/accounts.ts'
import { closeStore, findStore } from '#server/identity/close-store.ts'
import { knowsSecret, openKnownSecret, sealedValues, takeNewSecret } from '#server/identity/known-secret.ts'
import { supportPreview } from '#server/identity/links.ts'
import { createStore, drawPassword } from '#server/seed/stores.ts'
import { readSettings, type Settings } from '#server/settings.ts'
import { businessTypes } from '#src/access/business-types.ts'
import { countryTable } from '#src/core/countries.ts'

const help = `npm run store -- new --name "بقالة النور" --slug alnoor --owner owner@example.com
    makes a store and its owner, and shows the owner's password once
    --type grocery         the business type (below); otherwise general
    --country SA           the country (below); otherwise SA
    --owner-name "سارة"     how the owner is called
    --link                 the owner's address may own a store already: the same account then opens this one too
npm run store -- list
    lists the stores and their owners
npm run store -- password owner@example.com
    draws a new password for an address, in all stores that know it, and takes away all else that opened its accounts:
    authenticator apps, passkeys, fingerprints and open sessions
npm run store -- requests
    lists the open requests to close a store's account
npm run store -- close alnoor
    deletes a store with all its data and the accounts that no other store knows, after its name was typed again
npm run store -- new-secret
    for when the server's secret is lost: makes the one at hand the right one, and takes away what only the old one opened
npm run store -- preview alnoor "Noura, support"
    makes the end of a link that shows the store as its owner sees it, for an hour, without changing anything
npm run store -- history demo --days 60 --sales 40
    for developers: fills a store that has products but no documents with weeks of trade, so that lists and reports show life

It works beside a running server, and without one. DATA_FOLDER, DATABASE_URL and SERVER_SECRET must be those of the server.

Business types: ${businessTypes.map(({ id }) => id).join(', ')}
Countries: ${countryTable.map(({ code }) => code).join(', ')}`

/** What people typed must not steer the terminal. */
const plain = (text: string) => text.replace(/\p{C}+/gu, ' ')

/** What is typed at the keyboard; nothing when nobody sits there. */
async function ask(question: string): Promise<string> {
  const keyboard = createInterface({ input: process.stdin, output: process.stdout })
  // If the input ends before an answer, the question alone would stay pending. The close event
  // then answers with an empty string, which is not the "yes" or the typed slug that the callers
  // wait for.
  const answer = await Promise.race([keyboard.question(question), once(keyboard, 'close').then(() => '')])
  keyboard.close()
  return answer.trim()
}

/**
 * Gets the words after the command's name. What it returns is printed as the result; to fail, it
 * throws, which also sets the exit code.
 */
type Command = (database: Database, words: string[], dataFolder: string) => Promise<string>

const commands: Record<string, Command> = {
  async new(database, words) {
    const text = { type: 'string' } as const
    const options = {
      name: text,
      slug: text,
      owner: text,
      type: text,
      country: text,
      'owner-name': text,
      link: { type: 'boolean' },
    } as const
    // Unknown options and stray words are refused. A name of two words without quotes therefore
    // stops here, instead of making a store with half its name.
    const { values } = parseArgs({ args: words, options })
    const { name, slug, owner } = values
    if (!name || !slug || !owner) throw new Error('A store needs --name, --slug and --owner.')
    // The slug becomes a part of the host name, where a label holds at most 63 characters: one
    // letter or digit, then up to 62 more characters. "alnoor-2" passes, "-alnoor" and "Alnoor" do
    // not.
    if (!/^[a-z0-9][a-z0-9-]{0,62}$/.test(slug)) {
      throw new Error('--slug names the store in its address: small Latin letters, digits and hyphens.')
    }
    if (!/^\S+@\S+$/.test(owner)) throw new Error('--owner is the e-mail address the owner signs in with.')
    const store = await createStore(database, {
      name,
      slug,
      businessType: values.type,
      country: values.country,
      owner: { email: owner, name: values['owner-name'] ?? name, link: values.link ?? false },
    })
    // Without a password in the result the owner's account existed before, so there is no new one
    // to show.
    const password = store.password ?? 'the one this account already has'
    return `Store "${name}" is ready at the address ${slug}.<your domain>, here http://${slug}.localhost:<port>\n  ${owner}\n  password: ${password}`
  },

  async list(database) {
    // The role is part of the join condition. In a where clause it would drop the stores that have
    // no owner. Several owners of one store are joined into one line.
    const stores = await database.platform(
      (db) => db.rows<{ slug: string; name: string; business_type: string; owners: string }>`
        select slug, s.name, business_type, string_agg(m.email, ', ') as owners
          from stores s left join staff m on m.tenant_id = s.id and m.role = 'owner'
         group by s.id order by s.created_at`,
    )
    const lines = stores.map(
      (store) => `${store.slug}  ${store.name}  (${store.business_type})  ${store.owners}`,
    )
    return lines.join('\n') || 'No store yet.'
  },

  async password(database, [email = '']) {
    const password = drawPassword()
    // The new password is shown only after the reset has found an account; otherwise the drawn one
    // is discarded with the error.
    const taken = await resetPassword(database, email, password)
    if (!taken) {
      throw new Error(`No account has the address "${email}". npm run store -- list shows the owners.`)
    }
    const { apps, keys } = taken
    // A count of zero leaves false in the list, which is filtered out below: two apps and no keys
    // read "2 authenticator apps" without a trailing comma.
    const gone = [apps > 0 && `${apps} authenticator apps`, keys > 0 && `${keys} passkeys and fingerprints`]
    const note = apps + keys > 0 ? `\n  taken away with the old one: ${gone.filter(Boolean).join(', ')}` : ''
    return `${email}\n  new password: ${password}${note}`
  },

  async requests(database) {
    const requests = await openDeletionRequests(database)
    // Name and reason are free text, so they go through plain before they reach the terminal. The
    // first ten characters of the time are its date.
    const lines = requests.map(
      ({ created_at, slug, name, email, reason }) =>
        `${created_at.slice(0, 10)}  ${slug}  ${plain(name)}  ${email}\n  ${plain(reason ?? '—')}`,
    )
    return lines.join('\n') || 'No open request.'
  },

  async close(database, [slug = '']) {
    const store = await findStore(database, slug)
    if (!store) throw new Error(`No store has the address "${slug}". npm run store -- list shows them.`)
    console.log(`"${plain(store.name)}" goes for good, with its ${store.sales} sales and everything else.`)
    // The name and the number of sales are shown before this question, so that a wrong slug can be
    // noticed. Anything but the exact slug ends the command before closeStore is called.
    if ((await ask(`To delete it, type ${slug} again: `)) !== slug) return 'Nothing was deleted.'
    const accounts = await closeStore(database, store.id)
    return `It is deleted, with the accounts that no other store knows (${accounts}). Earlier copies of the database still hold it.`
  },

  async 'new-secret'(database, _words, dataFolder) {
    // Comes first so that running the command with the right secret changes nothing and asks
    // nothing.
    if (await knowsSecret(database, dataFolder))
      return 'The secret at hand is the right one: nothing is lost.'
    // Counts that are not there read as zero, so the warning below can still be written.
    const { stores = 0, apps = 0, pins = 0 } = (await sealedValues(database)) ?? {}
    console.log(
      `What only the lost secret opened goes: e-invoicing of ${stores} stores, ${apps} authenticator apps, ${pins} PINs.
The pages ask for each anew. Whoever still finds the old secret should put it back instead. No server may run meanwhile.`,
    )
    if ((await ask('To go on, type yes: ')) !== 'yes') return 'Nothing was changed.'
    // Reached only after the typed "yes": this is the step that gives up what the old secret had
    // sealed.
    await takeNewSecret(database, dataFolder)
    return 'The secret at hand is now the right one. Keep a copy of it.'
  },

  async history(database, words) {
    const text = { type: 'string' } as const
    const { values, positionals } = parseArgs({
      args: words,
      options: { days: text, sales: text },
      allowPositionals: true,
    })
    // Loaded here so that the other commands do not load the code that invents trade.
    const { writeHistory } = await import('#server/seed/history.ts')
    // Options arrive as strings and are turned into numbers; without them it is 60 days with 40
    // sales each.
    const options = { days: Number(values.days ?? 60), salesADay: Number(values.sales ?? 40) }
    return `${await writeHistory(database, positionals[0] ?? '', options)} sales, and what goes with them.`
  },

  async preview(database, [slug = '', supporter = '']) {
    // The name is required because the visit is recorded under it for the store to read.
    if (!supporter)
      throw new Error('Say which store, and who looks at it: the store sees that in its activity log.')
    return `Add this to the store's address:\n${await supportPreview(database, slug, supporter)}`
  },
}

const [name = 'help', ...words] = process.argv.slice(2)
/**
 * Looks at the table's own entries only. A word such as "toString" would otherwise find a function
 * inherited from Object and be run as a command.
 */
const command = Object.hasOwn(commands, name) ? commands[name] : undefined
try {
  // Gets an empty list of arguments, so the words of this command are not read as settings of the
  // server.
  const settings = readSettings([], process.env)
  if (!command && name !== 'help') throw new Error(`There is no command "${name}". npm run store shows them.`)
  // An unknown name has already thrown, so a missing command here means help. Testing for 'help'
  // also leaves real settings for carryOut.
  if (!command || settings === 'help') console.log(help)
  else await carryOut(command, settings)
} catch (error) {
  const { code, message } = error as Error & { code?: string }
  // 23505 is PostgreSQL's code for a broken unique constraint, which is reported here as a slug
  // already in use.
  console.error(code === '23505' ? 'There is a store with this --slug already.' : message)
  // Sets the code without ending the process at once, so pending output can still be written.
  process.exitCode = 1
}

async function carryOut(command: Command, settings: Settings): Promise<void> {
  const isNewSecret = name === 'new-secret'
  // Only "new" may make a database. With a wrong DATA_FOLDER, the other commands thus do not start
  // an empty one and report on that.
  const { database, isNew, close } = await readyDatabase(settings, {
    mayMake: name === 'new',
    ...(isNewSecret && { taken: 'The server runs: stop it first.' }),
    onLost(error) {
      throw error
    },
  })
  try {
    // Skipped for new-secret, whose purpose is to work when the secret at hand is not the one the
    // database knows.
    if (!isNewSecret) await openKnownSecret(database, settings)
    console.log(await command(database, words, settings.dataFolder))
    const place = settings.databaseUrl ? 'where DATABASE_URL leads' : `in ${settings.dataFolder}`
    if (isNew) console.log(`It is in a new database, ${place}.`)
  } finally {
    // Also runs when the command throws, so the database is closed before the error is printed.
    await close()
  }
}
