/** The one loop of a question: it runs the steps of a version, and of the next while user messages keep coming. */
import type { VersionState } from '../../../shared/question/version-state'
import type { OutcomeStatus } from '../../../shared/question/vocabulary'
import type { StepResult } from '../runner/phase-call'
import { reopen } from '../version/version-state'
import { AutoStepper } from './auto/auto-stepper'
import { AutoWaiter } from './auto/auto-waiter'
import type { EngineOutcome } from './engine-options'
import type { RunningQuestion } from './running-question'
import { firstAnswers } from './steps/answers/first-answers'
import { crossCheckStep } from './steps/check-step'
import { evidenceStep } from './steps/evidence'
import { historyLayOut } from './steps/layout'
import { organizeStep, standInForOrganizer } from './steps/organize'
import { finishOvertaken } from './steps/overtaken'
import { singleStep } from './steps/single'

/** Each step does only what the version still lacks, so a later window simply runs them all again. */
const PAIR_STEPS = [firstAnswers, crossCheckStep, evidenceStep, organizeStep]
const SINGLE_STEPS = [firstAnswers, singleStep]

const STATUS_OF: Readonly<Record<StepResult, OutcomeStatus>> = Object.freeze({
  done: 'committed',
  interrupted: 'stopped_at_boundary',
  failed: 'failed',
})

export class RunLoop {
  readonly #question: RunningQuestion
  readonly #stepper: AutoStepper | null
  readonly #waiter: AutoWaiter | null
  #running: Promise<EngineOutcome> | null = null

  constructor(question: RunningQuestion) {
    const { autoResume, gate } = question.options
    this.#question = question
    this.#stepper = autoResume === true ? new AutoStepper(question) : null
    this.#waiter = this.#stepper && gate ? new AutoWaiter(question, this.#stepper, gate) : null
  }

  get isRunning(): boolean {
    return this.#running !== null
  }

  /**
   * The running loop, or else a new one that begins with `prepare`. It counts as running from before its first
   * event until just before its "outcome", so a listener's stop is never refused and its message never left lying.
   */
  start(prepare: () => void): Promise<EngineOutcome> {
    if (this.#running !== null) return this.#running
    let follow = (_loop: Promise<EngineOutcome>) => {}
    const running = new Promise<EngineOutcome>((resolve) => {
      follow = resolve
    })
    this.#running = running
    follow(this.#loop(prepare))
    return running
  }

  async #loop(prepare: () => void): Promise<EngineOutcome> {
    const question = this.#question
    let version: VersionState
    let status: OutcomeStatus | null
    try {
      prepare()
      do {
        version = question.openVersion()
        finishOvertaken(question)
        status = version.committed ? 'committed' : this.#conclude(version, await this.#runWindows(version))
      } while (status === null)
    } finally {
      this.#running = null
    }
    return question.outcome(status, version)
  }

  /** Null when the version gives way to the next. */
  #conclude(version: VersionState, result: StepResult): OutcomeStatus | null {
    const question = this.#question
    if (question.waitingMessage === null) return STATUS_OF[result]
    // After a stop the message waits for the next run.
    if (question.stopRequested) return 'stopped_at_boundary'
    question.supersede(version)
    return null
  }

  /** Runs the version in the open window, and in those that the automatic steps add. */
  async #runWindows(version: VersionState): Promise<StepResult> {
    reopen(version)
    if (this.#waiter !== null && (await this.#waiter.afterRestart(version)) === 'stop') return 'interrupted'
    for (;;) {
      const before = new Set(version.diagnostics)
      const result = await this.#runVersion(version)
      await historyLayOut(this.#question, version)
      if (this.#question.runner.halted()) return result

      if (this.#stepper !== null && result === 'interrupted' && version.stoppedBy === 'boundary') {
        const next = await this.#stepper.autoStep(version)
        if (next !== 'again') return next === 'done' ? 'done' : result
      } else if (this.#waiter !== null && result === 'failed') {
        const next = await this.#waiter.afterFailure(version, before)
        if (next !== 'again') return next === 'stop' ? 'interrupted' : result
      } else {
        return result
      }
    }
  }

  async #runVersion(version: VersionState): Promise<StepResult> {
    const question = this.#question
    for (const step of question.seating.isPair ? PAIR_STEPS : SINGLE_STEPS) {
      const result = await step(question, version)
      if (result === 'failed') return result
      if (result === 'interrupted' && !standInForOrganizer(question, version, this.#stepper !== null))
        return result
      if (question.stopRequested) return 'interrupted'
    }
    return 'done'
  }
}
