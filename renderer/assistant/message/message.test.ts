/*
 * Checks the functions that work on message parts and raw text: finding queries and commands,
 * turning pasted names into references, merging prepared text and reading stored parts. Nothing is
 * rendered. Many cases build parts with the small helpers below and compare them as one string
 * made by told, which shows order and wording but not where one text part ends and the next
 * begins.
 */
import { expect, test } from 'vitest'
import type { AiAgentTaskReference } from '../../../shared/assistant/index.ts'
import {
  appendPrefillParts,
  type ComposerPart,
  detectQuery,
  extractComposerReferences,
  leadingCommandRange,
  leadWithCommand,
  readSegments,
  replaceComposerTextWithSuggestion,
  serializeComposerParts,
  upgradePastedReferences,
} from './index.ts'

/**
 * The project is fixed, so chapterId alone decides whether two chapters are the same reference;
 * labels may differ.
 */
const chapter = (chapterId: string, label: string): AiAgentTaskReference => ({
  type: 'chapter',
  projectId: 'tides',
  chapterId,
  label,
  orderIndex: 1,
})
/**
 * The label doubles as the id, so assets with different labels are different things.
 */
const asset = (label: string): AiAgentTaskReference => ({
  type: 'asset',
  projectId: 'tides',
  assetId: label,
  label,
})
const storm = chapter('c1', 'The storm')
const text = (words: string): ComposerPart => ({ kind: 'text', text: words })
const tag = (ref: AiAgentTaskReference): ComposerPart => ({ kind: 'tag', ref })
/** With chips in brackets. */
const told = (parts: readonly ComposerPart[]) =>
  parts.map((part) => (part.kind === 'text' ? part.text : `[${part.ref.label}]`)).join('')

test.each([
  ['see @Chapter 2 and @Anna', 'see [Chapter 2] and [Anna]'],
  ['@Annabel, @An', '@Annabel, [An]'],
  ['问@林黛玉和她的丫鬟', '问[林黛玉]和她的丫鬟'],
  ['@The storm', '@The storm'], // two chapters have this title
  ['anna@Anna.example', 'anna@Anna.example'],
  ['@Chapter 21', '@Chapter 21'],
])('a pasted %j becomes %j', (pasted, expected) => {
  const named = ['An', 'Anna', '林黛玉'].map(asset)
  // c1 and c2 share a title but not an id, so that name is ambiguous and stays text. c3 is listed
  // twice under one id, which is one thing and still resolves.
  const chapters = [storm, chapter('c2', 'The storm'), chapter('c3', 'Chapter 2'), chapter('c3', 'Chapter 2')]
  expect(told(upgradePastedReferences(pasted, [...chapters, ...named]))).toBe(expected)
})

test.each([
  ['Compare @li', true, '@', 'li', 8],
  ['问@', true, '@', '', 1],
  ['mei@example', true, undefined],
  ['@the storm', true, undefined],
  ['  /pl', true, '/', 'pl', 2],
  ['/拆书', true, '/', '拆书', 0],
  ['/etc/hosts', true, undefined],
  ['/pl', false, undefined],
  ['and /pl', true, undefined],
] as const)(
  'behind %j (leads the message: %s) there is a query for %s',
  (before, leads, trigger, query?, index?) => {
    // Rows without a query leave trigger undefined, and the whole expectation with it. The index
    // is that of the trigger, not of the match: "  /pl" gives 2.
    expect(detectQuery(before, leads)).toEqual(trigger && { trigger, query, index })
  },
)

// "/planned" is read as the name "planned", which is not in the list, rather than as "plan" with
// something behind it.
test.each([
  ['  /plan now', { start: 2, end: 7 }],
  ['/planned', undefined],
  ['now /plan', undefined],
])('the command that leads %j stands at %j', (message, range) => {
  expect(leadingCommandRange(message, [{ name: 'plan' }])).toEqual(range)
})

test.each([
  [' /compact ', true],
  ['/compact please', false],
  ['/compact @Anna', false],
])('a command that stands alone: %j is one: %s', (message, isOne) => {
  // Only the presence of refuseBeside counts here; leadingCommandRange never calls it.
  const command = { name: 'compact', refuseBeside() {} }
  expect(leadingCommandRange(message, [command]) !== undefined).toBe(isOne)
})

test('a prepared text puts its command first, then what it points at', () => {
  // The command is cut off first, the references go before the remaining words, and then the
  // command is put in front of both. The line break behind it is trimmed away.
  expect(told(appendPrefillParts([], '/check\nNames only', [storm, asset('Anna')], []))).toBe(
    '/check [The storm] [Anna] Names only',
  )
  expect(told(appendPrefillParts([], '/check it', [], []))).toBe('/check it')
})

// Only a listed command gives way: "/plan" is replaced, while "/etc" stays as words.
test.each([
  ['Who is she?', '/letters Who is she?'],
  ['  /plan to his mother', '/letters to his mother'],
  ['/etc is a folder', '/letters /etc is a folder'],
])('a command that is chosen leads %j', (written, expected) => {
  const commands = [{ name: 'plan', displayName: 'Plan', description: '' }]
  expect(told(leadWithCommand([text(written), tag(storm)], 'letters', commands))).toBe(
    `${expected}[The storm]`,
  )
  // A leading tag isn't swallowed; the command becomes a text part of its own before it.
  expect(told(leadWithCommand([tag(storm)], 'letters', commands))).toBe('/letters [The storm]')
})

test('a text is added a blank line apart, without what the message points at already', () => {
  const written = [text('In '), tag(storm)]
  // "Renamed" is still c1, so it counts as named already and only Anna is added.
  expect(told(appendPrefillParts(written, 'Why?', [chapter('c1', 'Renamed'), asset('Anna')], []))).toBe(
    'In [The storm]\n\n[Anna] Why?',
  )
  // Blank text doesn't count as written, so it is dropped and no blank line is put in.
  expect(told(appendPrefillParts([text(' \n')], 'Why?', [], []))).toBe('Why?')
  const report = (label: string): AiAgentTaskReference => ({
    type: 'research_report',
    reportId: label,
    sectionId: 'body',
    label,
  })
  expect(told(appendPrefillParts([tag(report('Emma'))], 'He waits.', [report('Persuasion')], []))).toBe(
    '[Emma]\n\nPersuasion\nHe waits.',
  )
})

// "/letters " leaves no words once the command is cut off, and the storm is there already, so
// nothing is set apart by a blank line.
test.each([
  ['/letters ', '/letters Who is she?[The storm]'],
  ['/letters to his mother', '/letters Who is she?[The storm]\n\nto his mother'],
])('the command of %j leads although the author has written something', (prepared, expected) => {
  const commands = [{ name: 'plan', displayName: 'Plan', description: '' }]
  for (const written of ['Who is she?', '/plan Who is she?'])
    expect(told(appendPrefillParts([text(written), tag(storm)], prepared, [storm], commands))).toBe(expected)
})

test('a suggestion takes the place of the text and leaves what the message points at', () => {
  const parts = [tag(storm), text(' why '), tag(asset('Anna')), text('?')]
  // The suggestion lands where the first text stood, at index 1. The later "?" goes, and Anna's
  // tag stays behind it.
  expect(told(replaceComposerTextWithSuggestion(parts, 'Plan on'))).toBe('[The storm]Plan on[Anna]')
})

test('a message names each thing once and is sent with its names', () => {
  const parts = [tag(storm), text(' or '), tag(chapter('c1', 'Renamed'))]
  expect(serializeComposerParts(parts)).toBe('@The storm or @Renamed')
  // Both tags share one identity; the first is kept with its label, although the sent text names
  // each by its own.
  expect(extractComposerReferences(parts)).toEqual([storm])
})

test('stored parts are read whole or not at all', () => {
  const parts = [text('In '), tag(storm)]
  expect(readSegments(JSON.parse(JSON.stringify(parts)))).toEqual(parts)
  // One unknown part behind two good ones spoils the whole list. The last case has a tag without a
  // label.
  for (const damaged of [
    null,
    [],
    [...parts, { kind: 'other' }],
    [{ kind: 'tag', ref: { type: 'chapter' } }],
  ])
    expect(readSegments(damaged)).toBeUndefined()
})

test('what an earlier version showed as a chip is still there', () => {
  const blueprint = { type: 'blueprint', blueprintId: 'b', label: 'Heist' }
  const parts = readSegments([
    { kind: 'command', command: 'plan', label: 'Plan' },
    { kind: 'text', text: ' from ' },
    { kind: 'tag', ref: blueprint },
    { kind: 'action', label: ' Go on' },
  ])
  // The old command part is written out from its command field, not its label; the old action has
  // only a label to show.
  expect(told(parts!)).toBe('/plan from [Heist] Go on')
  expect(extractComposerReferences(parts!)).toEqual([{ type: 'template', templateId: 'b', label: 'Heist' }])
})
