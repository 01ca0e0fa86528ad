import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { fakeProgram } from '../../../../test/support/shell/fake-program'
import { createOpenExternal } from './open-external'

const OPENER = process.platform === 'darwin' ? 'open' : 'xdg-open'

let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'open-external-'))
})

test('the opener gets the address as one argument, and none of our own variables', async () => {
  const opener = fakeProgram(folder, OPENER)
  const open = createOpenExternal({ env: { PATH: folder, DISPLAY: ':9', VENDOR_API_KEY: 'secret' } })
  await open('https://example.org/a?b=$(c)&d="e"')
  const [call] = opener.calls()
  expect(call?.args).toEqual(['https://example.org/a?b=$(c)&d=%22e%22'])
  expect(call?.env['DISPLAY']).toBe(':9')
  expect(call?.env).not.toHaveProperty('VENDOR_API_KEY')
})

test('an opener that fails or is missing rejects', async () => {
  const open = createOpenExternal({ env: { PATH: folder } })
  await expect(open('https://example.org/')).rejects.toThrow('ENOENT')
  fakeProgram(folder, OPENER, 4)
  await expect(open('https://example.org/')).rejects.toThrow('code 4')
})

test.each(['file:///bin/sh', 'sample-app://do', '--version'])(
  '%s does not reach the opener',
  async (address) => {
    const opener = fakeProgram(folder, OPENER)
    await expect(createOpenExternal({ env: { PATH: folder } })(address)).rejects.toThrow()
    expect(opener.calls()).toEqual([])
  },
)
