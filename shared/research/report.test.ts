/*
 * Pins down how a report becomes text and which reports the schemas refuse. The constants build
 * one small valid version 4 report and one valid mechanism, and the tests spread them with a
 * single field changed, so that a refusal can be traced to that field. Three schemas are compared
 * along the way: for an analysis being written, for its publication and for the stored snapshot.
 */
import { expect, test } from 'vitest'
import {
  researchReportPublicationSchema,
  type ResearchReportSnapshot,
  researchReportSnapshotSchema,
  researchReportText,
  writtenAnalysisSchema,
} from './index.ts'

const scope = {
  catalogComplete: true,
  knownChapters: 9,
  readChapters: 2,
  fullyReadChapters: 1,
  charactersRead: 4000,
  limitation: 'Two chapters.',
}
/**
 * The only reading unit, so in the cases below a list per unit needs exactly one entry, and 0 is
 * the only valid index.
 */
const chapter = {
  ordinal: 0,
  title: 'One',
  unit: 'chapter',
  complete: true,
  characters: 9,
  sentenceMedian: 3,
}
const statistics = { method: 'word-segments-v2', chapters: [chapter], words: [] }
const report = { version: 4, plot: 'It turns.', scope, statistics }

test('a whole report is one text, with the turns behind its plot', () => {
  const snapshot = {
    ...report,
    opening: '  ',
    rhythm: [{ label: 'The ball', beat: 'twist', note: 'she dances' }, { label: 'The letter' }],
    scope: { ...scope, readPages: 3 },
  } as unknown as ResearchReportSnapshot
  // The empty first and last items stand for the absent metadata and `limitations`. The blank
  // opening leaves no heading, Japanese gets the English ones, and `readPages` selects the
  // sentence about web pages.
  expect(researchReportText(snapshot, 'ja-JP').split('\n\n')).toEqual([
    '',
    '## Plot',
    'It turns.',
    '- The ball [twist]: she dances',
    '- The letter',
    '## Reading scope',
    '3 web pages read; 4000 characters returned. Total chapters: unknown.',
    'Two chapters.',
    '',
  ])
  expect(researchReportText(snapshot, 'zh-CN')).toContain('## 情节')
})

const mechanism = {
  id: 'debt',
  title: 'Debt',
  originalChoice: { basis: 'observation', text: 'He borrows.' },
  causalChain: [],
  readerEffect: { basis: 'observation', text: 'Dread.' },
  transferableMethod: { basis: 'transfer', text: 'Owe early.' },
  conditions: [],
  pitfalls: [],
}

// Against that single chapter: 6 spoken characters in a paragraph of 5, paragraphs without
// dialogue, a count of 3 where the chapters add up to 2, no mentions for one chapter, and a
// quotation in unit 1.
test.each([
  ['Duplicate reading unit.', { ...statistics, chapters: [chapter, chapter] }],
  [
    'Paragraph and dialogue measurements must align.',
    { ...statistics, chapters: [{ ...chapter, paragraphs: [5], dialogue: [6] }] },
  ],
  [
    'Paragraph and dialogue measurements must align.',
    { ...statistics, chapters: [{ ...chapter, paragraphs: [5] }] },
  ],
  [
    'Word counts must match the retained reading units.',
    { ...statistics, words: [{ text: 'ball', count: 3, chapterCounts: [2] }] },
  ],
  [
    'Entity mentions must match the retained reading units.',
    { ...statistics, entities: [{ name: 'Emma', kind: 'cast', mentions: [] }] },
  ],
  [
    'Quotation positions must refer to a retained reading unit.',
    { ...statistics, quotes: [{ key: 'a', unit: 1, at: 0 }] },
  ],
])('figures that contradict each other are refused: %s', (message, wrong) => {
  // The unchanged report has to pass first, or the refusal below could come from something other
  // than the statistics.
  expect(researchReportSnapshotSchema.safeParse(report).success).toBe(true)
  expect(() => researchReportSnapshotSchema.parse({ ...report, statistics: wrong })).toThrow(message)
})

test('an earlier report must hold together', () => {
  const parse = (fields: object) => researchReportSnapshotSchema.parse({ version: 3, ...fields })
  expect(parse({ mechanisms: [mechanism] })).toMatchObject({ version: 3 })
  expect(() => parse({ takeaways: [] })).toThrow('Include a mechanism or a focused study.')
  // Both carry the id `debt`, so the second one is refused.
  expect(() => parse({ mechanisms: [mechanism, mechanism] })).toThrow('Duplicate identity.')
})

test('a report is published with a title and something to read, and no misspelt section is lost', () => {
  const publish = (title: string, analysis: object) =>
    researchReportPublicationSchema.safeParse({ title, analysis }).success
  expect(publish('Emma', { plot: 'It turns.' })).toBe(true)
  expect(publish('', { plot: 'It turns.' })).toBe(false)
  // A cast alone is not enough to publish when the plot is only a space.
  expect(publish('Emma', { plot: ' ', cast: [{ name: 'Emma' }] })).toBe(false)
  // The key is `worldbuilding`: a capital letter makes it an unknown field, which is refused
  // instead of being dropped silently.
  expect(publish('Emma', { plot: 'It turns.', worldBuilding: 'Highbury' })).toBe(false)
  expect(publish('Emma', { plot: 'It turns.', prose: 'a'.repeat(100_000) })).toBe(false)
})

test.each([
  { metadata: { title: 'Emma', author: 'Jane Austen' } },
  { cast: [{ name: 'Emma', role: 'heroine' }] },
  { promises: [{ label: 'The letter', setup: 1, kept: 9 }] },
  { promises: [{ label: 'kept before it is given', setup: 9, payoff: 1 }] },
])('a report is refused while it is written for what it has no place for, or can’t mean: %j', (analysis) => {
  expect(writtenAnalysisSchema(Number).safeParse(analysis).success).toBe(false)
  // The stored schema takes the same fields that were refused above, even a payoff at 1 before its
  // setup at 9, so strictness belongs to the writing step and not to reading a snapshot.
  expect(researchReportSnapshotSchema.safeParse({ ...report, ...analysis }).success).toBe(true)
})
