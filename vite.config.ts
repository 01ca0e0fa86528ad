/**
 * One build for the four programs: the main process and its child that reads files (modules for Node), the
 * bridge script and the page (each one classic script, since module scripts do not load from a file address).
 */
import { defineConfig, type Plugin } from 'vite'

/**
 * Vite writes a module script into the page; from a file address only a plain classic one loads. Nothing is
 * painted before it has run and set the theme.
 */
const classicPageScript: Plugin = {
  name: 'classic-page-script',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler: (html) =>
      html
        .replaceAll(' crossorigin', '')
        .replaceAll('<script type="module"', '<script defer blocking="render"'),
  },
}

export default defineConfig({
  root: 'src/renderer',
  base: './',
  publicDir: false,
  plugins: [classicPageScript],
  build: { emptyOutDir: true, reportCompressedSize: false },
  environments: {
    client: {
      build: {
        outDir: '../../dist/renderer',
        target: 'chrome120',
        modulePreload: false,
        // The page is one script on purpose, and is read from the disk.
        chunkSizeWarningLimit: 1_500,
        // A style sheet of its own, which is there before the first paint.
        cssCodeSplit: false,
        rolldownOptions: {
          input: 'src/renderer/index.html',
          // The icons say "use client", which means nothing to a page without a server.
          checks: { moduleLevelDirective: false },
          output: { format: 'iife', entryFileNames: 'page.js', assetFileNames: '[name][extname]' },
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
  },
  builder: {
    buildApp: async (builder) => {
      await Promise.all(Object.values(builder.environments).map((environment) => builder.build(environment)))
    },
  },
})
