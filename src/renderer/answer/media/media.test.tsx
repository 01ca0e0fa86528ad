import { act, fireEvent, render, screen } from '@testing-library/react'
import { describe, expect, it } from 'vitest'
import { type Answered, citedAnswer, withAnswer } from '../../../../test/support/questions/cited-answers'
import { sourceRecord } from '../../../../test/support/questions/stand-in-sources'
import { bridgeUnderTest } from '../../../../test/support/window/page-bridge'
import type { DeepAnswer } from '../../../shared/question/answer/deep-synthesis'
import type { QuestionSnapshot } from '../../../shared/question/snapshot'
import '../../texts/i18n'
import { ChatAnswerMedia } from './answer-media'
import { ChatAnswerSourceChips } from './source-chips'

const main = bridgeUnderTest()
const deep = withPictures(await citedAnswer('deep'))
const quick = await citedAnswer('quick')

const deepWith = (changes: Partial<QuestionSnapshot>) => ({
  view: deep.view,
  version: { ...deep.version, snapshot: { ...deep.version.snapshot, ...changes } },
})

/** Each page offers some, or none. */
function withPictures(cited: Answered<DeepAnswer>, imageUrls = ['https://a.example/chart.png']) {
  const sources = cited.view.sources.map((source) => ({ ...source, record: { ...source.record, imageUrls } }))
  return { ...cited, view: { ...cited.view, sources } }
}

const picturesFrom = (host: string) => ({
  questionId: deep.view.questionId,
  questionVersion: 1,
  images: [
    {
      key: host,
      sourceId: 'S1',
      pageUrl: `https://${host}/`,
      host,
      title: null,
      dataUrl: 'data:,',
      width: 0,
      height: 0,
    },
  ],
})

describe('the pictures', () => {
  it('are those of the shown version, and leave when they are broken', async () => {
    const requests = main.hold('chat.answerImages')
    const { rerender, container } = render(<ChatAnswerMedia {...deep} />)
    rerender(<ChatAnswerMedia {...deepWith({ questionVersion: 2 })} />)
    await act(async () => requests.answer(picturesFrom('new.example'), 1))
    await act(async () => requests.answer(picturesFrom('late.example'), 0))
    expect(screen.getByRole('link').title).toBe('Open the source page: new.example')
    fireEvent.error(screen.getByAltText('Picture from new.example'))
    expect(container.innerHTML).toBe('')
  })

  it('are asked for only with the web on and where a page offers any; their failure shows nothing', async () => {
    main.fail('chat.answerImages')
    const { rerender, container } = render(<ChatAnswerMedia {...deepWith({ web: 'off' })} />)
    rerender(<ChatAnswerMedia {...withPictures(deep, [])} />)
    expect(main.sent('chat.answerImages')).toEqual([])
    await act(async () => rerender(<ChatAnswerMedia {...deep} />))
    expect(main.sent('chat.answerImages')).toHaveLength(1)
    expect(container.innerHTML).toBe('')
  })
})

describe('the chips', () => {
  const sources = [
    sourceRecord({ sourceId: 'S1', requestUrl: 'https://a.example/1' }),
    sourceRecord({ sourceId: 'S2', requestUrl: 'https://a.example/2' }),
    sourceRecord({ sourceId: 'S3', status: 'timeout' }),
    sourceRecord({ sourceId: 'S4', originalUrl: 'javascript:alert(1)' }),
    ...['S5', 'S6', 'S7', 'S8'].map((sourceId) => sourceRecord({ sourceId })),
  ].map((record) => ({ record, layers: null }))
  const citedSourceIds = ['S2', 'S1', 'S3', 'S4', 'S8', 'S7', 'S6', 'S5']

  it.each([
    [withAnswer(quick, { sections: [], citedSourceIds }), 'Sourcesa.examples8.example+3'],
    [
      withAnswer(deep, { paragraphs: [], citedSourceIds }),
      'Sourcesa.examples8.examples7.examples6.example+1',
    ],
  ])('name each site once, by its first cited page that was read', ({ view, version }, text) => {
    const { container } = render(<ChatAnswerSourceChips view={{ ...view, sources }} version={version} />)
    expect(container.textContent).toBe(text)
    expect(screen.getByRole('link', { name: 'a.example' }).title).toBe('https://a.example/2')
  })
})
