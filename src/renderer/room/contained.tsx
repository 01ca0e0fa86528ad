/**
 * Keeps a question that cannot be drawn from taking the whole window with it. The newest question opens at every
 * start, so the error screen's reload would otherwise lead straight back to the error screen.
 */
import { Component, type ReactNode } from 'react'
import type { QuestionView } from '../../shared/question/view'

type Props = {
  /** Each new view gets another try. */
  readonly view: QuestionView | null
  readonly fallback?: ReactNode
  readonly children: ReactNode
}
type State = { readonly view: QuestionView | null; readonly failed: boolean }

export class Contained extends Component<Props, State> {
  override state: State = { view: this.props.view, failed: false }

  static getDerivedStateFromError(): Partial<State> {
    return { failed: true }
  }

  static getDerivedStateFromProps({ view }: Props, state: State): State | null {
    return view === state.view ? null : { view, failed: false }
  }

  override render() {
    return this.state.failed ? this.props.fallback : this.props.children
  }
}
