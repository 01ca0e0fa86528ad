/*
 * Feeds printed Mac settings, or a failed read, to `proxySettings` and compares the result with
 * `NONE` overlaid by what the case expects. Platform and reader are passed in, so the cases run
 * alike on every system and start no program.
 */
import { expect, test } from 'vitest'
import { proxySettings } from './proxy-settings'

const NONE = { httpProxy: '', httpsProxy: '', noProxy: '' }

/**
 * The entry of `ExceptionsList6` must stay out of `noProxy`, and `HTTPSEnable` alone decides
 * whether the address counts.
 */
const printed = (enabled: 0 | 1) => `<dictionary> {
  ExceptionsList : <array> {
    0 : *.local
    1 : 169.254/16
  }
  ExceptionsList6 : <array> {
    0 : other.example
  }
  FTPPassive : 1
  HTTPEnable : 0
  HTTPSEnable : ${enabled}
  HTTPSPort : 7890
  HTTPSProxy : 127.0.0.1
}
`

test.each([
  [
    'a Mac with a proxy',
    'darwin',
    {},
    printed(1),
    { httpsProxy: 'http://127.0.0.1:7890', noProxy: '*.local,169.254/16' },
  ],
  ['a Mac whose proxy is turned off', 'darwin', {}, printed(0), { noProxy: '*.local,169.254/16' }],
  ['a Mac without any', 'darwin', {}, '<dictionary> {\n}\n', {}],
  ['a Mac that gives no answer', 'darwin', {}, null, {}],
  [
    'a Mac whose environment names one',
    'darwin',
    { HTTPS_PROXY: 'corp:1' },
    printed(1),
    { httpsProxy: 'http://corp:1' },
  ],
  ['another system', 'linux', {}, printed(1), {}],
] as const)('finds the proxy of %s', async (_what, platform, env, output, found) => {
  const read = () => (output === null ? Promise.reject(new Error('no program')) : Promise.resolve(output))
  expect(await proxySettings(env, platform, read)).toEqual({ ...NONE, ...found })
})
