/**
 * One build for the six programs: the main process, its child that reads files, its worker that writes the log, and the
 * main process's services alone, which prepare the demonstration (modules for Node); the bridge script and the page
 * (classic scripts, since module scripts do not load from a file address).
 */
import { defineConfig, type Plugin } from 'vite'

// A test or a shell may have set another one. The page would get React's development version, which is slow.
process.env.NODE_ENV = 'production'

const PAGE_SCRIPT = 'page.js'

/** What the page's scripts share: a script finds the others' exports here, and loads one that has not run yet. */
const SCRIPT_LOADER = `var pageScripts = {}
function pageScript(name) {
  return pageScripts[name] ?? new Promise((resolve, reject) => {
    const script = document.createElement('script')
    script.src = name
    script.onload = () => resolve(pageScripts[name])
    script.onerror = () => reject(new Error('The script cannot be loaded: ' + name))
    document.head.append(script)
  })
}
`

/**
 * Vite writes a module script into the page; from a file address only plain classic ones load. Nothing is
 * painted before the first has run and set the theme. It is the only one that others may lean on.
 */
const classicPageScripts: Plugin = {
  name: 'classic-page-scripts',
  apply: 'build',
  applyToEnvironment: ({ name }) => name === 'client',
  transformIndexHtml: {
    order: 'post',
    handler: (html) =>
      html
        .replaceAll(' crossorigin', '')
        .replaceAll('<script type="module"', '<script defer blocking="render"'),
  },
  generateBundle: {
    order: 'post',
    handler(_, bundle) {
      for (const chunk of Object.values(bundle)) {
        if (chunk.type !== 'chunk') continue
        const { fileName, isEntry, imports } = chunk
        if (!isEntry && imports.some((name) => name !== PAGE_SCRIPT)) {
          this.error(`${fileName} needs another script than ${PAGE_SCRIPT}`)
        }
        const run = `((exports, require) => {${chunk.code}\n})(pageScripts['./${fileName}'] = {}, pageScript)\n`
        chunk.code = isEntry ? SCRIPT_LOADER + run : run
      }
    },
  },
}

export default defineConfig({
  root: 'src/renderer',
  base: './',
  publicDir: false,
  plugins: [classicPageScripts],
  build: { emptyOutDir: true, reportCompressedSize: false },
  environments: {
    client: {
      build: {
        outDir: '../../dist/renderer',
        target: 'chrome120',
        modulePreload: false,
        // All of it is read from the disk.
        chunkSizeWarningLimit: 1_500,
        // A style sheet of its own, which is there before the first paint.
        cssCodeSplit: false,
        rolldownOptions: {
          input: 'src/renderer/index.html',
          // The icons say "use client", which means nothing to a page without a server.
          checks: { moduleLevelDirective: false, emptyImportMeta: false },
          // Else the first script gets all that lies behind the door of a room of which it needs one thing.
          treeshake: { moduleSideEffects: [{ test: /\/shared\/rules\//, sideEffects: false }] },
          output: {
            format: 'cjs',
            entryFileNames: PAGE_SCRIPT,
            chunkFileNames: '[name].js',
            assetFileNames: '[name][extname]',
          },
        },
      },
    },
    bridge: {
      consumer: 'client',
      build: {
        outDir: '../../dist/bridge',
        target: 'chrome120',
        rolldownOptions: {
          input: 'src/bridge/bridge.ts',
          output: { format: 'iife', entryFileNames: 'bridge.js' },
        },
      },
    },
    main: {
      consumer: 'server',
      // Packages stay in node_modules: some bring native code, and the log's worker finds its own files there. The
      // schema library does neither, and loading its hundred files one by one would hold up the start.
      resolve: { external: true, noExternal: ['zod'] },
      build: {
        outDir: '../../dist/main',
        target: 'node20',
        sourcemap: true,
        minify: false,
        rolldownOptions: {
          input: 'src/main/index.ts',
          output: { format: 'esm', entryFileNames: '[name].js', chunkFileNames: '[name].js' },
        },
      },
    },
    reader: {
      consumer: 'server',
      resolve: { external: true },
      build: {
        outDir: '../../dist/reader',
        target: 'node20',
        minify: false,
        rolldownOptions: {
          input: 'src/core/materials/tools/portable/child/reader.ts',
          output: { format: 'esm', entryFileNames: '[name].js', chunkFileNames: '[name].js' },
        },
      },
    },
    demo: {
      consumer: 'server',
      resolve: { external: true },
      build: {
        outDir: '../../dist/demo',
        target: 'node20',
        minify: false,
        rolldownOptions: {
          input: 'test/support/app/windowless-program.ts',
          output: { format: 'esm', entryFileNames: '[name].js', chunkFileNames: '[name].js' },
        },
      },
    },
    log: {
      consumer: 'server',
      // The library that writes the log's files loads some three hundred of its own, beside the browser that starts.
      resolve: { noExternal: true },
      build: {
        outDir: '../../dist/log',
        target: 'node20',
        minify: true,
        rolldownOptions: {
          input: 'pino-roll',
          output: { format: 'esm', entryFileNames: 'writer.js' },
        },
      },
    },
  },
  builder: {
    buildApp: async (builder) => {
      await Promise.all(Object.values(builder.environments).map((environment) => builder.build(environment)))
    },
  },
})
