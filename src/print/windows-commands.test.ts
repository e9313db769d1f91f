import { expect, it } from 'vitest'
import { kioskLauncherCmd, printAgentInstallerCmd } from './windows-commands.ts'

it.each([
  ['https://pos.noor.example/', 'https://pos.noor.example'],
  ['https://noor.example" & del /q *.* & "', 'https://noor.example  del /q *.*  '],
  ['http://%PATH%.localhost:3000//', 'http://PATH.localhost:3000'],
])('lets no address add commands: %s', (origin, store) => {
  expect(kioskLauncherCmd(origin).split('\r\n')).toContain(`set "POS_URL=${store}/pos"`)
  expect(printAgentInstallerCmd(origin, 'ab')).toContain(`set "AGENT_URL=${store}/tools/`)
})

it('starts the agent where the till looks for it, for this store, now and at every logon', () => {
  const starts = printAgentInstallerCmd('https://pos.noor.example', 'ab')
    .split('\r\n')
    .filter((line) => line.includes('cmd /c node'))
  expect(starts).toHaveLength(2)
  for (const start of starts) {
    expect(start).toContain('--listen-port 19200 --trusted-origin https://pos.noor.example')
  }
})
