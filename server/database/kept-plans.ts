import type pg from 'pg'

/** On one connection. Each takes a quarter of a megabyte of the database's memory. */
const most = 20

const kept = new WeakMap<pg.Client, Map<string, string>>()

/** The driver's own list of the statements that a connection knows, which its types leave out. */
interface Connection {
  parsedStatements: Record<string, string>
  close(message: { type: 'S'; name: string }): void
}

/**
 * The name under which this connection keeps the plan of what `key` stands for. Callers compose such statements, in ever
 * new shapes: the one that was left unused for longest makes room for the next.
 */
export function planName(client: pg.Client, key: string): string {
  const names = kept.get(client) ?? new Map<string, string>()
  kept.set(client, names)
  const name = names.get(key) ?? (names.size < most ? `kept ${names.size}` : freeOldest(client, names))
  // The last used stands last.
  names.delete(key)
  names.set(key, name)
  return name
}

function freeOldest(client: pg.Client, names: Map<string, string>): string {
  const [key = '', name = ''] = names.entries().next().value ?? []
  names.delete(key)
  const connection = client.connection as unknown as Connection
  delete connection.parsedStatements[name]
  connection.close({ type: 'S', name })
  return name
}
