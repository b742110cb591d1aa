/*
 * Checks which suggestions a conversation is offered, and in which order. Each case changes a few
 * fields of one shared context, resolves it and compares short strings, so a case shows just what
 * makes it different.
 */
import { expect, test } from 'vitest'
import { type ToolName, TOOLS } from '../../../shared/assistant/index.ts'
import type { ChapterSummary, ProjectRecord } from '../../../shared/novel/index.ts'
import { resolveAssistantSuggestions, type SuggestionContext } from './suggestions.ts'

/**
 * The title is the id, so that an expected string tells which chapter was picked.
 */
const chapter = (id: string, wordCount: number, outlineSummary = '', updatedAt = 0) =>
  ({ id, title: id, wordCount, outlineSummary, updatedAt }) as ChapterSummary
/**
 * Two with text and then two with a plan alone: lamp is the last written one, storm the first
 * planned one.
 */
const chapters = [
  chapter('ebb', 2000),
  chapter('lamp', 900),
  chapter('storm', 0, 'It rains.', 1),
  chapter('wreck', 0, 'It sinks.', 2),
]
/**
 * Old was changed later, but New was opened later, so the order shows that opening weighs more.
 */
const all: SuggestionContext = {
  tools: Object.keys(TOOLS) as ToolName[],
  chapters,
  openChapterId: null,
  projects: [
    { title: 'Old', lastOpenedAt: 1, updatedAt: 9 },
    { title: 'New', lastOpenedAt: 2, updatedAt: 3 },
  ] as ProjectRecord[],
}
/**
 * Gives strings such as "writePlanned storm", or the id alone where nothing is named.
 */
const told = (scope: 'global' | 'project', change: Partial<SuggestionContext> = {}) =>
  resolveAssistantSuggestions(scope, { ...all, ...change }).map(({ id, values }) =>
    [id, ...Object.values(values)].join(' '),
  )

// With wreck open, continueChapter does not fit, since that chapter has no words. With ebb open
// all four rules fit, and the limit of three drops planNext.
test.each([
  ['the first planned chapter without text', {}, ['writePlanned storm', 'checkLatest lamp', 'planNext']],
  [
    'it also beside a later one that is open',
    { openChapterId: 'wreck' },
    ['writePlanned storm', 'checkLatest lamp', 'planNext'],
  ],
  [
    'the open chapter after it',
    { openChapterId: 'ebb' },
    ['writePlanned storm', 'continueChapter ebb', 'checkLatest lamp'],
  ],
  ['a first plan for an empty novel', { chapters: [] }, ['planNext']],
  ['only what the assistant can do', { tools: ['find_story_events'] as ToolName[] }, ['checkLatest lamp']],
])('a novel is offered %s', (_what, change, expected) => {
  expect(told('project', change)).toEqual(expected)
})

test('outside of novels the latest one goes on, and an idea can become the next', () => {
  expect(told('global')).toEqual(['continueNovel New', 'fromIdea'])
  expect(told('global', { projects: [] })).toEqual(['fromIdea'])
})
