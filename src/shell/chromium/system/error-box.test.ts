import { expect, test } from 'vitest'
import { type ErrorBoxPorts, showErrorBox } from './error-box'
import type { ProgramEnd } from './outside-program'

const PORTS: ErrorBoxPorts = {
  headless: false,
  env: {},
  applicationName: 'Palimore',
  browser: '/nowhere',
  asRoot: false,
  writeError: () => {},
}

test('texts are arguments of their own, and the first program that is there shows the box', () => {
  const written: string[] = []
  const ports = { ...PORTS, writeError: (text: string) => written.push(text) }
  const ran: (readonly string[])[] = []
  const run = (command: string, args: readonly string[]): ProgramEnd => {
    ran.push([command, ...args])
    return command === 'zenity' ? { kind: 'not-started' } : { kind: 'ended', code: 1, output: '' }
  }
  showErrorBox('Title', '--body "quoted"', ports, 'linux', run)
  expect(ran.map(([command]) => command)).toEqual(['zenity', 'kdialog'])
  expect(ran[0]).toContain('--text=--body "quoted"')
  // The program may have failed to reach the display.
  expect(written).toEqual(['Title\n--body "quoted"\n'])

  // The runner keeps pushing to this same array, so it is emptied in place before the macOS case.
  ran.length = 0
  showErrorBox('Title', 'Body', PORTS, 'darwin', run)
  expect(ran).toEqual([['osascript', '-e', expect.any(String), 'show', 'Title', 'Body']])
})
