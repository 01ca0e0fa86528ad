import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { build } from 'vite'
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { eventually } from '../../../test/support/eventually'
import { type ApplicationPorts, createApplication } from './application'

const options = {
  name: 'Sample',
  version: '1.0.0',
  appPath: '/sample',
  isPackaged: false,
  isStoreBuild: false,
  argv: ['node', 'main.js'],
  env: { HOME: '/home/sample' },
}
const noWindows: ApplicationPorts = { closeWindows: async () => {}, hasWindows: () => false }

describe('in one process', () => {
  const exit = vi.fn()

  beforeEach(() => {
    exit.mockReset()
    vi.spyOn(process, 'exit').mockImplementation((code) => exit(code) as never)
  })
  afterEach(() => {
    vi.restoreAllMocks()
    vi.useRealTimers()
  })

  test('a quit can be prevented, and then closes the windows before it ends the process', async () => {
    const story: string[] = []
    const { app, raise } = createApplication(options, {
      hasWindows: () => true,
      async closeWindows() {
        raise('window-all-closed')
        story.push('windows closed')
      },
    })
    let prevented = true
    app.on('before-quit', (event) => {
      story.push('before-quit')
      if (prevented) event.preventDefault()
    })
    app.on('window-all-closed', () => story.push('window-all-closed'))
    app.on('will-quit', () => story.push('will-quit'))
    app.on('quit', (code) => story.push(`quit ${code}`))

    app.quit()
    prevented = false
    app.quit()
    app.quit()
    await eventually(() => expect(exit).toHaveBeenCalled())

    expect(story).toEqual(['before-quit', 'before-quit', 'windows closed', 'will-quit', 'quit 0'])
    expect(exit.mock.calls).toEqual([[0]])
  })

  test.each([
    ['a quit', 0],
    ['the loss of the browser', 1],
  ])('a window that cannot be closed does not keep the process after %s', async (_, code) => {
    const { app, fail } = createApplication(options, {
      hasWindows: () => true,
      closeWindows: () => Promise.reject(new Error('gone')),
    })
    const quit = vi.fn()
    app.on('quit', quit)
    if (code === 0) app.quit()
    else fail()
    await eventually(() => expect(exit).toHaveBeenCalledWith(code))
    expect(quit).toHaveBeenCalledWith(code)
  })

  test('"ready" comes on a later turn, and not at all after a quit', async () => {
    const started = createApplication(options, noWindows)
    const quitting = createApplication(options, noWindows)
    const story: string[] = []
    started.app.on('ready', () => story.push('started'))
    quitting.app.on('ready', () => story.push('quitting'))
    quitting.app.quit()
    started.app.setFolder('userData', '/moved')

    expect(started.app.isReady()).toBe(false)
    await started.app.whenReady()
    await new Promise(setImmediate)
    expect(story).toEqual(['started'])
    expect(started.app.folder('crashDumps')).toBe('/moved/Crashpad')
    expect(() => started.app.setFolder('logs', '/late')).toThrow('ready')
  })

  test('waking from sleep is noticed by the wall clock, a late timer is not taken for it', async () => {
    vi.useFakeTimers({ toFake: ['Date', 'setInterval'] })
    const { app } = createApplication(options, noWindows)
    const resumed = vi.fn()
    app.on('resume', resumed)
    await app.whenReady()

    vi.setSystemTime(Date.now() + 15_000)
    vi.advanceTimersByTime(10_000)
    expect(resumed).not.toHaveBeenCalled()
    vi.setSystemTime(Date.now() + 3_600_000)
    vi.advanceTimersByTime(20_000)
    expect(resumed).toHaveBeenCalledTimes(1)
  })

  test.each([
    [['--user-data-dir=/a b'], '/a b'],
    [['--user-data-dir', '/a'], '/a'],
    [['--user-data-dir=/a', '--user-data-dir=/b=c'], '/b=c'],
    [['--user-data-dir', '--verbose'], ''],
    [['--user-data-dir-x=/a'], ''],
    [[], ''],
  ])('the switch in %j is "%s"', (argv, value) => {
    const { app } = createApplication({ ...options, argv: ['node', 'main.js', ...argv] }, noWindows)
    expect(app.switchValue('user-data-dir')).toBe(value)
  })
})

describe('between processes', () => {
  /** Says what happens in lines, and obeys the lines it is sent. */
  const PROGRAM = `
    import { existsSync, writeFileSync, writeSync } from 'node:fs'
    import { createInterface } from 'node:readline'
    import { createApplication } from './application.mjs'

    const say = (line) => writeSync(1, line + '\\n')
    const { app } = createApplication(
      { name: 'Sample', version: '1', appPath: '/', isPackaged: false, isStoreBuild: false,
        argv: process.argv, env: process.env },
      { closeWindows: async () => {}, hasWindows: () => process.argv.includes('--window') },
    )
    const locked = app.requestSingleInstanceLock()
    app.on('second-instance', () => say('second-instance'))
    app.on('activate', () => say('activate'))

    const second = process.env.SECOND_START
    if (second !== undefined && existsSync(second + '.first')) {
      writeFileSync(second, JSON.stringify({ locked, argv: process.argv.slice(2) }), { flag: 'wx' })
      app.exit(0)
    }
    say(locked ? 'locked' : 'refused')
    if (!locked) app.quit()

    createInterface({ input: process.stdin }).on('line', (line) => {
      if (line === 'quit') app.quit()
      if (line === 'relaunch') {
        writeFileSync(second + '.first', '')
        app.relaunch()
        say('asked')
      }
    })
  `

  let program: string
  let home: string
  const children: ChildProcess[] = []

  beforeAll(async () => {
    const outDir = mkdtempSync(join(tmpdir(), 'application-build-'))
    await build({
      configFile: false,
      logLevel: 'silent',
      build: {
        ssr: join(import.meta.dirname, 'application.ts'),
        outDir,
        rolldownOptions: { output: { entryFileNames: '[name].mjs' } },
      },
    })
    program = join(outDir, 'program.mjs')
    writeFileSync(program, PROGRAM)
  })

  beforeEach(() => {
    home = mkdtempSync(join(tmpdir(), 'application-'))
  })
  afterEach(() => {
    for (const child of children.splice(0)) child.kill('SIGKILL')
  })

  function launch(args: readonly string[] = [], env: Record<string, string> = {}) {
    const child = spawn(process.execPath, [program, ...args], {
      env: { PATH: process.env['PATH'], HOME: home, ...env },
      stdio: ['pipe', 'pipe', 'inherit'],
    })
    children.push(child)
    const lines = createInterface({ input: child.stdout })[Symbol.asyncIterator]()
    const ended = new Promise<number | null>((resolve) => {
      child.on('exit', resolve)
    })
    return {
      child,
      ended,
      next: async (): Promise<string | undefined> => (await lines.next()).value,
      say: (line: string) => child.stdin.write(`${line}\n`),
    }
  }

  test('of many launches at once exactly one runs, and it is told of every other', async () => {
    const launches = Array.from({ length: 8 }, () => launch(['--window']))
    const answers = await Promise.all(launches.map((each) => each.next()))
    expect(answers.toSorted()).toEqual(['locked', ...Array(7).fill('refused')])

    const running = launches[answers.indexOf('locked')]
    const refused = launches.filter((each) => each !== running)
    expect(await Promise.all(refused.map((each) => each.ended))).toEqual(Array(7).fill(0))
    for (const _ of refused) expect(await running?.next()).toBe('second-instance')
  })

  test('a refused launch that is long gone is still noticed, and without a window it activates', async () => {
    const running = launch()
    expect(await running.next()).toBe('locked')
    running.child.kill('SIGSTOP')
    const refused = launch()
    expect([await refused.next(), await refused.ended]).toEqual(['refused', 0])
    running.child.kill('SIGCONT')
    expect([await running.next(), await running.next()]).toEqual(['second-instance', 'activate'])
  })

  test('a crash leaves neither the lock nor an old notice', async () => {
    const crashed = launch()
    expect(await crashed.next()).toBe('locked')
    crashed.child.kill('SIGSTOP')
    await launch().ended
    crashed.child.kill('SIGKILL')
    await crashed.ended

    const running = launch(['--window'])
    expect(await running.next()).toBe('locked')
    await launch().ended
    expect(await running.next()).toBe('second-instance')
    running.say('quit')
    expect([await running.next(), await running.ended]).toEqual([undefined, 0])
  })

  test('a relaunch waits for this process to end, and then holds the lock', async () => {
    const result = join(home, 'second start')
    const first = launch(['--window', "it's $HOME"], { SECOND_START: result })
    expect(await first.next()).toBe('locked')
    first.say('relaunch')
    expect(await first.next()).toBe('asked')
    first.say('quit')
    expect(await first.ended).toBe(0)
    const second = await eventually(() => JSON.parse(readFileSync(result, 'utf8')))
    expect(second).toEqual({ locked: true, argv: ['--window', "it's $HOME"] })
  })
})
