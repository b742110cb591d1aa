/*
 * Runs the hint store against the real lint engine, with a queue in between that holds each
 * request until the test answers it. That makes the time before an answer visible: hints must
 * follow their words through edits, late answers must be refused, and nothing may be asked for
 * twice without need. Reading hints for an edited text leaves the store as it is, so one checked
 * chapter serves several edits.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { runLintRequest } from '../../../shared/lint/engine/index.ts'
import type { LintConfig, LintRequest } from '../../../shared/lint/index.ts'
import { createChapterHints } from './chapter-hints.ts'

const config: LintConfig = {
  sensitivity: 'medium',
  language: 'zh-CN',
  suppressions: { categories: [], terms: [] },
  lexicons: [],
}

/** A chapter whose check answers only when the test says so. */
function openChapter(prose: string) {
  const asked: LintRequest[] = []
  const hints = createChapterHints((request) => void asked.push(request))
  // Takes the requests out of the queue, so that a second call answers only newer ones.
  const answer = (by = config) => asked.splice(0).map((request) => hints.receive(runLintRequest(request, by)))
  const shown = (text: string) =>
    text
      .split('\n')
      .map((line, index) =>
        hints.hintsIn({ index, text: line }).map(({ start, end }) => line.slice(start, end)),
      )
  hints.setIdentity('one')
  hints.checkLines(prose)
  return { asked, hints, answer, shown }
}

test('hints stay at their words while the author types, parts and joins paragraphs', () => {
  const prose = '他嘴角勾起，若无其事。\n　　她面面相觑。\n完。'
  const { answer, shown } = openChapter(prose)
  answer()
  expect(shown(prose)).toEqual([['嘴角勾起', '若无其事'], ['面面相觑'], []])
  // Nothing of this was checked yet.
  expect(shown('他嘴角勾起，又若无其事。')).toEqual([['嘴角勾起', '若无其事']])
  // The second half finds its hint one line back: the last 5 units agree, so the start moves from
  // 6 by 5 - 11 to 0.
  expect(shown('他嘴角勾起，\n若无其事。\n　　她面面相觑。')).toEqual([
    ['嘴角勾起'],
    ['若无其事'],
    ['面面相觑'],
  ])
  expect(shown('他嘴角勾起，若无其事。　　她面面相觑。')).toEqual([['嘴角勾起', '若无其事', '面面相觑']])
  // Shared are 4 units in front and 6 behind, and the hint from 1 to 5 fits in neither, so it
  // goes.
  expect(shown('他嘴角勾，若无其事。')).toEqual([['若无其事']])
})

test('a hint about a whole sentence stays while its author writes in that sentence', () => {
  const prose = '　　雨停了。那双深邃的眼睛在漆黑的夜里缓缓地、静静地亮着冰冷的光。'
  const { answer, shown } = openChapter(prose)
  answer()
  const [[sentence = ''] = []] = shown(prose)
  expect(sentence).toMatch(/^那双.*光。$/)
  // Doubling the word makes the shared beginning and end overlap, which must still count as one
  // change.
  for (const change of ['漆黑漆黑', '漆'])
    expect(shown(prose.replace('漆黑', change))).toEqual([[sentence.replace('漆黑', change)]])
  // Only 8 units in front and 1 behind are shared, less than the 11 of the new line, so this is no
  // single change.
  expect(shown('　　雨停了。那双眼睛。')).toEqual([[]])
})

test('whatever is typed, no hint slips to other words', () => {
  // So few pieces repeat often, which is where shared beginnings and ends are easily mistaken.
  const piece = fc.constantFrom('嘴角勾起', '若无其事', '，', '\n', '他')
  const text = fc.array(piece, { maxLength: 8 }).map((pieces) => pieces.join(''))
  fc.assert(
    fc.property(text, text, (before, after) => {
      const { hints, answer } = openChapter(before)
      answer()
      for (const [index, line] of after.split('\n').entries()) {
        for (const { start, end, excerpt } of hints.hintsIn({ index, text: line }))
          expect(line.slice(start, end)).toBe(excerpt)
      }
    }),
  )
})

test('only what is new is asked for, and again when whoever was asked is gone', () => {
  const { asked, hints, answer } = openChapter('一。\n二。\n三。')
  const wanted = () =>
    asked.flatMap((request) =>
      request.kind === 'paragraphs' ? request.paragraphs.map(({ text }) => text) : [],
    )
  expect(wanted()).toEqual(['一。', '二。', '三。'])
  // The end of the chapter is part of a line's key, so the third line counts as new although its
  // text is the same.
  hints.checkLines('一。\n二。\n三。\n四。')
  // The third one doesn't end the chapter any more.
  expect(wanted()).toEqual(['一。', '二。', '三。', '三。', '四。'])
  asked.length = 0
  hints.askAgain()
  expect(wanted()).toEqual(['一。', '二。', '三。', '四。'])
  answer()
  hints.checkLines('一。\n二。\n三。\n四。')
  expect(asked).toEqual([])
})

test('when the configuration changes, the hints from before stay until there are new ones', () => {
  const prose = '　　他嘴角勾起。'
  const { hints, asked, answer, shown } = openChapter(prose)
  const late = asked.splice(0).map((request) => runLintRequest(request, config))
  hints.checkChapter(prose)
  expect(late.map((response) => hints.receive(response))).toEqual([true])
  expect(shown(prose)).toEqual([['嘴角勾起']])
  hints.setIdentity('two')
  expect(shown(prose)).toEqual([['嘴角勾起']])
  expect(late.map((response) => hints.receive(response))).toEqual([false])
  // The queue still holds the chapter request of the first identity, whose answer is refused. The
  // empty results for the lines replace the old hints.
  answer({ ...config, suppressions: { categories: ['phrasing.cliche'], terms: [] } })
  expect(shown(prose)).toEqual([[]])
})

test('what is said about a whole chapter stands at its first words', () => {
  const prose = '\n　　他嘴角勾起，若无其事。\n'
  const { asked, hints, answer, shown } = openChapter(prose)
  hints.checkChapter(prose)
  answer()
  hints.checkChapter(prose)
  asked.length = 0
  // Lines and chapter share one counter: p1, c2, then c3 for the request that is still open.
  hints.receive({
    kind: 'chapter',
    requestId: 'c3',
    identity: 'one',
    violations: [
      { ruleId: 'r', category: 'c', severity: 'info', start: 0, end: 15, excerpt: '', messageKey: 'm' },
    ],
  })
  // The range 0 to 15 is not used: the hint starts after the indent at 2 and ends at 13, the
  // line's length, before 2 + 12.
  expect(shown(prose)).toEqual([[], ['嘴角勾起', '若无其事', '他嘴角勾起，若无其事。'], []])
  expect(hints.list().map(({ id }) => id)).toEqual([
    'phrasing.cliche|嘴角勾起|0',
    'phrasing.cliche|若无其事|0',
    'r|他嘴角勾起，若无其事。|0',
  ])
  // Whoever should have answered is gone, and another one cannot.
  hints.checkChapter(prose)
  const [lost] = asked.splice(0)
  hints.askAgain()
  // The lines are all known, so only the open chapter request goes out again, with its old id.
  expect(asked).toEqual([lost])
  hints.forgetChapter()
  expect(shown(prose)).toEqual([[], ['嘴角勾起', '若无其事'], []])
  asked.length = 0
  hints.askAgain()
  expect(asked).toEqual([])
})
