/** Keeps results that the rules ask for again and again: for a long reply with many changes each takes long to work out. */
import type { VersionState } from '../../../question/version-state'
import type { SeatSlot } from '../../../question/vocabulary'

/** The result is worked out anew once a reply, a check or a mark of the version has been replaced. */
export function remembered<Result>(
  work: (version: VersionState, slot: SeatSlot) => Result,
): (version: VersionState, slot: SeatSlot) => Result {
  const known = new WeakMap<VersionState, Partial<Record<SeatSlot, { inputs: unknown[]; result: Result }>>>()
  return (version, slot) => {
    const { initial, crossChecks, checked, conclusionChecks } = version
    const inputs = [
      checked,
      ...[initial, crossChecks, conclusionChecks].flatMap((each) => [each?.A, each?.B]),
    ]
    const results = known.get(version) ?? {}
    const last = results[slot]
    if (last?.inputs.every((input, place) => input === inputs[place])) return last.result
    const result = work(version, slot)
    known.set(version, { ...known.get(version), [slot]: { inputs, result } })
    return result
  }
}
