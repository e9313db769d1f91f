import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'

const services = ['{src,server,tests}/**/*.service.test.ts']
const upgrade = ['tests/upgrade/**/*.test.ts']

export default defineConfig({
  plugins: [react({ jsxImportSource: '#jsx' })],
  test: {
    // A busy machine is slower, not wrong.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    // A till stands in the time zone of its store: elsewhere its days are others for some hours.
    env: { TZ: 'Asia/Riyadh' },
    projects: [
      {
        extends: true,
        test: {
          name: 'rules',
          include: ['{src,server,tests,print-agent}/**/*.test.{ts,tsx}'],
          exclude: [...services, ...upgrade],
        },
      },
      {
        extends: true,
        test: {
          name: 'services',
          include: services,
          globalSetup: 'tests/harness/run.ts',
        },
      },
      {
        extends: true,
        test: { name: 'upgrade', include: upgrade, testTimeout: 900_000 },
      },
    ],
  },
})
