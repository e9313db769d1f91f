import { mergeConfig } from 'vite'
import application from '../../vite.config.ts'

const address = { port: 5187, strictPort: true, host: '127.0.0.1' }

/** The kit's pages, served beside a running application or built for their tests; never part of its build. */
export default mergeConfig(application, {
  cacheDir: 'node_modules/.vite-kit',
  server: address,
  preview: address,
  build: {
    outDir: '.cache/kit',
    emptyOutDir: true,
    rolldownOptions: { input: ['tests/kit/index.html', 'tests/kit/lists.html'] },
  },
})
