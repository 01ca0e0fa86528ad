/**
 *     node scripts/pictures.mjs            takes the pictures of the README anew, from the demonstration
 *     node scripts/pictures.mjs FOLDER     pictures of all its questions, in both languages and themes
 */
import { join } from 'node:path'
import { ensureBrowser, ensureBuild, ensurePackages, root } from './steps.mjs'

ensurePackages()
ensureBrowser()
ensureBuild()

const { runnerImport } = await import('vite')
const { module } = await runnerImport(join(root, 'test/support/app/pictures.ts'), { configFile: false, root })
const [folder] = process.argv.slice(2)
await (folder === undefined ? module.takeReadmePictures() : module.takeAllPictures(folder))
process.exit()
