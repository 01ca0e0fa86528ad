/** Works out once what many parts of a card ask for. Whatever changes comes as a new view or version. */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'

export function oncePerVersion<Result>(
  work: (view: QuestionView, version: VersionState) => Result,
): (view: QuestionView, version: VersionState) => Result {
  const known = new WeakMap<VersionState, { readonly view: QuestionView; readonly result: Result }>()
  return (view, version) => {
    const last = known.get(version)
    if (last?.view === view) return last.result
    const result = work(view, version)
    known.set(version, { view, result })
    return result
  }
}
