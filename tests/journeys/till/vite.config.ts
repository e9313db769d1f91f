import { mergeConfig } from 'vite'
import application from '../../../vite.config.ts'

/** The application as it is delivered, with one script more on its page: the till that journeys sell with. */
export default mergeConfig(application, {
  plugins: [
    {
      name: 'till-for-journeys',
      transformIndexHtml: {
        order: 'pre',
        handler: () => [
          { tag: 'script', attrs: { type: 'module', src: '/tests/journeys/till/main.ts' }, injectTo: 'head' },
        ],
      },
    },
  ],
  build: { outDir: '.cache/till', emptyOutDir: true },
})
