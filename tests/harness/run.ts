import { startTestServer, type TestServer } from './server.ts'

/** Before all tests of a run, whichever runner they have: one server, which every worker finds here. */
export default async function startForRun(): Promise<() => Promise<void>> {
  const { stop, ...server } = await startTestServer()
  process.env.TEST_SERVER = JSON.stringify(server)
  return stop
}

export function testServer(): TestServer {
  if (!process.env.TEST_SERVER)
    throw new Error('Only service tests (*.service.test.ts) and journeys have a server.')
  return JSON.parse(process.env.TEST_SERVER)
}
