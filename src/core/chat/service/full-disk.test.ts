/** A disk that fills up under a question, and has room again later. */
import { renameSync, writeFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { library } from '../../../../test/support/questions/chat-service'

vi.mock('node:fs/promises', async (load) => {
  const real = await load<typeof import('node:fs/promises')>()
  return { ...real, writeFile: vi.fn(real.writeFile) }
})

vi.mock('node:fs', async (load) => {
  const real = await load<typeof import('node:fs')>()
  return { ...real, writeFileSync: vi.fn(real.writeFileSync) }
})

const full = () => Object.assign(new Error('no space left on device'), { code: 'ENOSPC' })

/** The disk takes that many writes of questions, until there is room. */
function onSmallDisk(writes: number) {
  const shelf = library()
  const disk = { left: writes }
  const rename = (from: string, to: string) => {
    if (disk.left <= 0) throw full()
    disk.left -= 1
    renameSync(from, to)
  }
  const makeRoom = () => {
    disk.left = Number.POSITIVE_INFINITY
  }
  return { ...shelf, ...shelf.open({ files: { rename } }), makeRoom, disk }
}

const STOPPED = {
  run: { status: 'interrupted', phase: null, resumable: true, offers: ['view_current', 'continue_check'] },
  failure: { reason: 'disk_full' },
}

test('a question goes on where the disk was full, and nothing that was finished is asked again', async () => {
  let taken = 2
  for (; ; taken += 1) {
    const { chat, ask, finished, pushes, makeRoom } = onSmallDisk(taken)
    const questionId = await ask({ tier: 'deep' })
    const stopped = await finished(questionId)
    if (stopped.run.status === 'committed') break
    expect(stopped).toMatchObject(STOPPED)
    expect(pushes.at(-1)).toMatchObject(['chat.updated', { view: STOPPED }])
    await expect(async () => await chat.continueCheck(questionId)).rejects.toThrow('CHAT_QUESTION_NOT_SAVED')
    expect(chat.get(questionId)).toMatchObject(STOPPED)

    makeRoom()
    expect(await chat.continueCheck(questionId)).toEqual({ started: true })
    const { run, failure, versions, timing } = await finished(questionId)
    expect([run.status, failure, versions[0]?.notices]).toEqual(['committed', null, []])
    expect(pushes.at(-1)).toMatchObject(['chat.updated', { view: { run: { status: 'committed' } } }])
    const paid = timing.phases.filter(({ outcome }) => outcome === 'completed')
    const calls = paid.map(({ slot, phase }) => `${slot} ${phase}`)
    expect(calls).toEqual([...new Set(calls)])
  }
  expect(taken).toBeGreaterThan(10)
})

test('no money beyond the dollar line is spent because nobody could be asked for it', async () => {
  let taken = 2
  for (; ; taken += 1) {
    const { script, chat, ask, finished, makeRoom } = onSmallDisk(taken)
    script.reset({ usage: { input: 1_000, output: 500_000 } })
    const questionId = await ask()
    const stopped = await finished(questionId)
    if (stopped.run.status === 'stopped_at_boundary') break
    makeRoom()
    expect(await chat.continueCheck(questionId)).toEqual({ started: true })
    const { run, versions } = await finished(questionId)
    expect(run.status).toBe('stopped_at_boundary')
    expect(versions[0]).toMatchObject({ stoppedBy: 'spend', spendHold: { capUsd: 2 } })
  }
  expect(taken).toBeGreaterThan(4)
})

test('what a full disk has kept from the file is saved when the application quits, if there is room by then', async () => {
  const { script, open, onDisk, chat, ask, finished, makeRoom } = onSmallDisk(8)
  const questionId = await ask()
  await finished(questionId)
  const paidFor = () =>
    onDisk(questionId).timing.phases.filter(({ outcome }) => outcome === 'completed').length
  expect(paidFor()).toBeLessThan(script.calls.length)
  makeRoom()
  await chat.dispose(0)
  expect(paidFor()).toBe(script.calls.length)
  expect(open().chat.get(questionId)?.run.resumable).toBe(true)
})

test('a message that a full disk has kept out of a running question is sent again, not twice', async () => {
  const { script, chat, ask, finished, makeRoom, disk } = onSmallDisk(1_000)
  script.hold({ phase: 'initial' })
  const questionId = await ask()
  disk.left = 0
  const send = () => chat.interject(questionId, 'And with a dog?', 'soft', [])
  await expect(send()).rejects.toThrow('CHAT_QUESTION_NOT_SAVED')
  expect(await finished(questionId)).toMatchObject(STOPPED)

  makeRoom()
  script.reset()
  await send()
  const { run, snapshot, versions } = await finished(questionId)
  expect(run.status).toBe('committed')
  expect(snapshot.additions.map(({ text }) => text)).toEqual(['And with a dog?'])
  expect(versions.flatMap(({ notices }) => notices)).not.toContain('app_restarted')
})

test('a disk that takes a new folder and no file in it keeps neither', async () => {
  const { ask, folders } = onSmallDisk(1_000)
  vi.mocked(writeFileSync).mockImplementationOnce(() => {
    throw full()
  })
  await expect(ask()).rejects.toThrow('CHAT_QUESTION_NOT_SAVED')
  expect(folders()).toEqual([])
})

test('a disk that is full when a file is read or sent is named', async () => {
  const { userData, open, ask, folders } = onSmallDisk(1_000)
  const path = join(userData, 'lease.txt')
  writeFileSync(path, 'The flat has a balcony.')
  vi.mocked(writeFile).mockRejectedValueOnce(full())
  await expect(ask({ materials: [{ path }] })).rejects.toThrow('CHAT_QUESTION_NOT_SAVED')
  expect(folders()).toEqual([])

  const pdf = join(userData, 'lease.pdf')
  writeFileSync(pdf, 'any')
  const { chat } = open({ extract: () => Promise.reject(new Error('no copy', { cause: full() })) })
  const { materials } = await chat.prepareMaterials([{ path: pdf }])
  expect(materials).toMatchObject([{ status: 'rejected', reason: 'disk_full' }])
})
