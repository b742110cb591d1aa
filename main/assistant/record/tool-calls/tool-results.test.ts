/*
 * Checks the copies of tool results made for models and for cards against byte budgets, with
 * inputs far over them. Sizes are measured in UTF-8 bytes while cuts are made in UTF-16 units, so
 * the samples mix ASCII, Chinese text and an emoji. Each test builds a result, shortens it, and
 * looks at what survived: the outcome, the way to read on, and the web addresses.
 */
import { expect, test } from 'vitest'
import { projectToolResult, shrinkToolResultProjection, toolResultPreview } from './tool-results.ts'

/**
 * Each repeat is 12 UTF-16 units but 34 bytes, so the whole is 24,000 units and 68,000 bytes. The
 * emoji is a surrogate pair, which a careless cut would split.
 */
const novel = '雨停了，海面亮起来。🌊'.repeat(2000)
const bytes = (text: string) => Buffer.byteLength(text)

test('a result that fits is sent as it is, and one byte more is cut with its place named', () => {
  const result = { text: 'x'.repeat(2000) }
  const whole = JSON.stringify(result)
  // The text is plain ASCII, so its length equals its bytes: 2011 here. At 2010 the first attempt,
  // with texts up to 2048, changes nothing; the second allows 1024 and yields fragments.
  expect(projectToolResult(result, { budgetBytes: whole.length })).toBe(whole)
  const cut = JSON.parse(projectToolResult(result, { budgetBytes: whole.length - 1, instanceId: 'i' }))
  expect(cut.projection).toMatchObject({ sourceRef: 'tool-result:v1:i', originalBytes: whole.length })
  expect(cut.result.text).toMatchObject({ kind: 'text_fragments', totalChars: 2000 })
  expect(projectToolResult({ ok: true, id: 'x', modelView: { ref: 'd1' } })).toBe('{"ref":"d1"}')
})

test.each([
  ['a long text', { ok: true, revision: 'r1', content: novel }],
  ['many items', { status: 'done', items: Array.from({ length: 500 }, (_, id) => ({ id, title: novel })) }],
  ['many members', Object.fromEntries(Array.from({ length: 900 }, (_, id) => [`m${id}`, novel]))],
])('%s keeps what matters within its budget, and no character in halves', (_name, result) => {
  for (const budgetBytes of [1024, 16_384]) {
    const text = projectToolResult(result, { budgetBytes, instanceId: 'i' })
    expect(bytes(text)).toBeLessThanOrEqual(budgetBytes)
    // JSON.stringify writes half of a surrogate pair as an escape, and a whole pair as itself.
    expect(text).not.toMatch(/\\ud[89a-f]/)
    const { ok, status, revision } = result as Record<string, unknown>
    // The round trip through JSON drops undefined members, so a case is held only to the fields it
    // has.
    expect(JSON.parse(text).result).toMatchObject(JSON.parse(JSON.stringify({ ok, status, revision })))
  }
  expect(bytes(JSON.stringify(toolResultPreview(result)))).toBeLessThanOrEqual(8192)
})

test('a view is cut further only when the model can read on in the whole result', () => {
  const view = (instanceId?: string) => projectToolResult({ content: novel }, { instanceId })
  // The note's five bytes count against the 1024, which leaves 1019 for the view.
  const shrunk = shrinkToolResultProjection(`Note\n${view('i')}`)!
  expect(shrunk.startsWith('Note\n{')).toBe(true)
  expect(bytes(shrunk)).toBeLessThanOrEqual(1024)
  expect(shrinkToolResultProjection(shrunk)).toBeNull()
  expect(shrinkToolResultProjection(view())).toBeNull()
})

test('of a long result a card still learns what became of the call, and where it leads', () => {
  const receipt = {
    ok: true,
    status: 'committed',
    title: 'How the lamp is kept when nothing has sailed for seven years',
    artifactRefs: Array.from({ length: 12 }, (_, id) => ({
      kind: 'chapter',
      id: `chapter-${id}`,
      title: 'Ebb',
    })),
  }
  // The preview first fits with texts of 125 units and lists of 7 items, so the twelve references
  // survive only because they are kept whole.
  const changes = Array.from({ length: 400 }, () => ({ before: novel, after: novel }))
  expect(toolResultPreview({ changes, wordCount: 1208, ...receipt })).toMatchObject({
    ...receipt,
    wordCount: 1208,
  })
})

test.each([
  ['pages', 8, 100],
  ['pages', 8, 2000],
  ['results', 10, 400],
])('of a list of %s from the web, no address is lost or cut', (member, count, length) => {
  // Eight addresses of over 2000 characters exceed the 8192 bytes by themselves, which forces the
  // fallback to bare origins.
  const url = (index: number) => `https://site-${index}.com/${'a'.repeat(length)}`
  const list = Array.from({ length: count }, (_, index) => ({
    url: url(index),
    requestedUrl: url(index),
    status: index ? 'success' : 'error',
    ...(index === 0 && { errorCode: 'timeout' }),
    title: '灯'.repeat(120),
    text: '塔'.repeat(2000),
  }))
  const preview = toolResultPreview({ [member]: list }) as Record<string, typeof list>
  expect(bytes(JSON.stringify(preview))).toBeLessThanOrEqual(8192)
  const shown = preview[member]!
  expect(shown.map(({ status }) => status)).toEqual(list.map(({ status }) => status))
  expect(shown[0]).toMatchObject({ errorCode: 'timeout' })
  for (const [index, { url: address }] of shown.entries())
    expect([url(index), new URL(url(index)).origin]).toContain(address)
})
