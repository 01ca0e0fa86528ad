/*
 * Checks which program createOpenExternal starts for an address, what it passes on and when it
 * rejects. Fake openers in a temporary folder record their calls, so no real page opens.
 */
import { mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { fakeProgram } from '../../../../test/support/shell/fake-program'
import { createOpenExternal } from './open-external'

/**
 * The first tests pass no platform, so the fake must bear the name used on the system that runs
 * them.
 */
const OPENER = process.platform === 'darwin' ? 'open' : 'xdg-open'
const browser = '/Applications/Chromium.app/Contents/MacOS/Chromium'

let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'open-external-'))
})

test('the opener gets the address as one argument, and none of our own variables', async () => {
  const opener = fakeProgram(folder, OPENER)
  const open = createOpenExternal({
    env: { PATH: folder, DISPLAY: ':9', VENDOR_API_KEY: 'secret' },
    browser,
  })
  await open('https://example.org/a?b=$(c)&d="e"')
  const [call] = opener.calls()
  // Parsing the address as a URL turns the quotes into %22 but leaves "$(c)" alone, which is
  // harmless without a shell.
  expect(call?.args).toEqual(['https://example.org/a?b=$(c)&d=%22e%22'])
  expect(call?.env['DISPLAY']).toBe(':9')
  expect(call?.env).not.toHaveProperty('VENDOR_API_KEY')
})

test('an opener that fails or is missing rejects', async () => {
  const open = createOpenExternal({ env: { PATH: folder }, browser })
  await expect(open('https://example.org/')).rejects.toThrow('ENOENT')
  fakeProgram(folder, OPENER, 4)
  await expect(open('https://example.org/')).rejects.toThrow('code 4')
})

test.each(['file:///bin/sh', 'sample-app://do', '--version'])(
  '%s does not reach the opener',
  async (address) => {
    // The opener is there, so a rejection cannot come from a missing program. The first two fail
    // the protocol check; "--version" is no URL at all.
    const opener = fakeProgram(folder, OPENER)
    await expect(createOpenExternal({ env: { PATH: folder }, browser })(address)).rejects.toThrow()
    expect(opener.calls()).toEqual([])
  },
)

// "Min" is a prefix of "Mine.app/browser", but the slash added before the comparison keeps it from
// matching. The line break shows that the printed path is trimmed.
test.each([
  ['the browser itself, when it also shows our window', 'Mine.app\n', 'Mine.app/browser'],
  ['the system, when the default browser is another one', 'Min\n', 'open'],
  ['the system, when it does not tell the default browser', null, 'open'],
])('on a Mac the address goes to %s', async (_, printed, called) => {
  mkdirSync(join(folder, 'Mine.app'))
  const programs = ['Mine.app/browser', 'open'].map((name) => ({ name, program: fakeProgram(folder, name) }))
  const open = createOpenExternal({
    env: { PATH: folder },
    browser: join(folder, 'Mine.app/browser'),
    platform: 'darwin',
    // When this rejects, the path counts as empty and the address goes to "open".
    readMacDefault: async () => {
      if (printed === null) throw new Error('no answer')
      return join(folder, printed)
    },
  })
  await open('https://example.org/')
  const calls = programs.flatMap(({ name, program }) => program.calls().map(({ args }) => [name, ...args]))
  expect(calls).toEqual([[called, 'https://example.org/']])
})
