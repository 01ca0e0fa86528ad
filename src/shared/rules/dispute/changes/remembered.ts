/** Keeps what the rules ask for many times, since to work it out takes long for a long reply with many changes. */
import type { VersionState } from '../../../question/version-state'
import type { SeatSlot } from '../../../question/vocabulary'

/** The work is done anew as soon as a reply, a check or a mark of the version has been replaced. */
export function remembered<Result>(
  work: (version: VersionState, slot: SeatSlot) => Result,
): (version: VersionState, slot: SeatSlot) => Result {
  const known = new WeakMap<VersionState, Partial<Record<SeatSlot, { grounds: unknown[]; result: Result }>>>()
  return (version, slot) => {
    const { initial, crossChecks, checked, conclusionChecks } = version
    const grounds = [
      checked,
      ...[initial, crossChecks, conclusionChecks].flatMap((each) => [each?.A, each?.B]),
    ]
    const results = known.get(version) ?? {}
    const last = results[slot]
    if (last?.grounds.every((ground, place) => ground === grounds[place])) return last.result
    const result = work(version, slot)
    known.set(version, { ...known.get(version), [slot]: { grounds, result } })
    return result
  }
}
