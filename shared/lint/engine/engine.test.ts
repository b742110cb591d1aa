/*
 * Runs the prose checks on short texts and compares the outcome with exact expectations. Many
 * cases go through `hintsOf`, which splits prose into paragraphs, lays a partial configuration
 * over the defaults and keeps the paragraph number, category and excerpt of each violation.
 * Chapter density, quotation marks and endings are tested by calling their functions directly, and
 * the matcher is held against a slow search on random input.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { toParagraphInputs } from '../lines/paragraphs.ts'
import { authorWords, normalizeCustomBannedWords } from '../words/author-words.ts'
import { platformDefaultSelection } from '../words/platform-groups.ts'
import { loadBannedLexiconRules } from '../words/platform-words.ts'
import { analyzeChapterStats, analyzeParagraphs } from './analyze.ts'
import { buildAhoCorasick, searchAhoCorasick } from './automaton.ts'
import { analyzeChapterEnding, analyzeStructuralChapterEnding } from './chapter-ending.ts'
import { findQuoteSpans } from './quotes.ts'
import type { LexiconRule, LintConfig } from './types.ts'

test('the matcher finds what a plain search finds', () => {
  // Three characters and at most four per term make overlaps, repeated terms and empty terms
  // frequent in random input. Each is a single UTF-16 unit, so the index from `Array.from` below
  // is also a valid text offset.
  const word = fc.string({ unit: fc.constantFrom('夜', '色', 'a'), maxLength: 4 })
  fc.assert(
    fc.property(
      fc.array(word, { maxLength: 8 }),
      fc.string({ unit: fc.constantFrom('夜', '色', 'a') }),
      (terms, text) => {
        // Every term is tried at every start. Empty ones are dropped only after numbering, because
        // `termIndex` must still point into the full list.
        const all = terms.flatMap((term, termIndex) =>
          Array.from(text, (_, start) => ({ termIndex, start, end: start + term.length })).filter(
            ({ start }) => term !== '' && text.startsWith(term, start),
          ),
        )
        // Nothing counts that another one covers, or that stands there already under an earlier number.
        const kept = all.filter(
          (match) =>
            !all.some(
              (other) =>
                other.start <= match.start &&
                other.end >= match.end &&
                (other.end - other.start > match.end - match.start || other.termIndex < match.termIndex),
            ),
        )
        // Sorting by start settles the order completely: of two matches that begin together, the
        // filter above has kept only the longer one, or the earlier number if they are equal.
        expect(searchAhoCorasick(buildAhoCorasick(terms), text)).toEqual(
          kept.sort((one, other) => one.start - other.start),
        )
      },
    ),
  )
})

/**
 * `change` replaces whole members and merges nothing, so a test that passes `suppressions` has to
 * give both lists.
 */
const config = (change: Partial<LintConfig> = {}): LintConfig => ({
  sensitivity: 'medium',
  language: 'zh-CN',
  suppressions: { categories: [], terms: [] },
  lexicons: [],
  ...change,
})

/** Which words of a chapter are told of, and why. */
const hintsOf = (prose: string, change?: Partial<LintConfig>) =>
  analyzeParagraphs(toParagraphInputs(prose), config(change)).flatMap(({ key, violations }) =>
    violations.map(({ category, excerpt }) => [Number(key), category, excerpt]),
  )

// The expectations are complete, so an additional hint fails a case too. In the case with the
// eyes, three listed adjectives stand beside 静静地; 缓缓地 is not counted by `countAdverbials`, since a
// comma follows it. The medium threshold is 4.
test.each([
  ['他嘴角勾起，没有说话。', [[0, 'phrasing.cliche', '嘴角勾起']]],
  // Whoever speaks may explain.
  ['首先，雨停了。\n　　“首先，听我说。”\n第一个人来了。', [[0, 'phrasing.expository', '首先']]],
  [
    '她的手很冷。她的眼睛很亮。她的声音很低。她的信没有寄出。雨停了。',
    [[0, 'phrasing.repetition', '她的手很冷。她的眼睛很亮。她的声音很低。她的信没有寄出。']],
  ],
  [
    '那双深邃的眼睛在漆黑的夜里缓缓地、静静地亮着冰冷的光。',
    [[0, 'phrasing.modifiers', '那双深邃的眼睛在漆黑的夜里缓缓地、静静地亮着冰冷的光。']],
  ],
  // An empty line behind it is no end.
  ['而这，只是一个开始。\n雨停了。', []],
  ['雨停了。\n而这，只是一个开始。\n', [[1, 'phrasing.ending', '而这，只是一个开始。']]],
])('of %j is told what is worn', (prose, hints) => {
  expect(hintsOf(prose)).toEqual(hints)
})

test('prose of another language is checked for its own words alone', () => {
  // The built-in rules are left out for ja-JP and the default `lexicons` are empty, so no rule
  // runs at all.
  expect(hintsOf('嘴角勾起', { language: 'ja-JP' })).toEqual([])
})

test("an author's words are found where they are words, also where a sentence begins", () => {
  const rule = authorWords('compliance.banned', normalizeCustomBannedWords(['Ass', 'ass ', "don't", '走']))!
  // Excerpts are cut from the text as given: "Ass" keeps its capital and "don’t" its curly
  // apostrophe, though the term was written with a straight one. The "ass" within "class" and
  // "passed" is refused as no whole word.
  expect(
    hintsOf('Ass! The class passed; don’t ask an ass. 快走', { lexicons: [rule], language: 'en-US' }),
  ).toEqual(['Ass', 'don’t', 'ass', '走'].map((word) => [0, 'compliance.banned', word]))
})

test('a word that platforms object to is none where others only meet', () => {
  const lexicons = loadBannedLexiconRules(platformDefaultSelection())
  // The built-in rules run here as well, and the category is dropped, so an empty result means
  // that they found nothing either.
  const found = (prose: string) => hintsOf(prose, { lexicons }).map(([, , excerpt]) => excerpt)
  expect(found('他骑射精湛，惹了个大麻烦，独自焚香，配制毒药。')).toEqual([])
  // A comma follows 大麻 here, so no longer word can begin with 麻 and the match stands.
  expect(found('有人吸毒，贩大麻，走私毒品。')).toEqual(['吸毒', '大麻', '走私', '毒品'])
})

test('muting takes one term, or one kind of hint', () => {
  const muted = (suppressions: LintConfig['suppressions']) =>
    hintsOf('他嘴角勾起，若无其事。首先，走。', { suppressions }).map(([, , excerpt]) => excerpt)
  expect(muted({ categories: ['phrasing.expository'], terms: [] })).toEqual(['嘴角勾起', '若无其事'])
  // A muted term counts only under its own category: 嘴角勾起 is muted as a banned word, yet is still
  // reported as a cliché.
  const terms = [
    { category: 'phrasing.cliche', term: '若无其事' },
    { category: 'compliance.banned', term: '嘴角勾起' },
  ]
  expect(muted({ categories: [], terms })).toEqual(['嘴角勾起', '首先'])
})

test('words that count in numbers alone are told of where there are enough for the genre', () => {
  const rule: LexiconRule = {
    ...authorWords('phrasing.avoid', ['夜', '雨'])!,
    mode: 'cluster',
    thresholds: { clusterMinHits: 2, densityPerThousand: 100 },
    gates: { densityMinChars: 10, densityMinHits: 3 },
    genreWeights: { 历史: 1.5 },
  }
  const count = (prose: string, genre: LintConfig['genre']) =>
    hintsOf(prose, { lexicons: [rule], genre }).length
  // Two hits reach `clusterMinHits` 2 in a genre without a weight. With the weight 1.5 the same
  // two are too few, and three are enough. Each hit of a cluster is its own violation, hence 2, 0
  // and 3.
  expect([count('夜雨', '冒险'), count('夜雨', '历史'), count('夜雨夜', '历史')]).toEqual([2, 0, 3])
  // Without a `densityMessageKey` the chapter check returns nothing, however dense the words are.
  const dense = { ...rule, groups: rule.groups.map((group) => ({ ...group, densityMessageKey: 'dense' })) }
  const tellsOfAll = (prose: string) =>
    analyzeChapterStats(prose, config({ lexicons: [dense] })).map(({ start, end, excerpt }) => [
      start,
      end,
      excerpt,
    ])
  // Nine characters stay below `densityMinChars` 10. One more full stop opens the gate, and 3 hits
  // in 10 characters make 300 per thousand, well over 100.
  expect(tellsOfAll('夜雨夜。。。。。。')).toEqual([])
  expect(tellsOfAll('夜雨夜。。。。。。。')).toEqual([[0, 10, '']])
})

test('a quotation mark that was left open ends with its line', () => {
  const spoken = (text: string) => findQuoteSpans(text).map(({ start, end }) => text.slice(start, end))
  expect(spoken('"Go!" she said. "Now\nHe went. "Why?"')).toEqual(['"Go!"', '"Why?"'])
  // The apostrophe in "don’t" closes nothing, because a letter follows it. Double curly marks are
  // paired across lines, unlike straight ones.
  expect(spoken('‘I don’t know,’ he said. “One\ntwo.”')).toEqual(['‘I don’t know,’', '“One\ntwo.”'])
})

test.each([
  [' \n', null, null],
  ['夜深了。', { isFlat: true, hasDialogue: false }, { tailChars: 4, hasQuotation: false }],
  ['“走吧。”', { isFlat: false, hasDialogue: true, hasAction: false }, { hasQuotation: true }],
  ['她推开门。\n一切，才刚刚开始。', { hasAction: true, hasSentimentalFormula: true }, { tailChars: 15 }],
])('the end of %j has its shape', (prose, chinese, other) => {
  // Both functions read the same prose. In the last case the structural tail is 15 long because it
  // counts the line break between the two sentences.
  const [ending, structural] = [analyzeChapterEnding(prose), analyzeStructuralChapterEnding(prose)]
  if (!chinese || !other) expect([ending, structural]).toEqual([null, null])
  else {
    // Only the members named in a case are compared.
    expect(ending).toMatchObject(chinese)
    expect(structural).toMatchObject(other)
  }
})
