import { expect, test } from 'vitest'
import { chatSeatFailureCause, chatSeatFailureDetail, type SeatFailureNote } from './seat-failure-detail'

test.each<[SeatFailureNote, string, SeatFailureNote]>([
  [
    { cause: 'quota', resetsAt: 1_800_000_000_999 },
    'p cause=quota resets=1800000000',
    { cause: 'quota', resetsAt: 1_800_000_000_000 },
  ],
  [{ cause: 'quota', resetsAt: 0 }, 'p cause=quota', { cause: 'quota' }],
  [{ cause: 'cli_too_old', currentVersion: '1.2.3' }, 'p cause=cli_too_old', { cause: 'cli_too_old' }],
  [
    { cause: 'cli_too_old', currentVersion: '1.2.3', minimumVersion: '2.0.0' },
    'p cause=cli_too_old current=1.2.3 minimum=2.0.0',
    { cause: 'cli_too_old', currentVersion: '1.2.3', minimumVersion: '2.0.0' },
  ],
])('%j is written as %j and read back', (note, line, read) => {
  expect(chatSeatFailureDetail('p', note)).toBe(line)
  expect(chatSeatFailureCause(line)).toEqual(read)
})

test.each([null, '', 'because=quota', 'cause=Quota', 'cause=constructor', 'cause=quota, perhaps'])(
  '%j names no cause',
  (line) => {
    expect(chatSeatFailureCause(line)).toBeNull()
  },
)
