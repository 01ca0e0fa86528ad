/*
 * Checks the choices in profile.ts that decide which variables a build honours and which folders
 * it writes to. Most cases pass plain values and compare the answer: environment and platform are
 * arguments, so the real process.env is not touched. The folder case works on disk, in a fresh
 * temporary folder, since it reads back the names and the mode that were really made.
 */
import { mkdtempSync, readdirSync, statSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import {
  applyPackagedEnvPolicy,
  configureIsolatedLogPaths,
  isolatedLogProfile,
  PAGE_SERVER_VARIABLE,
  variantLastBreathDirectory,
  variantLogDirectory,
} from './profile'

// The denied names come back sorted, not in the order of the object. PATH is on no list and is
// kept just like the allowed telemetry variable.
test('a packaged build drops what only tests and development may set', () => {
  const env = {
    KESTRANE_UPDATE_URL: 'x',
    KESTRANE_TELEMETRY_DSN: 'x',
    [PAGE_SERVER_VARIABLE]: 'x',
    KESTRANE_E2E_USER_DATA: '/a',
    PATH: '/bin',
  }
  // The policy deletes from the object it is given, so the unpackaged run needs its own copy, made
  // before the first call.
  const unpackaged = { ...env }
  expect(applyPackagedEnvPolicy(true, env)).toEqual([
    'KESTRANE_E2E_USER_DATA',
    PAGE_SERVER_VARIABLE,
    'KESTRANE_UPDATE_URL',
  ])
  expect(env).toEqual({ KESTRANE_TELEMETRY_DSN: 'x', PATH: '/bin' })
  expect(applyPackagedEnvPolicy(false, unpackaged)).toEqual([])
  expect(unpackaged).toHaveProperty('KESTRANE_E2E_USER_DATA')
})

// An empty variable counts as unset and leaves the choice to the switch. A relative switch such as
// 'c' gives null, whereas a relative variable throws.
test.each([
  { packaged: false, variable: '/a/../b', given: '/c', profile: '/b' },
  { packaged: false, variable: '', given: '/c', profile: '/c' },
  { packaged: true, variable: '/b', given: '/c', profile: '/c' },
  { packaged: true, variable: '/b', given: '', profile: null },
  { packaged: false, variable: undefined, given: 'c', profile: null },
])('$variable and the switch "$given" give $profile (packaged: $packaged)', (run) => {
  const env = { KESTRANE_E2E_USER_DATA: run.variable }
  expect(isolatedLogProfile(run.packaged, env, run.given)).toBe(run.profile)
})

test('a relative test profile stops the start', () => {
  const env = { KESTRANE_E2E_USER_DATA: 'profile' }
  expect(() => isolatedLogProfile(false, env, '/c')).toThrow('E2E userData path must be absolute')
})

test('an isolated profile takes every folder', () => {
  // The last folder does not exist yet, so its 0700 comes from the code under test and not from
  // mkdtempSync.
  const profile = join(mkdtempSync(join(tmpdir(), 'profile-')), 'new')
  const folders = new Map<string, string>()
  const app = { isPackaged: true, switchValue: () => profile, setFolder: folders.set.bind(folders) }
  expect(configureIsolatedLogPaths(app, {})).toBe(profile)
  expect(readdirSync(profile).sort()).toEqual(['Crashpad', 'logs'])
  expect(statSync(profile).mode & 0o777).toBe(0o700)
  expect(Object.fromEntries(folders)).toEqual({
    userData: profile,
    logs: join(profile, 'logs'),
    crashDumps: join(profile, 'Crashpad'),
  })
  expect(configureIsolatedLogPaths({ ...app, switchValue: () => '' }, {})).toBeNull()
})

test('the log folder follows the profile, then the platform', () => {
  expect(variantLogDirectory('Palimore', '/logs', 'darwin', '/p')).toBe('/p/logs')
  expect(variantLogDirectory('Palimore', '/logs', 'darwin', null)).toBe(
    join(homedir(), 'Library/Logs/Palimore'),
  )
  expect(variantLogDirectory('Palimore', '/logs', 'linux', null)).toBe('/logs/Palimore')
  // The variable serves when no profile is given: /e wins over the platform's folder, and /p over
  // /e.
  const env = { KESTRANE_E2E_USER_DATA: '/e' }
  expect(variantLastBreathDirectory(env, 'Palimore', '/logs', 'linux', null)).toBe('/e/logs')
  expect(variantLastBreathDirectory(env, 'Palimore', '/logs', 'linux', '/p')).toBe('/p/logs')
})
