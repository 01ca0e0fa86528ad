/** One user's machine: a profile, the stand-ins around it, and the application that is started on it again and again. */
import { existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { WindowBridge } from '../../src/shared/ipc/window-bridge'
import { HELPER_PATH_VARIABLE } from '../../src/sync/helper/helper-child'
import {
  invokerOf,
  launchProcess,
  ownEnvironment,
  REPOSITORY,
  type Run,
  withWindow,
} from '../support/app/launch'
import { FolderCloud } from '../support/cloud/folder-cloud'
import { livingProcesses, type Process } from '../support/processes'
import type { Staging } from '../support/scripted/seats'
import { giveKeysAndConsent, startStage } from '../support/scripted/stage'
import { patiently } from './patiently'
import { killAlone, signal } from './processes'

export type Running = Run & { readonly invoke: WindowBridge['invoke'] }
type Stage = Awaited<ReturnType<typeof startStage>>

/** Every kind of seat call takes place, and streams long enough to be cut. */
const STAGING: Staging = { pages: true, disagreement: true, statement: true, revision: true, callMs: 150 }
const MAIN = join(REPOSITORY, 'dist/main/index.js')

export class Device {
  readonly profile: string
  cloud: FolderCloud
  #clouds = 0
  #running: Running | null = null
  #closed = false

  private constructor(
    readonly folder: string,
    readonly stage: Stage,
    private readonly nodeOptions: readonly string[],
  ) {
    this.profile = join(folder, 'profile')
    for (const each of [this.profile, join(folder, 'home')]) mkdirSync(each, { recursive: true })
    this.cloud = this.#newCloud()
  }

  static async in(folder: string, nodeOptions: readonly string[] = []): Promise<Device> {
    return new Device(folder, await startStage(STAGING), nodeOptions)
  }

  /** The application, which is started unless it runs. */
  async running(): Promise<Running> {
    if (this.#closed) throw new Error('The device is closed.')
    if (this.#running !== null) return this.#running
    const run = await withWindow((driving) =>
      // The application ignores the argument; by it a process that it starts in its own place is found.
      launchProcess([...this.nodeOptions, MAIN, `${this.folder}/`], {
        ...ownEnvironment(join(this.folder, 'home')),
        ...this.stage.env,
        ...driving,
        KESTRANE_E2E_USER_DATA: this.profile,
        KESTRANE_E2E_HEADLESS: '1',
        [HELPER_PATH_VARIABLE]: this.cloud.helper(this.folder).path,
      }),
    )
    this.#running = { ...run, invoke: invokerOf(run.page) }
    return this.#running
  }

  /** What a new user does first, and a user after a clear. */
  async setUp(): Promise<void> {
    await giveKeysAndConsent((await this.running()).invoke, ['anthropic', 'openai', 'deepseek'])
  }

  /** A clear leaves the cloud's copy alone, from where the cleared questions would rightly come back. */
  changeCloud(): void {
    this.cloud = this.#newCloud()
  }

  /** Kills the main process, and no other. Answers the commands of the processes that outlive it. */
  async kill(): Promise<readonly string[]> {
    const run = this.#running
    this.#running = null
    if (run?.pid === undefined) return []
    const family = [...killAlone(run.pid), ...(await this.#killSuccessor(run.pid))]

    const left = () =>
      livingProcesses().filter(
        (each) =>
          this.#owns(each) || family.some(({ pid, command }) => pid === each.pid && command === each.command),
      )
    await patiently(async () => {
      if (left().length > 0) throw new Error('Some still run.')
    }).catch(() => {})
    const survivors = left()
    for (const { pid } of survivors) signal(pid, 'SIGKILL')
    const ending = await run.ended
    if (ending.signal !== 'SIGKILL' && ending.code !== 0)
      throw new Error(`It ended by itself (${ending.code ?? ending.signal}): ${run.stderr()}`)
    return survivors.map(({ command }) => command)
  }

  /** The text of every question's file, by the question's id. */
  questionFiles(): ReadonlyMap<string, string> {
    const chat = join(this.profile, 'chat')
    const files = (existsSync(chat) ? readdirSync(chat) : []).map((id) => ({
      id,
      path: join(chat, id, 'question.json'),
    }))
    return new Map(
      files.filter(({ path }) => existsSync(path)).map(({ id, path }) => [id, readFileSync(path, 'utf8')]),
    )
  }

  async close(): Promise<void> {
    this.#closed = true
    // What is wrong with its end has been told by the step that is over.
    await this.kill().catch(() => {})
    await this.stage.close()
  }

  #newCloud(): FolderCloud {
    this.#clouds += 1
    return new FolderCloud({ pageSize: 5 }, join(this.folder, `cloud-${this.#clouds}`))
  }

  #owns({ command }: Process): boolean {
    return command.includes(`${this.folder}/`)
  }

  /** A clear that comes to its end starts the application anew, through a shell that waits for the old one's end. */
  async #killSuccessor(predecessor: number): Promise<readonly Process[]> {
    const successor = await patiently(async () => {
      const found = livingProcesses().find(
        (each) => each.pid !== predecessor && this.#owns(each) && each.command.includes(MAIN),
      )
      if (found?.command.startsWith(process.execPath) === false)
        throw new Error(`Still waits: ${found.command}`)
      return found
    })
    return successor === undefined ? [] : killAlone(successor.pid)
  }
}
