/*
 * Checks the way of tool arguments from raw text to accepted input, through the exports of the
 * index. The first tests read and store text as JSON; the later ones send objects through
 * `checkToolInput` against one schema whose fields each stand for a kind of repair or refusal.
 */
import { expect, test } from 'vitest'
import { z } from 'zod'
import {
  checkToolInput,
  isTruncatedToolArgsMarker,
  parseToolArgsJson,
  persistableToolArgsJson,
  toolInputSchema,
} from './index.ts'

// Columns: raw text, value read, whether it was repaired, text stored. Reading and storing can
// differ: the last row is mended when read, but stored as a marker with its 18 characters counted,
// as it doesn't end in a brace. The 5000 nested lists exceed the depth limit of 64, so no value
// comes back.
test.each([
  ['', {}, false, '{}'],
  ['null', {}, false, '{}'],
  [' {"a":1} ', { a: 1 }, false, '{"a":1}'],
  ["{'a': [1, 2,],}", { a: [1, 2] }, true, '{"a": [1, 2]}'],
  ['"{\\"a\\":1}"', { a: 1 }, false, '{"a":1}'],
  ['"chapters"', null, false, '{}'],
  [`{"a":${'['.repeat(5000)}${']'.repeat(5000)}}`, null, false, '{}'],
  ['{"text":"Rain fell', { text: 'Rain fell' }, true, '{"__truncatedToolArgs":true,"rawLength":18}'],
])('arguments %j are read, and stored as the text of an object', (raw, value, repaired, stored) => {
  expect(parseToolArgsJson(raw)).toEqual({ value, repaired })
  expect(persistableToolArgsJson(raw)).toBe(stored)
})

test('only the marker itself says that arguments were cut off', () => {
  expect(isTruncatedToolArgsMarker(JSON.parse(persistableToolArgsJson('{"a":')))).toBe(true)
  // The flag must be the boolean `true`; the text 'true' is an ordinary argument.
  expect(isTruncatedToolArgsMarker({ __truncatedToolArgs: 'true' })).toBe(false)
})

/**
 * `title` is the only required field and a free string, which is what lets 'One' stand for a whole
 * item.
 */
const item = z.strictObject({ title: z.string(), order: z.int().optional() })
const schema = z.strictObject({
  action: z.enum(['create', 'update']),
  projectId: z.string().optional(),
  count: z.int().optional(),
  isOpen: z.boolean().optional(),
  note: z.string().min(1).optional(),
  hint: z.string().optional(),
  parent: z.string().nullable().optional(),
  items: z.array(item).optional(),
  letter: z.enum(['A', 'a']).optional(),
  language: z.enum(['en-US', 'ja-JP']).nullish(),
  target: z
    .union([
      z.strictObject({ kind: z.literal('chapter'), number: z.int() }),
      z.strictObject({ kind: z.literal('volume'), name: z.string() }),
      z.strictObject({ kind: z.enum(['part', 'book']) }),
    ])
    .optional(),
  size: z.union([z.literal(1), z.literal(2)]).optional(),
})
/**
 * `action` is filled in so that rows can leave it out; a row that sends its own overrides it.
 */
const check = (input: object) =>
  checkToolInput({ action: 'create', ...input }, schema, toolInputSchema(schema))

// Rows without a third entry expect no notices: conversions, wrapping and dropped blanks are
// silent, and only renamed or ignored fields are told.
test.each<[object, object, string[]?]>([
  [
    { action: 'Create ', count: '5', isOpen: ' TRUE' },
    { count: 5, isOpen: true },
  ],
  [
    { hint: 12, note: ' ', parent: null, projectId: null },
    { hint: '12', parent: null },
  ],
  [{ hint: '' }, { hint: '' }],
  [{ items: '[{"title":"One"}]' }, { items: [{ title: 'One' }] }],
  [{ items: { title: 7, order: '2' } }, { items: [{ title: '7', order: 2 }] }],
  [{ items: ['One', '2'] }, { items: [{ title: 'One' }, { title: '2' }] }],
  [{ letter: 'a' }, { letter: 'a' }],
  [{ language: 'ja' }, { language: 'ja-JP' }],
  [{ target: { kind: 'chapter', number: '3' } }, { target: { kind: 'chapter', number: 3 } }],
  [{ project_id: 'p' }, { projectId: 'p' }, ['Normalized field: project_id → projectId']],
  [{ project_id: 'q', projectId: 'p' }, { projectId: 'p' }, ['Normalized field: project_id → projectId']],
  [
    { items: [{ title: 'One', 'a-b': 1, more: 2 }] },
    { items: [{ title: 'One' }] },
    ['Ignored field: items[0].<unknown>', 'Ignored field: items[0].more'],
  ],
])('%j is meant as %j', (sent, input, notices = []) => {
  expect(check(sent)).toEqual({ ok: true, input: { action: 'create', ...input }, notices })
})

// The field joins its path with dots, the message writes indexes in brackets. `toMatchObject`
// compares the length of arrays, so each row also demands exactly one issue.
test.each([
  [{ items: '[{"title":' }, 'items', 'items: Invalid JSON: provide a complete JSON array or object.'],
  [{ size: 3 }, 'size', 'size: Expected one of: 1, 2.'],
  [{ items: [{ order: 1 }] }, 'items.0.title', /^items\[0\]\.title: /],
])('%j is refused at its field', (sent, field, message) => {
  const checked = check(sent)
  expect(checked).toMatchObject({ ok: false, issues: [{ field }] })
  expect(!checked.ok && checked.issues[0]?.message).toEqual(
    typeof message === 'string' ? message : expect.stringMatching(message),
  )
})
