/** `npm start`: sets up what is missing and opens the application in this process. */
import { ensureBrowser, ensureBuild, ensurePackages } from './steps.mjs'

ensurePackages()
ensureBrowser()
ensureBuild()
await import('../dist/main/index.js')
