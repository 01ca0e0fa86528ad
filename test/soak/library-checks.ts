/** Holds a freshly started application to its promises. Each check answers its violations in words. */
import { RestoreRefusal } from '../../src/core/chat/store/validation/refusal'
import { validateCommonSaved, validateForRecovery } from '../../src/core/chat/store/validation/saved-question'
import { messageOf } from '../../src/shared/basics/message-of'
import type { SavedQuestion } from '../../src/shared/question/view'
import type { Device, Running } from './device'
import type { Ledger, PromisedQuestion } from './ledger'
import { patiently } from './patiently'

/**
 * Compares what the ledger promises with what the application lists, what its files hold and, for
 * sync, what the cloud has received. `checkLibrary` joins the first three by question id and then
 * looks at the folders, while `checkCloud` syncs repeatedly until the cloud has caught up or
 * patience runs out. Both start the application if it is not running, and an empty result means
 * that no promise was broken. What exists beyond the promises is mostly tolerated, because a cut
 * request may have taken effect without its answer arriving.
 */
export async function checkLibrary(device: Device, ledger: Ledger): Promise<readonly string[]> {
  const run = await device.running()
  await patiently(async () => {
    // Only the flag is of interest here. A list read during indexing could lack questions and make
    // them look lost.
    if ((await run.invoke('chat.listPage', { limit: 1 })).indexing)
      throw new Error('The list stays unfinished.')
  })
  const listed = new Map((await run.invoke('chat.list', {})).map((item) => [item.questionId, item.status]))
  const files = device.questionFiles()

  // Answers the first fault found, in an order that matters: the later steps need a file that
  // exists and has passed validation.
  async function faultsOf(questionId: string): Promise<readonly string[]> {
    const file = files.get(questionId)
    const status = listed.get(questionId)
    // Ids in `gone` are not added to the loop below, so one gets here only because it is still
    // listed or still has a file.
    if (ledger.gone.has(questionId)) return ['was deleted or cleared, and is still there']
    if (file === undefined) return ['has no file']
    if (status === undefined) return ['is not listed']
    const promised = ledger.questions.get(questionId)
    // The first file of an ask that never resolved may be all there is.
    const invalid = whyInvalid(file, promised === undefined ? validateForRecovery : validateCommonSaved)
    if (invalid !== null) return [`is not valid: ${invalid}`]

    const saved: SavedQuestion = JSON.parse(file)
    // Nothing has been continued since the start, so a question that was cut must have left this
    // status by itself.
    if (status === 'running' || saved.run.status === 'running') return ['stays "running"']
    if (status !== saved.run.status) return [`is listed as ${status}, and saved as ${saved.run.status}`]
    // A question that was never promised need only be valid and consistently listed.
    return promised === undefined ? [] : [...losses(saved, promised), ...(await checkOpens(run, questionId))]
  }

  const violations: string[] = []
  // The union finds an id that is missing from any one side: a promised question without a file,
  // or a file that is not listed.
  for (const questionId of new Set([...ledger.questions.keys(), ...listed.keys(), ...files.keys()])) {
    violations.push(...(await faultsOf(questionId)).map((fault) => `${questionId} ${fault}`))
  }
  return [...violations, ...(await checkFolders(run, ledger))]
}

/** An exchange that was cut must be made up for. */
export async function checkCloud(device: Device, ledger: Ledger): Promise<readonly string[]> {
  const run = await device.running()
  // The kill may have come before the activity had switched sync on.
  await run.invoke('sync.setEnabled', { enabled: true })
  // Each attempt syncs again and reads the records afresh; when patience ends, the last error
  // becomes the violation.
  return await patiently(async () => {
    const status = await run.invoke('sync.syncNow', {})
    if (status.state !== 'ok' || status.pending !== 0) throw new Error(`it stays ${JSON.stringify(status)}`)
    const records = new Map(device.cloud.records().map(({ recordName, fields }) => [recordName, fields]))
    const behind = [
      ...[...ledger.folders].filter(([id, name]) => records.get(id)?.['name'] !== name),
      ...[...ledger.questions].filter(([id, { text, messages }]) => {
        // A missing record turns into the word "undefined", which contains none of the promised
        // texts, so the question counts as behind.
        const body = String(records.get(`${id}#${id}`)?.['viewJSON'])
        return ![text, ...messages].every((words) => body.includes(words))
      }),
    ]
    if (behind.length > 0)
      throw new Error(`the cloud lacks the newest of ${behind.map(([id]) => id).join(', ')}`)
    return []
  }).catch((error) => [`sync does not catch up: ${messageOf(error)}`])
}

/**
 * Text that does not parse is reported as invalid too, since parsing happens inside the `try`.
 */
function whyInvalid(file: string, validate: (view: unknown) => void): string | null {
  try {
    validate(JSON.parse(file))
    return null
  } catch (error) {
    return error instanceof RestoreRefusal ? `${error.reason}, ${error.check}` : messageOf(error)
  }
}

/**
 * Looks in one direction only. With 3 files promised and 2 stored, one loss is reported; a fourth
 * file or an unpromised message, perhaps from a cut request, is accepted.
 */
function losses({ snapshot }: SavedQuestion, { text, messages, files }: PromisedQuestion): readonly string[] {
  const kept = [snapshot.question, ...snapshot.additions.map((message) => message.text)]
  const lost = [text, ...messages].filter((words) => !kept.includes(words)).map((words) => `"${words}"`)
  if (snapshot.materials.length < files) lost.push('an attached file')
  return lost.map((what) => `has lost ${what}`)
}

/** The application's own judgement, which takes in the stored files and pages. */
async function checkOpens({ invoke }: Running, questionId: string): Promise<readonly string[]> {
  const view = await invoke('chat.get', { questionId })
  if (view === null) return ['cannot be opened']
  return view.run.resumable ? [] : [`cannot be taken up again: ${view.run.notResumableReason}`]
}

/**
 * A degraded folder list ends the check at once, because comparing its entries would only repeat
 * that fault for each folder.
 */
async function checkFolders({ invoke }: Running, ledger: Ledger): Promise<readonly string[]> {
  const { degraded, folders, assignments } = await invoke('chat.folderList', {})
  if (degraded !== null) return [`the folders are ${degraded}`]
  const names = new Map(folders.map(({ id, name }) => [id, name]))
  const lostFolders = [...ledger.folders].filter(([id, name]) => names.get(id) !== name)
  // A question without an assignment gives undefined here, and so counts as lost from its folder.
  const lostFilings = [...ledger.filings].filter(([id, folderId]) => assignments[id] !== folderId)
  return [
    ...lostFolders.map(([, name]) => `the folder "${name}" is lost`),
    ...lostFilings.map(([id]) => `${id} is no longer in its folder`),
  ]
}
