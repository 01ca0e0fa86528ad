import { expect, it } from 'vitest'
import { citedAnswer } from '../../../test/support/questions/cited-answers'
import { withPlainReferences } from './plain-references'

it('names claims and sources as the reader knows them, in all that the seats remark', async () => {
  const { view, version } = await citedAnswer('quick', { disagreement: true })
  const remarks = [
    ['S1 contradicts A.c1.v1.', '[1] contradicts “Cooler radiators raise efficiency by about a quarter”.'],
    ['[S2] and S99 agree with B.conclusion.v1', /^\[2\] and S99 agree with “Replace it, .{20,60}…”$/],
  ] as const
  for (const [written, read] of remarks) {
    const checked = (version.checked ?? []).map((entry) => ({
      ...entry,
      finding: entry.finding && { ...entry.finding, checkableReason: written },
    }))
    const shown = withPlainReferences({ ...view, versions: [{ ...version, checked }] })
    const reason = shown.versions[0]?.checked?.find(({ finding }) => finding)?.finding?.checkableReason
    if (typeof read === 'string') expect(reason).toBe(read)
    else expect(reason).toMatch(read)
  }
})
