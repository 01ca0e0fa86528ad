/*
 * Checks which seats `Seating` refuses, and that the same rules hold when it is built and when a
 * seat is replaced. Each row of the table pairs a faulty seat B with its error, and seat A stays
 * valid throughout. A refused replacement must leave the earlier seat and its recorded identity in
 * place.
 */
import { expect, test } from 'vitest'
import { Script } from '../../../../test/support/scripted/seats'
import type { SeatAccess } from '../../../shared/question/identity'
import type { ChatSeat } from '../../seats/chat-seat'
import { createSnapshot } from '../version/snapshot'
import { Seating } from './seating'

const script = new Script()
const snapshot = createSnapshot({ question: 'Why?', language: 'en', tier: 'quick', web: 'off' })

function seatB(access: Partial<SeatAccess>): ChatSeat {
  const seat = script.seat('B')
  return { ...seat, capabilities: () => ({ ...seat.capabilities(), ...access }) }
}

// The workspace rows cover a path differing in case and a trailing slash, one that resolves
// through `..` to a folder inside the source directory, and a root that contains it.
test.each<[ChatSeat, string]>([
  [script.seat('A'), 'chat_seat_slot_mismatch: B holds A'],
  [seatB({ runsCommands: true }), 'chat_seat_not_read_only: B writesFiles=false runsCommands=true'],
  [seatB({ web: 'full' as SeatAccess['web'] }), 'chat_seat_web_access: B full'],
  [seatB({ web: 'read_only_search' }), 'chat_seat_web_search_while_offline: B'],
  [seatB({ workspace: '/Data/Chat/Q1/' }), 'chat_source_directory_in_seat_workspace: B'],
  [seatB({ workspace: '/data/chat/q2/../q1/seat' }), 'chat_source_directory_in_seat_workspace: B'],
  [seatB({ workspace: '/' }), 'chat_source_directory_in_seat_workspace: B'],
])('a seat is refused at the start and as a replacement: case %#', (seat, message) => {
  const seated = (B: ChatSeat) => new Seating({ A: script.seat('A'), B }, snapshot, '/data/chat/q1')
  expect(() => seated(seat)).toThrow(message)

  // Shares the prefix `/data/chat/q1` but is a sibling folder, so a bare prefix comparison would
  // wrongly refuse it.
  const neighbour = seatB({ workspace: '/data/chat/q1-seats' })
  const seating = seated(neighbour)
  expect(() => seating.replace('B', seat)).toThrow(message)
  expect(seating.seat('B')).toBe(neighbour)
  expect(seating.identityOf('B').access?.workspace).toBe('/data/chat/q1-seats')
})

test('a pair needs both seats', () => {
  expect(() => new Seating({ A: script.seat('A') }, snapshot, null)).toThrow('chat_seat_missing: B')
})
