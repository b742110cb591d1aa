/*
 * Runs the recording of findings against a project of three chapters, of which the second holds
 * TEXT and is the one reviewed. The review helper passes proposed findings to
 * recordChapterFindings and hands back the issues that are open afterwards. The tests then decide
 * issues, edit the text or review again, and compare ids to tell an issue that went on from one
 * that was made anew.
 */
import { beforeEach, expect, test } from 'vitest'
import { hashChapterContent, type ProposedFinding } from '../../novel/index.ts'
import { StoryOnPaper } from '../../story/story-on-paper.ts'
import {
  listChapterFindings,
  listIntentionalExceptionsUpTo,
  listProjectFindingSummaries,
  recordChapterFindings,
  updateFindingStatus,
} from './findings.ts'

/**
 * Three paragraphs with curly quotes, corner brackets, a dash and an ellipsis, so that a quote
 * with plain signs has something to differ from. The last sentence stands twice.
 */
const TEXT = `“I am dead,” said Wren… “Don’t wait for me.”
老陈说：「我——回来了。」他把门关上。
The lamp went out. The lamp went out.`

let paper: StoryOnPaper
let chapterIds: string[]

beforeEach(() => {
  paper = new StoryOnPaper()
  chapterIds = [paper.chapter(), paper.chapter(TEXT), paper.chapter()]
})

/**
 * By default the source is chapter 1, which comes before the reviewed chapter and so is kept.
 */
const finding = (quote: string, change: Partial<ProposedFinding> = {}): ProposedFinding => ({
  type: 'state_conflict',
  severity: 3,
  quote,
  evidence: { chapterId: chapterIds[0]!, note: ' He died. ' },
  suggestion: '',
  ...change,
})

/**
 * Not reset between tests. Each call that gives no hash gets a new one, since
 * recordChapterFindings ignores findings for an input hash it has already scanned.
 */
let reviews = 0
const review = (findings: ProposedFinding[], chapterText = TEXT, reviewInputHash = `${++reviews}`) =>
  recordChapterFindings(
    paper.connection,
    {
      projectId: paper.projectId,
      chapterId: chapterIds[1]!,
      chapterText,
      chapterContentHash: hashChapterContent(chapterText),
      reviewedChapterOrder: 2,
      reviewInputHash,
      findings,
    },
    paper.env,
  )

test.each([
  ['"I am dead," said Wren... "Don\'t wait for me."', '“I am dead,” said Wren… “Don’t wait for me.”'],
  [' 老陈说： "我 —— 回来了。"', undefined],
  ['老陈说："我——回来了。"他把门关上', '老陈说：「我——回来了。」他把门关上'],
  // Of two paragraphs the longer part, and of two places the first.
  ['for me.” 老陈说：「我——回来了。」', '老陈说：「我——回来了。」'],
  ['The lamp went out.', 'The lamp went out.'],
  ['I am dead … wait for me', undefined],
])('the quote %j stands in the chapter as %j', (quote, found) => {
  // A quote that cannot be placed is dropped, not stored as it was given, so undefined expects an
  // empty list.
  expect(review([finding(quote)]).map((issue) => issue.quote)).toEqual(found ? [found] : [])
})

test('an issue tells only of earlier chapters, once, and no review has more than twelve', () => {
  const other = new StoryOnPaper()
  const source = (chapterId: string | null) => finding('Wren', { evidence: { chapterId, note: '' } })
  // An earlier chapter, a later one, an id that is no chapter, and none at all. The same quote
  // recurs in all four reviews, so one row is updated and its evidence overwritten each time.
  const sources = [chapterIds[0]!, chapterIds[2]!, other.projectId, null]
  expect(sources.map((id) => review([source(id)])[0]!.evidence!.chapterId)).toEqual([
    chapterIds[0],
    null,
    null,
    null,
  ])
  // The first two become the same type and quote once trimmed, and count once. The third has
  // another type and counts by itself.
  const twice = [finding('Wren'), finding(' Wren '), finding('Wren', { type: 'ooc_dialogue' })]
  expect(review(twice)).toHaveLength(2)
  const words = [...TEXT.matchAll(/[A-Z]?[a-z]{2,}/g)].map(([word]) => finding(word))
  expect(review(words)).toHaveLength(12)
})

test('a later review takes the place of the earlier one, and brings back nothing that its author has decided', () => {
  const [first, second, third] = review([
    finding('I am dead'),
    finding('The lamp went out'),
    finding('他把门关上', { severity: 1 }),
  ])
  updateFindingStatus(paper.connection, second!.id, 'intentional', paper.env)
  updateFindingStatus(paper.connection, third!.id, 'dismissed', paper.env)
  // The added words change the content hash, while the old quotes can still be found.
  const edited = `${TEXT} The end.`
  // Models cut their quotes a little differently each time.
  const again = [
    finding('“I am dead,”'),
    finding('The lamp went out.'),
    finding('他把门关上。'),
    finding('The end'),
  ]
  const open = review(again, edited, 'edited')
  expect(open.map(({ id, quote }) => [id === first!.id, quote])).toEqual([
    [true, '“I am dead,”'],
    [false, 'The end'],
  ])
  // The hash 'edited' has been scanned, so the empty list is ignored and the open issues stay.
  expect(review([], edited, 'edited')).toEqual(open)
  const upTo = (order: number) => listIntentionalExceptionsUpTo(paper.connection, paper.projectId, order)
  expect([upTo(1), upTo(2)]).toMatchObject([[], [{ id: second!.id, originChapterOrder: 2 }]])
  // Opened again, the second issue joins the two that were open, which makes three.
  updateFindingStatus(paper.connection, second!.id, 'open', paper.env)
  expect(listChapterFindings(paper.connection, chapterIds[1]!)).toHaveLength(3)
  // Under a new hash an empty review does count, and clears all three.
  expect(review([], edited, 'later')).toEqual([])
  expect(() => updateFindingStatus(paper.connection, 'x', 'resolved')).toThrow('目标一致性问题不存在。')
})

test.each(['dismissed', 'intentional', 'open'] as const)(
  'an issue that is %s stands for no other one whose quote holds its words, or a part of them',
  (status) => {
    const [known] = review([finding('said Wren')])
    updateFindingStatus(paper.connection, known!.id, status, paper.env)
    // One quote is longer than the known one and one shorter, so both get new ids. A known issue
    // that was open has not recurred and is removed; a decided one is not listed.
    const others = review([finding('“I am dead,” said Wren…'), finding('Wren')])
    expect(others.map(({ id, quote }) => [id === known!.id, quote])).toEqual([
      [false, '“I am dead,” said Wren…'],
      [false, 'Wren'],
    ])
  },
)

test('an issue recurs also where the author has changed the signs and blanks of its words', () => {
  const [open, dismissed] = review([finding('我——回来了'), finding('Don’t wait for me')])
  updateFindingStatus(paper.connection, dismissed!.id, 'dismissed', paper.env)
  const edited = TEXT.replace('我——回来了', '我--回来了').replace('Don’t wait', "Don't  wait")
  // The open issue keeps its id and takes the new spelling from the chapter, while the dismissed
  // one is still recognised and held back.
  const again = review([finding('我--回来了'), finding("Don't  wait for me")], edited)
  expect(again.map(({ id, quote }) => [id, quote])).toEqual([[open!.id, '我--回来了']])
})

test('the novel counts the open issues of its chapters, and none of those that are deleted', () => {
  review([finding('Wren'), finding('dead', { severity: 1 })])
  // A missing severity is read as 2, so the heaviest of NULL and 1 is 2.
  paper.connection.exec('UPDATE consistency_findings SET severity = NULL WHERE severity = 3')
  const summaries = () => listProjectFindingSummaries(paper.connection, paper.projectId)
  expect(summaries()).toEqual([{ chapterId: chapterIds[1], openCount: 2, maxSeverity: 2 }])
  paper.deleteChapter(chapterIds[1]!)
  expect([summaries(), listChapterFindings(paper.connection, chapterIds[1]!)]).toEqual([[], []])
})
