/** The helper's receipt: its proof that the leaf, and all that the leaf started, has ended. */
import { constants } from 'node:os'

export const MAX_RECEIPT_BYTES = 4_096

/** The third number of a process's line stays below this. */
const THIRD_NUMBER_BOUND = 1_000_000
const ID = '[1-9]\\d*'

const processLine = (who: string): string =>
  `${who} (?<${who}>${ID}) ${ID} (?<${who}Third>\\d+) (?<${who}Group>${ID}) (?<${who}Parent>${ID}) (?<${who}User>\\d+)\n`
const EXECUTED = 'policy-result 1 policy 1 1 1\ndrained (?<status>\\d+) 1 [01] [01]\n'
const WITHHELD = 'not-admitted\ndrained 18432 0 0 0\n'
const RECEIPT = new RegExp(`^${processLine('supervisor')}${processLine('born')}(?:${EXECUTED}|${WITHHELD})$`)

/** What this process knows without the helper's word. */
type KnownIds = { readonly helper?: number; readonly parent: number; readonly user?: number }

type LeafEnd = { readonly exitCode: number | null; readonly signal: string | null }

type Receipt = {
  /** Whether its numbers are those of our helper, and of a child of that helper. */
  readonly fitsIds: boolean
  /** Null for a leaf that the helper withheld. */
  readonly leaf: LeafEnd | null
}

/** Null for a text of neither form. */
export function readReceipt(text: string, known: KnownIds): Receipt | null {
  const said = RECEIPT.exec(text)?.groups
  if (!said) return null
  const { supervisor, supervisorThird, supervisorGroup, supervisorParent, supervisorUser } = said
  const { born, bornThird, bornGroup, bornParent, bornUser, status } = said
  const isOurHelper =
    Number(supervisor) === known.helper &&
    supervisorGroup === supervisor &&
    Number(supervisorParent) === known.parent &&
    Number(supervisorUser) === known.user
  const isItsChild =
    born !== supervisor &&
    bornGroup === supervisorGroup &&
    bornParent === supervisor &&
    bornUser === supervisorUser
  const isInBounds = Math.max(Number(supervisorThird), Number(bornThird)) < THIRD_NUMBER_BOUND
  return {
    fitsIds: isOurHelper && isItsChild && isInBounds,
    leaf: status === undefined ? null : fromWaitStatus(Number(status)),
  }
}

function fromWaitStatus(status: number): LeafEnd {
  const signal = status % 128
  if (signal === 0) return { exitCode: Math.floor(status / 256), signal: null }
  const named = Object.entries(constants.signals).find(([, number]) => number === signal)
  return { exitCode: null, signal: named?.[0] ?? `UNKNOWN_SIGNAL_${signal}` }
}
