/*
 * Checks the counts, places and refusals of a measuring job on short texts whose results can be
 * worked out by hand. Some tests go through measure(), which throws when the job is refused and
 * holds the statistics against their schema; others call the job, the word counter or the
 * paragraph functions directly.
 */
import { expect, test } from 'vitest'
import { type ResearchAnalysis, researchReportStatisticsSchema } from '../../../shared/research/index.ts'
import type { Language } from '../../../shared/text/index.ts'
import type { ReadUnit } from './material.ts'
import { runMeasureJob } from './measure-worker.ts'
import { fingerprint, measureReportText, paragraphForm } from './paragraphs.ts'
import { createWordCounter } from './words.ts'

const unit = (ordinal: number, ...passages: string[]): ReadUnit => ({
  ordinal,
  title: `Chapter ${ordinal + 1}`,
  unit: 'chapter',
  complete: true,
  passages,
})

function measure(analysis: ResearchAnalysis, material: ReadUnit[], language: Language = 'en-US') {
  const answer = runMeasureJob({ analysis, material, language })
  if (!answer.ok) throw new Error('mismatch' in answer ? answer.mismatch : answer.error)
  expect(researchReportStatisticsSchema.safeParse(answer.report.statistics).error).toBeUndefined()
  return answer.report
}

const FERRY = [
  unit(
    0,
    'Grace said grace in the Ferry. “Mr. Lee is late,” said Grace.\n***\nThe tide table was wrong. Tide tables are.',
  ),
  unit(2, 'Tide, tide! Mr. Lee\nwrote to Grace — and Will would not.'),
]

test('people and terms are counted as they are written, and a term may begin a sentence', () => {
  const { analysis, statistics } = measure(
    {
      cast: [{ name: 'Grace' }, { name: 'Lee', aliases: ['Mr. Lee'] }, { name: 'Nobody' }],
      terms: [{ term: 'tide table' }, { term: 'harbour' }],
      promises: [
        { label: 'late', setup: 1, payoff: 3 },
        { label: 'unread', setup: 2 },
      ],
      rhythm: [
        { label: 'turn', chapter: 2 },
        { label: 'end', chapter: 3 },
      ],
    },
    FERRY,
  )
  // Mentions go by place in the material, so index 1 is chapter 3. The two paragraphs of chapter 1
  // have 50 and 35 characters without blanks; the stars count for nothing. “Mr. Lee” starts after
  // 26 of these 85, which gives 0.306, and “tide table” after 50 + 3, which gives 0.624.
  expect(statistics.entities).toEqual([
    { name: 'Grace', kind: 'cast', mentions: [2, 1], first: { unit: 0, at: 0 } },
    { name: 'Lee', kind: 'cast', mentions: [1, 1], first: { unit: 0, at: 0.306 } },
    { name: 'tide table', kind: 'term', mentions: [1, 0], first: { unit: 0, at: 0.624 } },
  ])
  // Only one paragraph has both names: in chapter 3 the line break parts Lee from Grace.
  expect(statistics.ties).toEqual([{ a: 'Grace', b: 'Lee', paragraphs: 1 }])
  // Chapter 2 was not read, as the ordinals are 0 and 2. So the promise set up there goes, while
  // the turn loses only its chapter. Nobody and the harbour are nowhere in the text.
  expect(analysis).toEqual({
    cast: [{ name: 'Grace' }, { name: 'Lee', aliases: ['Mr. Lee'] }],
    terms: [{ term: 'tide table' }],
    promises: [{ label: 'late', setup: 1, payoff: 3 }],
    rhythm: [{ label: 'turn' }, { label: 'end', chapter: 3 }],
  })
  expect(statistics.words.find(({ text }) => text === 'tide')).toMatchObject({
    count: 4,
    chapterCounts: [2, 2],
  })
})

test('where every printed line has its own break, paragraphs, sentences and names are whole all the same', () => {
  const paragraph =
    '“I had hoped to see you sooner,” said Grace, who had been waiting for Mr. Lee since the morning, and who was by no means certain that he would come at all. She looked at the harbour, where nothing moved but the gulls, and thought of everything that her aunt had said about Mr. Lee and about his ship.'
  // Breaks at blanks after at most 66 characters, so no word is cut. Unless the lines are joined
  // again, each counts as a paragraph of its own, and the 20 below don't come out.
  const printed = paragraph.replace(/(.{1,66})(?: |$)/g, '$1\n').trimEnd()
  const book = [unit(0, Array<string>(20).fill(printed).join('\n\n'))]
  const { statistics } = measure({ cast: [{ name: 'Grace' }, { name: 'Mr. Lee' }] }, book)
  expect(statistics.ties).toEqual([{ a: 'Grace', b: 'Mr. Lee', paragraphs: 20 }])
  expect(statistics.chapters[0]).toMatchObject({
    paragraphs: { length: 20 },
    characters: 20 * paragraph.replaceAll(' ', '').length,
  })
})

test.each([
  ['as it stands, whatever its marks', '"Mr. Lee is late", said Grace', undefined],
  ['over the end of a line', 'Mr. Lee wrote to Grace - and Will', undefined],
  ['with one letter changed', 'Mr. Lee is lato', 'analysis.opening: source quotation 2 does not match'],
  ['across a gap in what was read', 'Tide tables are. Tide, tide!', 'source quotation 2'],
])('a quotation %s', (_how, quoted, refusal) => {
  // The quotation under test is number 2, for the tip before it doesn't count as one. It is looked
  // for in every unit, whatever chapter the line below it names. The last case fails because its
  // words run from one passage into another.
  const opening = `> Grace said grace\n>\n> — Chapter 1\n\n> [!TIP]\n> Lie.\n\n> ${quoted}\n>\n> — Chapter 1`
  const answer = runMeasureJob({ analysis: { opening }, material: FERRY, language: 'en-US' })
  if (refusal)
    expect(answer).toMatchObject({ ok: false, mismatch: expect.stringContaining(refusal) as string })
  else expect(answer).toMatchObject({ ok: true, report: { statistics: { quotes: [{ at: 0 }, {}] } } })
})

test('all quotations that do not match are named at once', () => {
  const wrong = '> Nobody wrote this\n>\n> — Chapter 1'
  const analysis = { opening: wrong, prose: `> Grace said grace\n>\n> — Chapter 1\n\n${wrong}` }
  const { mismatch } = runMeasureJob({ analysis, material: FERRY, language: 'en-US' }) as { mismatch: string }
  // The numbers start anew in each section: the wrong quotation in prose is the second there.
  expect(mismatch.match(/analysis.\w+: source quotation \d/g)).toEqual([
    'analysis.opening: source quotation 1',
    'analysis.prose: source quotation 2',
  ])
})

test.each<[Language, string, string[]]>([
  ['th-TH', 'เรือข้ามฟาก เรือข้ามฟาก น้ำขึ้น', ['เรือ', 'ฟาก', 'น้ำ']],
  ['zh-CN', '渡船的灯灭了。她说这是渡船。', ['渡船']],
  ['vi-VN', 'Thuyền và thuyền', ['thuyền']],
])('words of %s are whole, and say something', (language, text, expected) => {
  const words = createWordCounter(language)([text])
  for (const word of expected) expect([...words.keys()]).toContain(word)
  for (const empty of ['这是', 'และ', 'và']) expect(words.has(empty)).toBe(false)
})

test.each<[Language, string, string, string]>([
  ['zh-CN', 'The ferry and the tide. The ferry and the Café.', 'ferry', 'the'],
  ['en-US', '渡船的灯灭了。她说这是渡船，这是OK的。', '渡船', '这是'],
  ['zh-CN', '東京の港へ。そして夜の東京。そして朝。', '東京', 'そして'],
  ['en-US', 'Con thuyền và dòng sông. Con thuyền và ánh trăng.', 'thuyền', 'và'],
  ['en-US', 'น้ำขึ้นและน้ำลง น้ำและเรือ', 'น้ำ', 'และ'],
  ['en-US', '그리고 나룻배 그리고 나룻배', '나룻배', '그리고'],
])(
  'a report in %s counts the words of its book by the language of that: %s',
  (report, text, telling, empty) => {
    // Words that come only once are dropped in any case, so both words stand at least twice in
    // each text; otherwise a missing one would prove nothing.
    const { statistics } = measure({}, [unit(0, text)], report)
    const words = statistics.words.map((word) => word.text)
    expect(words).not.toContain(empty)
    expect(words).toContain(telling)
  },
)

// In the first case only the outer marks go, and 他说『走』 has 5 characters with the inner ones. In
// the second, “Go,” gives 3 and “now.” gives 4, while “Never is not closed.
test.each([
  ['「他说『走』」然后', 5],
  ['“Go,” he said, “now.” “Never', 7],
  ['"Go" and ”', 2],
  ['« Va ! » Il part.', 3],
  ['— Go, — he said. — Now.', 7],
  ['—Vete —dijo él—. Ya.', 8],
  ['- Đi! - anh nói.', 3],
  ['——他走了。', 0],
])('in %j as many characters are spoken', (text, count) => {
  expect(measureReportText(text)).toBe(count)
})

test('a chapter of very many paragraphs keeps its shape in fewer', () => {
  const { paragraphs, dialogue } = fingerprint(Array<string>(1300).fill('“Go.” No.'))
  // Each paragraph has 8 characters, 3 of them spoken. Two rounds of pairing turn 1300 rows into
  // 650 and then 325, each the sum of four: 32 and 12.
  expect([paragraphs.length, paragraphs[0], dialogue[0]]).toEqual([325, 32, 12])
})

test.each([
  ['“Go,” he said.', 'start', 'dialogue'],
  ['He said “Go”', 'end', 'dialogue'],
  ['Was it he?', 'end', 'question'],
  ['(他走了！）', 'end', 'exclaim'],
  ['And then…', 'start', 'ellipsis'],
  ['It rained.', 'end', 'statement'],
] as const)('%j at the %s is a %s', (text, edge, form) => {
  // The edge matters only for dialogue. The other forms are read from the end of the paragraph
  // even at its start, as “And then…” shows, and after closing brackets are taken off.
  expect(paragraphForm(text, edge)).toBe(form)
})
