/*
 * Checks how the options behind the "@" are built, told apart and searched, and what a message
 * counts as pointing at. Plain lists go through `buildReferenceOptionGroups`, and the groups that
 * come out are filtered or compared.
 */
import { expect, test } from 'vitest'
import type { AiAgentTaskReference } from '../../../../shared/assistant/index.ts'
import type { ChapterSummary } from '../../../../shared/novel/index.ts'
import {
  buildReferenceOptionGroups,
  filterReferenceGroups,
  referencesOf,
  tellFromNamesake,
} from './options.ts'

const storm: AiAgentTaskReference = {
  type: 'chapter',
  projectId: 'p',
  chapterId: 'c',
  label: 'Storm',
  orderIndex: 2,
}
/**
 * Returns the key itself, so no result hangs on a wording. As `never` it fits any parameter type.
 */
const t = ((key: string) => key) as never

test.each([
  ['nothing, beside a novel', [], 'p', ['latest_written_chapter']],
  ['a chapter', [storm], 'p', ['chapter']],
  ['nothing, about no novel', [], undefined, []],
])('a message that points at %s', (_what, refs, projectId, expected) => {
  const parts = [
    { kind: 'text' as const, text: 'Go on' },
    ...refs.map((ref) => ({ kind: 'tag' as const, ref })),
  ]
  expect(referencesOf(parts, projectId, t).map(({ type }) => type)).toEqual(expected)
})

test('two reports of one title are told apart by their time, down to the minute', () => {
  const report = (reportId: string, label: string, createdAt: number) => ({
    key: reportId,
    label,
    description: 'Emma · Jane Austen',
    createdAt,
    reference: { type: 'research_report', reportId, sectionId: 'body', label } as const,
  })
  // Months count from zero, so 4 is May. The parts are local time, as is the 09:05 expected below.
  const morning = new Date(2026, 4, 3, 9, 5).getTime()
  // The first two labels differ only in the time at their end, which is cut off when the options
  // are built; that makes them namesakes.
  const reports = [
    report('1', 'Why it holds · 2026-05-03 01:05', morning),
    report('2', 'Why it holds · 2026-05-03 02:05', morning + 3_600_000),
    report('3', 'The ending', morning),
  ]
  const lists = { projects: [], chapters: [], assets: [], books: [], reports, templates: [] }
  const groups = buildReferenceOptionGroups({ scopeType: 'global' }, lists, [], t)
  const { options } = groups.find(({ key }) => key === 'reports')!
  expect(options.map((option) => tellFromNamesake(option, options, 'en-GB'))).toEqual([
    '3 May 2026, 09:05 · Emma · Jane Austen',
    '3 May 2026, 10:05 · Emma · Jane Austen',
    undefined,
  ])
})

test('a chapter is found by the number that its readers know, before all that only hold it', () => {
  const titles = ['序章', '第一百二十章', '第十二章 灯塔', '12 Angry Men']
  const chapters = titles.map((title, at) => ({ id: title, title, orderIndex: at + 1 }) as ChapterSummary)
  const lists = { projects: [], chapters, assets: [], books: [], reports: [], templates: [] }
  const groups = buildReferenceOptionGroups({ scopeType: 'project', projectId: 'p' }, lists, [], t)
  const found = (query: string) =>
    filterReferenceGroups(groups, query).flatMap(({ key, options }) =>
      key === 'chapters' ? options.map((option) => 'reference' in option && option.reference.label) : [],
    )
  // The title with 120 stays out: its number is another one, and it has no digits "12" in it.
  expect(found('12')).toEqual(['第十二章 灯塔', '12 Angry Men'])
  // Here only the number can match, as the title writes it in Chinese numerals.
  expect(found('第120章')).toEqual(['第一百二十章'])
})
