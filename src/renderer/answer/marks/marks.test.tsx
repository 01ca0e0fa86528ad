import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { correctedQuestion } from '../../../../test/support/questions/corrected-question'
import { sampleView } from '../../../../test/support/questions/question-run'
import type { QuickAnswer, QuickItem } from '../../../shared/question/answer/quick-answer'
import type { CheckedClaim, CheckFinding } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import { Fold } from '../../controls/fold'
import { i18n } from '../../texts/i18n'
import { templateSeatName } from '../model/seats'
import { Cites } from './cites'
import { explainMark } from './mark-explanation'
import { quickMark } from './origin-mark'
import { Fields } from './section'

afterEach(cleanup)

const { t } = i18n
const view = await sampleView({ staging: { pages: true, statement: true } })
const version = view.versions[0] as VersionState
const own = version.checked?.find(({ owner, mark }) => owner === 'A' && mark === 'agreed') as CheckedClaim
const adopted = version.checked?.find(({ source }) => source) as CheckedClaim
const [nameA, nameB] = [templateSeatName(view, version, 'A'), templateSeatName(view, version, 'B')]

it('a fold asks its caller to open, except for a click on a control in its row, and holds no body while closed', () => {
  const onOpen = vi.fn()
  const row = (
    <>
      Title <button type="button">Panel</button>
    </>
  )
  render(
    <Fold open={false} onOpen={onOpen} row={row}>
      Body
    </Fold>,
  )
  fireEvent.click(screen.getByText('Panel'))
  expect(onOpen).not.toHaveBeenCalled()
  fireEvent.click(screen.getByText('Title'))
  expect(onOpen.mock.calls).toEqual([[true]])
  expect(screen.queryByText('Body')).toBeNull()
})

it('fields without a value are left out, and so is a list of none', () => {
  const empty = [null, undefined, '', false].map((value) => ['Cost', value] as const)
  expect(render(<Fields rows={empty} />).container.innerHTML).toBe('')
  expect(render(<Fields rows={[...empty, ['Count', 0]]} />).container.textContent).toBe('Count0')
})

it('each source gets one cite, and other evidence none', () => {
  const onCite = vi.fn()
  render(<Cites view={view} version={version} ids={['S3', 'M1', 'S3', 'A.c1.v1']} onCite={onCite} />)
  fireEvent.click(screen.getByRole('button'))
  expect(onCite.mock.calls).toEqual([['S3']])
})

it.each<[Partial<QuickItem>, boolean, object, paired?: string]>([
  [{ mark: 'disputed', source: adopted.source }, false, { label: 'Both agree after checking sources' }],
  [{ mark: 'agreed' }, true, { label: 'Both say so', seats: ['claude', 'codex'] }, 'B.c1.v1'],
  [{ mark: 'agreed' }, true, { label: 'Claude, confirmed by GPT', seats: ['claude', 'codex'] }],
  [{ mark: 'one_sided' }, true, { label: 'To be re-checked', seats: [] }],
  [{ mark: 'one_sided' }, false, { label: 'Only Claude says so', seats: ['claude'] }],
  [{ mark: 'disputed' }, false, { label: 'Still disputed', warn: true }],
])('marks quick row %#', (row, requiresNewEvidence, mark, paired) => {
  const item = (version.answer as QuickAnswer).sections[0]?.items[0] as QuickItem
  const finding: CheckFinding = {
    ...(own.finding as CheckFinding),
    verdict: 'not_checked',
    requiresNewEvidence,
  }
  const entry = { ...item, claimId: own.claim.claimId, owner: own.owner, source: undefined, ...row }
  const checked = [{ ...own, findings: [finding] }]
  expect(quickMark(t, view, { ...version, checked }, { entry, paired: paired ?? null })).toMatchObject(mark)
})

describe("a mark's explanation", () => {
  const explain = (entry: CheckedClaim, pairedWith?: CheckedClaim) => {
    const { title, rows } = explainMark(t, { view, version, entry, pairedWith })
    return { title, ...Object.fromEntries(rows) }
  }
  const citing = (entry: CheckedClaim, ...evidenceIds: string[]) => ({
    ...entry,
    claim: { ...entry.claim, text: 'Text.', evidenceIds },
  })

  it('tells both claims of a merged row, and their sources before any material', () => {
    expect(explain(citing(own, 'M1', 'S2'), citing({ ...own, owner: 'B' }, 'S1', 'S2'))).toEqual({
      title: 'Both agree (reached independently)',
      Answers: [`${nameA}: Text.`, `${nameB}: Text.`],
      Check: [`${nameB} explicitly judged it supported: ${own.finding?.checkableReason}`],
      Basis: ['Sources [2] [1]'],
    })
  })

  it('does not say that both agree on a claim which its own author has corrected', async () => {
    const correction = { passage: '4 days', text: '3 days', claimIds: ['A.c1.v1'] }
    const run = correctedQuestion({ says: 'It takes 4 days.', ownEdits: [correction] }, { says: 'Ask.' })
    await run.engine.run()
    const entry = run.version.checked?.[0] as CheckedClaim
    expect(entry.mark).toBe('agreed')
    const { title } = explainMark(t, { view: run.view(), version: run.version, entry })
    expect(title).toBe('Was wrong: corrected by Claude')
  })

  it('gives no reason where the other seat said nothing', () => {
    expect(explain({ ...citing(own, 'M1'), mark: 'one_sided', finding: null, findings: [] })).toMatchObject({
      title: `One side · ${nameA}`,
      Check: [`${nameB} took no position on this`],
      Basis: ['Your material: M1'],
    })
  })

  it('tells of an adopted statement what it replaced, who confirmed it and what it quotes', () => {
    const { source, claim } = adopted
    if (!source) throw new Error('No sample')
    expect(explain(adopted)).toMatchObject({
      'Source confirmation': [expect.stringContaining(source.reason)],
      Basis: [expect.stringContaining(`] ${claim.quotes[0]?.text}`)],
    })
    const replacing = (originals: typeof source.originals = []) =>
      explain({
        ...adopted,
        source: { ...source, originals, replacedClaimIds: originals.map((each) => each.claimId) },
      })
    expect(replacing([{ claimId: own.claim.claimId, owner: 'A', text: 'Old.' }])).toMatchObject({
      Answers: [`${nameA}: Old.`],
      Check: [own.finding?.checkableReason],
    })
    expect(replacing([])).toMatchObject({
      Answers: ['Supplement; no replaced original'],
      Check: ['Source supplement'],
    })
  })
})
