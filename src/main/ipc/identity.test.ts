/*
 * Checks how the user's name and the application's version and build are found. The name cases
 * hand in their own runtime, so no real program starts and each case picks its platform. The
 * version cases write files into a temporary folder and point the desktop at it, because both
 * functions ask desktop() anew on each call.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createStandInShell } from '../../../test/support/shell/stand-in-shell'
import { provideDesktop } from '../desktop'
import { appBuild, appVersion, getSystemIdentity, parseDsclRealName } from './identity'

// An output left out of a case makes that program throw. The darwin case with an empty id
// therefore passes both fallbacks and ends at the login 'ada'.
test.each([
  ['darwin', { id: 'Ada Lovelace\n', dscl: 'RealName: Wrong' }, 'Ada Lovelace'],
  ['darwin', { id: ' \n', dscl: 'RealName:\n Ada Lovelace\n' }, 'Ada Lovelace'],
  ['darwin', { dscl: 'RealName: Ada\r\n Lovelace\r\n' }, 'Ada Lovelace'],
  ['darwin', { id: '' }, 'ada'],
  ['linux', { id: 'Ada Lovelace' }, 'ada'],
] as const)(
  'on %s with %j the name is %s',
  async (platform, outputs: { id?: string; dscl?: string }, name) => {
    const identity = await getSystemIdentity('1.0', '7', {
      platform,
      username: () => 'ada',
      exec: async (path, args) => {
        expect(args).toContain(path === '/usr/bin/id' ? 'ada' : '/Users/ada')
        const output = path === '/usr/bin/id' ? outputs.id : outputs.dscl
        if (output === undefined) throw new Error('timed out')
        return output
      },
    })
    expect(identity).toEqual({ osFullName: name, appVersion: '1.0', appBuild: '7' })
  },
)

test('a directory answer about something else gives no name', () => {
  // Just the label before the first colon counts, so a RealName on a later line is not searched
  // for.
  expect(parseDsclRealName('NickName: Ada\nRealName: Ada')).toBe('')
  expect(parseDsclRealName('No such key: RealName')).toBe('')
})

test('a development build tells its version and build from its own folder, a packaged one from its bundle', () => {
  const folder = mkdtempSync(join(tmpdir(), 'identity-'))
  provideDesktop(createStandInShell({ folder }).shell)
  expect([appVersion(), appBuild()]).toEqual(['1.2.3', ''])
  writeFileSync(join(folder, 'package.json'), '{"version":"9.9.9"}')
  writeFileSync(join(folder, 'BUILD'), '41\n')
  expect([appVersion(), appBuild()]).toEqual(['9.9.9', '41'])

  mkdirSync(join(folder, 'resources'))
  writeFileSync(
    join(folder, 'Info.plist'),
    '<dict><key>CFBundleName</key><string>x</string>\n<key>CFBundleVersion</key>\n\t<string> 42 </string></dict>',
  )
  // The package.json with 9.9.9 is still there, but a packaged run takes its version from the
  // shell.
  provideDesktop(createStandInShell({ folder, packaged: true }).shell)
  expect([appVersion(), appBuild()]).toEqual(['1.2.3', '42'])
})
