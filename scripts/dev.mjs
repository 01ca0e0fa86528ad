/** `npm run dev`: opens the application on a page that takes over each change of its source while it runs. */
import { join } from 'node:path'
import { runWithSuccessors } from './run-quietly.mjs'
import { ensureBrowser, ensureBuild, ensurePackages, root } from './steps.mjs'

ensurePackages()
ensureBrowser()
ensureBuild()

/** Whoever shows a text looks it up again when the language changes, so it changes there and back. */
const TAKE_OVER_TEXTS = `
import.meta.hot.accept('./resources', async ({ english, chinese }) => {
  const { language } = i18n
  i18n.store.data = { en: english, zh: chinese }
  await i18n.changeLanguage(language === 'en' ? 'zh' : 'en')
  await i18n.changeLanguage(language)
})`

const livePage = {
  name: 'live-page',
  // The page's own rule lets it connect to nothing, and so keeps the changes out.
  transformIndexHtml: (html) => html.replace("connect-src 'none'", "connect-src 'self'"),
  transform: (code, file) => (file.endsWith('/texts/i18n.ts') ? code + TAKE_OVER_TEXTS : undefined),
}

const { createServer, runnerImport } = await import('vite')
const { default: react } = await import('@vitejs/plugin-react')
const server = await createServer({
  configFile: false,
  root: join(root, 'src/renderer'),
  plugins: [react(), livePage],
})
await server.listen()
// The server's own listener would end this process before the application has quit.
process.removeAllListeners('SIGTERM')

const processes = join(root, 'test/support/processes.ts')
const { processesWith } = (await runnerImport(processes, { configFile: false, root })).module

const address = server.resolvedUrls.local[0]
const args = [`--page=${address}`, ...process.argv.slice(2)]
const env = { ...process.env, KESTRANE_PAGE_SERVER: address }
process.exitCode = await runWithSuccessors(processesWith, join(root, 'dist/main/index.js'), args, env)
await server.close()
