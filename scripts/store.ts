import { parseArgs } from 'node:util'
import type { Database } from '#server/database/connection.ts'
import { readyDatabase } from '#server/database/ready.ts'
import { openDeletionRequests, resetPassword } from '#server/identity/accounts.ts'
import { supportPreview } from '#server/identity/links.ts'
import { openServerSecret } from '#server/identity/secret.ts'
import { createStore, drawPassword } from '#server/seed/stores.ts'
import { readSettings } from '#server/settings.ts'
import { businessTypes } from '#src/access/business-types.ts'
import { countryTable } from '#src/core/countries.ts'

const help = `npm run store -- new --name "بقالة النور" --slug alnoor --owner owner@example.com
    makes a store and its owner, and shows the owner's password once
    --type grocery         the business type (below); otherwise general
    --country SA           the country (below); otherwise SA
    --owner-name "سارة"     how the owner is called
    --link                 the owner's address may have an account already, which then opens this store too
npm run store -- list
    lists the stores and their owners
npm run store -- password owner@example.com
    draws a new password for an account, takes away its authenticator app, and ends its sessions
npm run store -- requests
    lists the open requests to close a store's account
npm run store -- preview alnoor "Noura, support"
    makes the end of a link that shows the store as its owner sees it, for an hour, without changing anything
npm run store -- history demo --days 60 --sales 40
    for developers: fills a store that has products but no documents with weeks of trade, so that lists and reports show life

It works beside a running server, and without one. DATA_FOLDER and DATABASE_URL mean what they mean to npm start.

Business types: ${businessTypes.map(({ id }) => id).join(', ')}
Countries: ${countryTable.map(({ code }) => code).join(', ')}`

const commands: Record<string, (database: Database, words: string[]) => Promise<string>> = {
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
    const { values } = parseArgs({ args: words, options })
    const { name, slug, owner } = values
    if (!name || !slug || !owner) throw new Error('A store needs --name, --slug and --owner.')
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
    const password = store.password ?? 'the one this account already has'
    return `Store "${name}" is ready at the address ${slug}.<your domain>, here http://${slug}.localhost:<port>\n  ${owner}\n  password: ${password}`
  },

  async list(database) {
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
    const keys = await resetPassword(database, email, password)
    if (keys === null) {
      throw new Error(`No account has the address "${email}". npm run store -- list shows the owners.`)
    }
    const left = keys
      ? `\n  Passkeys and fingerprints that still open it: ${keys}. Their owner removes lost ones on the page «الأمان».`
      : ''
    return `${email}\n  new password: ${password}${left}`
  },

  async requests(database) {
    const requests = await openDeletionRequests(database)
    const lines = requests.map(
      ({ created_at, slug, name, email, reason }) =>
        // What people typed must not steer the terminal.
        `${created_at.slice(0, 10)}  ${slug}  ${name}  ${email}\n  ${(reason ?? '—').replace(/\p{C}+/gu, ' ')}`,
    )
    return lines.join('\n') || 'No open request.'
  },

  async history(database, words) {
    const text = { type: 'string' } as const
    const { values, positionals } = parseArgs({
      args: words,
      options: { days: text, sales: text },
      allowPositionals: true,
    })
    const { writeHistory } = await import('#server/seed/history.ts')
    const options = { days: Number(values.days ?? 60), salesADay: Number(values.sales ?? 40) }
    return `${await writeHistory(database, positionals[0] ?? '', options)} sales, and what goes with them.`
  },

  async preview(database, [slug = '', supporter = '']) {
    if (!supporter)
      throw new Error('Say which store, and who looks at it: the store sees that in its activity log.')
    return `Add this to the store's address:\n${await supportPreview(database, slug, supporter)}`
  },
}

const [name = 'help', ...words] = process.argv.slice(2)
const command = Object.hasOwn(commands, name) ? commands[name] : undefined
const settings = readSettings([], process.env)
if (!command || settings === 'help') {
  console.log(help)
} else {
  try {
    const { database, close } = await readyDatabase(settings, {
      onLost(error) {
        throw error
      },
    })
    try {
      openServerSecret(settings.dataFolder)
      console.log(await command(database, words))
    } finally {
      await close()
    }
  } catch (error) {
    const { code, message } = error as Error & { code?: string }
    console.error(code === '23505' ? 'There is a store with this --slug already.' : message)
    process.exitCode = 1
  }
}
