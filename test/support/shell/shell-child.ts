/** A process of its own with a shell in it, for tests of how such a process ends. */
import { isAbsolute, join } from 'node:path'
import { createChromiumShell } from '../../../src/shell/chromium/chromium-shell'

const [folder = '', task] = process.argv.slice(-2)
// The browser would put its profile wherever this process was started.
if (!isAbsolute(folder)) throw new Error('The first argument must be an absolute folder')

const shell = createChromiumShell({
  name: 'Child',
  version: '1.0.0',
  appPath: folder,
  isPackaged: false,
  isStoreBuild: false,
  argv: process.argv,
  env: process.env,
})
shell.app.setFolder('userData', join(folder, 'data'))

if (task === 'error-box') {
  shell.dialogs.showErrorBox('It failed', 'Because of "this" & <that>')
  process.stdout.write('closed\n')
  process.exit(0)
}

shell.app.requestSingleInstanceLock()
const window = shell.windows.open({
  width: 1440,
  height: 900,
  minWidth: 600,
  minHeight: 400,
  titleBar: 'default',
  backgroundThrottling: false,
  bridgeScript: join(folder, 'bridge.js'),
})
window.onClosed(() => process.stdout.write('window closed\n'))
const load = () => window.loadFile(join(folder, 'page.html'))
// Only a browser that was spared the interrupt loads the page again.
process.on('SIGINT', () => load().then(() => process.stdout.write('interrupted\n')))
await load()
process.stdout.write('loaded\n')
