/*
 * Checks the YAML reader from both sides, which texts become which values and which are refused,
 * and then the writer against the reader. Refusals pass through a helper that turns an error into
 * a flat list, so one table row states code and positions together.
 */
import { expect, test } from 'vitest'
import { DocumentError } from '../../assistant/calls/index.ts'
import { parseDocumentYaml, serializeDocumentYaml } from './parse.ts'

const nested = (levels: number) => '{a: '.repeat(levels) + '1' + '}'.repeat(levels)

/**
 * An accepted text gives back its value instead of throwing, so a refusal that fails to come shows
 * up in the comparison. Errors of another class are thrown on.
 */
function refusalOf(text: string, maxChars = 1_000_000): unknown {
  try {
    return parseDocumentYaml(text, maxChars)
  } catch (error) {
    if (!(error instanceof DocumentError)) throw error
    const { code, issues = [] } = error
    return [code, ...issues.map((issue) => `${issue.code} ${issue.line}:${issue.column}`)]
  }
}

// An object literal with __proto__: 1 would get no such key; JSON.parse makes it an own property.
test.each([
  ['', null],
  ['# nothing yet', null],
  ['a: 1e3\nb: ~\nc: [yes, "1", 0x1F]', { a: 1000, b: null, c: ['yes', '1', 31] }],
  ['%YAML 1.2\n---\na: |\n  one\n  two\n', { a: 'one\ntwo\n' }],
  ['__proto__: 1', JSON.parse('{"__proto__":1}')],
])('reads %j', (text, value) => {
  expect(parseDocumentYaml(text, 1000)).toEqual(value)
})

test.each([
  ['a: 1\nb: 2\na: 3\n', ['INVALID_YAML', 'DUPLICATE_KEY 3:1']],
  ['a: 1\n---\nb: 2\n', ['INVALID_YAML', 'MULTIPLE_DOCS 2:1']],
  ['a: "open', ['INVALID_YAML', 'MISSING_CHAR 1:9']],
  ['%YAML 1.1\n---\na: 1', ['UNSUPPORTED_YAML_VERSION']],
  ['a: &x 1\nb: *x', ['UNSUPPORTED_YAML']],
  ['a: &x {b: 1}', ['UNSUPPORTED_YAML']],
  ['a: !!str 1', ['UNSUPPORTED_YAML']],
  ['!!set {a}', ['UNSUPPORTED_YAML']],
  ['<<: {a: 1}', ['UNSUPPORTED_YAML_KEY']],
  ['1: a', ['UNSUPPORTED_YAML_KEY']],
  ['? [a]\n: b', ['UNSUPPORTED_YAML_KEY']],
  ['a: -.INF', ['INVALID_YAML_NUMBER']],
  [nested(33), ['YAML_TOO_DEEP']],
  ['['.repeat(100_000), ['YAML_TOO_DEEP']],
])('refuses %.40s', (text, refusal) => {
  expect(refusalOf(text)).toEqual(refusal)
})

// nested(32) has 32 × 4 + 1 + 32 = 161 characters, and its innermost value lies at depth 32, the
// last one allowed. The added space makes 162.
test('32 levels and the whole length pass, one more does not', () => {
  expect(() => parseDocumentYaml(nested(32), nested(32).length)).not.toThrow()
  expect(refusalOf(`${nested(32)} `, nested(32).length)).toEqual(['DOCUMENT_TOO_LARGE'])
})

test('what is written reads back equal, also texts that look like other things', () => {
  // It stands under two keys and must be written out twice, since the reader refuses aliases.
  const shared = { name: '林安' }
  const value = {
    texts: [
      '1',
      'true',
      'null',
      '~',
      '',
      ' a ',
      '# no',
      'a: b',
      '- x',
      '1e3',
      '<<',
      '&a',
      '!t',
      'two\nlines\n',
      'x'.repeat(300),
    ],
    'a b': shared,
    again: shared,
    numbers: [0, -1.5, 1e21],
    nothing: null,
    empty: [{}, []],
  }
  expect(parseDocumentYaml(serializeDocumentYaml(value), 10_000)).toEqual(value)
})
