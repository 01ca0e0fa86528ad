/*
 * Checks systemFolders with the platform passed in, so both layouts are tested on any system.
 */
import { expect, test } from 'vitest'
import { systemFolders } from './folders'

test('Linux folders follow the variables of the desktop, unless they are relative', () => {
  // "state" is relative and XDG_DATA_HOME is unset, so both fall back to folders under HOME.
  const env = { HOME: '/home/a', XDG_CONFIG_HOME: '/config', XDG_STATE_HOME: 'state' }
  expect(systemFolders('Sample', env, 'linux')).toEqual({
    home: '/home/a',
    userData: '/config/Sample',
    logs: '/home/a/.local/state',
    machineData: '/home/a/.local/share/Sample',
  })
})

test('macOS folders lie in the library', () => {
  // The XDG variable is set here to show that macOS ignores it.
  const env = { HOME: '/Users/a', XDG_CONFIG_HOME: '/config' }
  expect(systemFolders('Sample', env, 'darwin')).toMatchObject({
    userData: '/Users/a/Library/Application Support/Sample',
    logs: '/Users/a/Library/Logs/Sample',
  })
})
