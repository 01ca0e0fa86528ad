/*
 * Checks what a view looks like once it is projected for the cloud: names of attached files become
 * numbered placeholders, and private members go. One entry point takes the whole view; the other
 * takes a few separate texts and uses the view to know the names. The last test covers the way
 * back, where a pulled view regains the titles that this computer knows.
 */
import { expect, test } from 'vitest'
import { questionTitle } from '../../core/chat/store/view/titles'
import { ProjectionDepthError } from './depth'
import { keepLocalMaterialTitles } from './local-titles'
import { projectConversationTexts, projectForSync } from './project'

/**
 * The language picks the placeholder's word. A view without an output scope counts as Chinese,
 * which is why some tests below expect 附件.
 */
const snapshot = (materials: unknown[], language = 'en') => ({ outputScope: { language }, materials })

/** A question under a title, with one file. */
function questionTitled(title: string, fileName: string, question: string) {
  // The file is first in its list but has the id M7, so a 7 in a result comes from the id and not
  // from the position.
  return { title, materials: [{ id: 'M7', fileName }], snapshot: { ...snapshot([]), question } }
}

test.each([
  [
    'Report.pdf',
    '(Report.pdf) 见Report.pdf MyReport.pdf Report.pdfx',
    '(Attachment 7) 见Attachment 7 MyReport.pdf Report.pdfx',
  ],
  ['年度报告', 'x年度报告y', 'xAttachment 7y'],
  ['\u3000a.md\u0085', 'see a.md.', 'see Attachment 7.'],
  ['a😀b', 'a😀b', 'a😀b'],
  ['Attachment 3', 'Attachment 3', 'Attachment 3'],
  ['cafe\u0301.txt', 'café.txt cafe\u0301.txt', 'Attachment 7 Attachment 7'],
  ['café.txt', 'cafe\u0301.txt', 'Attachment 7'],
  ['a$&(.txt', 'a$&(.txt', 'Attachment 7'],
  ['plan\ud83d', 'plan😀', 'plan😀'],
  ['tax_return [1].txt', '**tax\\_return \\[1].txt**', '**Attachment 7**'],
  ['a\\_b.txt', 'a\\_b.txt a\\\\\\_b.txt a_b.txt', 'Attachment 7 Attachment 7 a_b.txt'],
  ['divorce-settlement.pdf', 'Who pays, by divorce-settl…', 'Who pays, by Attachment 7…'],
  ['divorce-settlement.pdf', 'Who pays, by divo…', 'Who pays, by Attachment 7…'],
  ['divorce-settlement.pdf', 'Who pays, by div… or divorce', 'Who pays, by div… or divorce'],
  ['divorce-settlement.pdf', 'Who pays, by div…', 'Who pays, by div…'],
  ['orce-settlement.pdf', 'Who pays, by divorce…', 'Who pays, by divorce…'],
  ['年度报告摘要.pdf', '请总结年度报告…', '请总结Attachment 7…'],
  ['Attachment 1 of 3.pdf', 'See Attachment 1…', 'See Attachment 1…'],
])('the name %j in %j', (fileName, title, expected) => {
  const view = questionTitled(title, fileName, `What is ${fileName}?`)
  expect(projectForSync(view).title).toBe(expected)
  expect(projectConversationTexts(view, { title })).toEqual({ title: expected })
})

test('a name is found where a text has ordinary blanks for those of the file', () => {
  const view = questionTitled('t', 'Shot at 3.14\u202fPM.png', 'What does "Shot at 3.14 PM.png" show?')
  expect(projectForSync(view).snapshot).toMatchObject({ question: 'What does "Attachment 7" show?' })
})

// The titles come from the real title function. In the last two rows it cuts within the name, so
// the ellipsis stays behind the placeholder.
test.each([
  ['Layoffs  Berlin\u00a02026.pdf', 'Layoffs  Berlin\u00a02026.pdf', 'See Attachment 7'],
  ['Layoffs  Berlin and Hamburg in 2026.pdf', 'Layoffs  Berlin and Hamburg in 2026.pdf', 'See Attachment 7…'],
  ['layoffs_berlin_and_hamburg_2026.pdf', 'layoffs\\_berlin\\_and\\_hamburg\\_2026.pdf', 'See Attachment 7…'],
])(
  'the title holds nothing of the name %j, which the question writes as %j',
  (fileName, written, expected) => {
    const question = `See ${written}`
    const view = questionTitled(questionTitle(question), fileName, question)
    expect(projectForSync(view).title).toBe(expected)
  },
)

// The last word is also the start of the file's name, and long enough to count, but the question
// goes on with "insurance, and" and not with that name.
test('a title that was cut in an ordinary word keeps it', () => {
  const title = 'What covers travel and car insurance…'
  const view = questionTitled(
    title,
    'insurance-2026.pdf',
    'What covers travel and car insurance, and from when?',
  )
  expect([projectForSync(view).title, projectConversationTexts(view, { title })]).toEqual([title, { title }])
})

test('the longest name and the smallest number win, and a version has its own numbers and language', () => {
  const text = 'plan.txt, plan.txt.bak, late.doc'
  // M02 is no valid number because of its zero, so its position counts and gives 2. Three
  // materials share plan.txt, and 2 is smaller than 10 and 12. In texts the smallest number stands
  // for the name, while each material's own title keeps its own number.
  const materials = [
    { id: 'M10', title: 'plan.txt' },
    { id: 'M02', title: 'plan.txt' },
    { id: 'M3', title: 'plan.txt.bak' },
  ]
  // The null still takes up a position, so late.doc, which has no id, becomes 3. This snapshot
  // does not know plan.txt.bak, whose number comes from the names of the whole view.
  const own = snapshot([{ id: 'M12', title: 'plan.txt' }, null, { title: 'late.doc' }], 'zh')
  expect(
    projectForSync({ title: text, snapshot: snapshot(materials), versions: [text, { text, snapshot: own }] }),
  ).toEqual({
    title: 'Attachment 2, Attachment 3, Attachment 3',
    snapshot: snapshot([
      { id: 'M10', title: 'Attachment 10' },
      { id: 'M02', title: 'Attachment 2' },
      { id: 'M3', title: 'Attachment 3' },
    ]),
    versions: [
      '附件 2, 附件 3, 附件 3',
      {
        text: '附件 12, 附件 3, 附件 3',
        snapshot: snapshot([{ id: 'M12', title: '附件 12' }, null, { title: '附件 3' }], 'zh'),
      },
    ],
  })
})

test('private members are dropped, identifying texts kept, the view untouched, and a second run changes nothing', () => {
  // Parsed from JSON because there "__proto__" becomes a member of its own; in an object literal
  // it would set the prototype.
  const given = `{"materials":[{"id":"M1","fileName":"a.pdf"}],"spend":1,"unknown":1,"origin":"phone",
    "seats":{"A":[{"credentialRef":"k","__proto__":{"credentialRef":"k","note":"a.pdf"}}]},
    "sources":[{"url":"a.pdf","sourceHash":["a.pdf"],"id":{"note":"a.pdf"},"aliasUrls":["a.pdf"]}]}`
  const view = JSON.parse(given)
  const projected = projectForSync(view)
  expect(JSON.stringify(projected)).toBe(
    '{"origin":"phone","seats":{"A":[{"__proto__":{"note":"附件 1"}}]},' +
      '"sources":[{"url":"a.pdf","sourceHash":["a.pdf"],"id":{"note":"附件 1"},"aliasUrls":["附件 1"]}]}',
  )
  expect(JSON.stringify(view)).toBe(JSON.stringify(JSON.parse(given)))
  // The materials are gone after the first run, so the second knows no names and must leave the
  // placeholders alone. Comparing the JSON covers the order of the members too.
  expect(JSON.stringify(projectForSync(projected))).toBe(JSON.stringify(projected))
})

test('only a title may have been cut within a name, and no sentence of a file goes with a change', () => {
  // "plan" is a long enough start of plan-b.txt to be replaced in a title, but this is a version's
  // text. The quote from M1, an attached file, becomes null, while the one from S1 stays.
  const view = {
    materials: [{ id: 'M1', fileName: 'plan-b.txt' }],
    versions: [
      { text: 'I have a plan…', edits: [{ quote: { sourceId: 'M1', text: 'Secret' } }] },
      { edits: [{ quote: { sourceId: 'S1', text: 'Public' } }, { quote: null }] },
    ],
  }
  expect(projectForSync(view).versions).toEqual([
    { text: 'I have a plan…', edits: [{ quote: null }] },
    view.versions[1],
  ])
})

test('a placeholder title is not rewritten for a file that is named like a part of it', () => {
  // "Attachment" has no number, so it counts as a file's name. Replacing it again within the new
  // title would give "Attachment 2 2".
  const projected = projectForSync({ snapshot: snapshot([{ id: 'M2', title: 'Attachment' }]) })
  expect(projected.snapshot).toEqual(snapshot([{ id: 'M2', title: 'Attachment 2' }]))
})

test('100 levels are projected, 101 are not', () => {
  // The view is level 1 and the arrays make up the rest, so 100 levels means 99 nested arrays.
  const nested = (levels: number) => ({ run: JSON.parse('['.repeat(levels - 1) + ']'.repeat(levels - 1)) })
  expect(projectForSync(nested(100))).toEqual(nested(100))
  expect(() => projectForSync(nested(101))).toThrow(ProjectionDepthError)
  expect(() => projectConversationTexts(nested(101), { title: '' })).toThrow(ProjectionDepthError)
})

test('only placeholders of known materials get their local titles back', () => {
  const titled = (...titles: string[]) =>
    snapshot(titles.map((title, index) => ({ id: `M${index + 1}`, title })))
  const pulled = titled('Attachment 1', 'Renamed', '附件 3')
  const incoming = { snapshot: pulled, versions: [{ snapshot: pulled }, 5] }
  // For M1 the local placeholder is passed over and the first real title, Plan.docx, wins over
  // Later. M2 stays Renamed despite the local Old, since only placeholders are replaced, and M3
  // has no local title.
  const local = {
    snapshot: titled('附件 1', 'Old'),
    versions: [{ snapshot: titled('Plan.docx') }, { snapshot: titled('Later') }],
  }
  const kept = titled('Plan.docx', 'Renamed', '附件 3')
  expect(keepLocalMaterialTitles(incoming, local)).toEqual({
    snapshot: kept,
    versions: [{ snapshot: kept }, 5],
  })
  // The incoming view must not have been changed in place.
  expect(pulled).toEqual(titled('Attachment 1', 'Renamed', '附件 3'))
})
