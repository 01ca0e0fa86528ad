/*
 * Checks that, of one sampled claim's hand-made quotes, `fileQuotes` keeps just the longest
 * located passage of a listed file, even when the claim is passed twice.
 */
import { expect, it } from 'vitest'
import { citedAnswer } from '../../../../test/support/questions/cited-answers'
import { fileQuotes } from './located-quotes'

it('gives the quotes that stand in a file, with its name, and no passage twice', async () => {
  const { version } = await citedAnswer('quick')
  const [claim] = version.initial.A?.claims ?? []
  if (!claim) throw new Error('No sample')
  // M9 is not among the materials below, so 'gone' drops out for want of a title although its
  // check says verbatim.
  const texts = {
    M1: ['four weeks’ notice', 'with four weeks’ notice to the end', 'never written'],
    M9: ['gone'],
  }
  const quotes = Object.entries(texts).flatMap(([sourceId, own]) =>
    own.map((text) => ({ sourceId, text, kind: 'verbatim' as const })),
  )
  const cited = {
    ...version,
    snapshot: { ...version.snapshot, materials: [{ id: 'M1', title: 'Lease.pdf' }] },
    quoteChecks: quotes.map(({ sourceId, text }) => ({
      claimId: claim.claimId,
      sourceId,
      status: text === 'never written' ? ('not_found' as const) : ('verbatim' as const),
    })),
  }
  const quoting = { ...claim, quotes }
  // Of two equal texts from the doubled claim, the earlier place wins.
  expect(fileQuotes(cited, [quoting, quoting])).toEqual([
    { materialId: 'M1', title: 'Lease.pdf', text: 'with four weeks’ notice to the end' },
  ])
})
