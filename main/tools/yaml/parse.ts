import {
  type CST,
  Composer,
  type Document,
  isAlias,
  isCollection,
  isMap,
  isScalar,
  LineCounter,
  type Node,
  Parser,
  type ParsedNode,
  stringify,
  visit,
  type YAMLMap,
} from 'yaml'
import { DocumentError } from '../../assistant/calls/index.ts'

// The YAML that models write: plain mappings with text as keys, lists, and single values. Everything with which a short
// text could become a large or a surprising value is refused, each with the words from which a model mends it.

const MAX_DEPTH = 32
const TOO_DEEP = `YAML nesting must not exceed ${MAX_DEPTH} levels.`
const INVALID = 'Fix YAML syntax before committing.'

interface Fault {
  code: string
  offset: number
}

/** The value of one document; null for an empty one. */
export function parseDocumentYaml(text: string, maxChars: number): unknown {
  if (text.length > maxChars)
    throw new DocumentError('DOCUMENT_TOO_LARGE', 'The document exceeds this kind’s limit.')
  const lines = new LineCounter()
  const tokens = [...new Parser(lines.addNewLine).parse(text)]
  // Asked before anything is composed: that takes a call for each level, and more of them than fit end the process.
  if (isTooDeep(tokens)) throw new DocumentError('YAML_TOO_DEEP', TOO_DEEP)
  const document = compose(tokens, text)
  refuseFaults(
    [...document.errors, ...document.warnings].map(({ code, pos }) => ({ code, offset: pos[0] })),
    lines,
  )
  if (document.directives?.yaml.version !== '1.2')
    throw new DocumentError(
      'UNSUPPORTED_YAML_VERSION',
      'Use YAML 1.2 core without an older version directive.',
    )
  refuseFaults(checkNodes(document.contents), lines)
  return document.toJS({ maxAliasCount: 0 })
}

/** Keys keep their order; what a core schema would read as another type is quoted. */
export const serializeDocumentYaml = (value: unknown): string =>
  stringify(value, { aliasDuplicateObjects: false, lineWidth: 0 })

function isTooDeep(tokens: readonly CST.Token[]): boolean {
  const open = tokens.map((token) => ({ token, depth: 0 }))
  for (let next = open.pop(); next; next = open.pop()) {
    const { token, depth } = next
    if (depth > MAX_DEPTH) return true
    if (token.type === 'document') {
      if (token.value) open.push({ token: token.value, depth })
    } else if ('items' in token) {
      for (const { key, value } of token.items) {
        for (const inner of [key, value]) if (inner) open.push({ token: inner, depth: depth + 1 })
      }
    }
  }
  return false
}

function compose(tokens: readonly CST.Token[], text: string): Document.Parsed<ParsedNode> {
  // The package compares each key with all others of its mapping: 20,000 keys take it seconds.
  const composer = new Composer({ version: '1.2', schema: 'core', strict: true, uniqueKeys: false })
  const [document, second] = composer.compose(tokens, true, text.length) as Generator<
    Document.Parsed<ParsedNode>
  >
  if (second)
    document!.errors.push({ code: 'MULTIPLE_DOCS', pos: [second.range[0], second.range[1]] } as never)
  return document!
}

function refuseFaults(faults: readonly Fault[], lines: LineCounter): void {
  if (!faults.length) return
  const message = 'Invalid YAML syntax or unsupported YAML feature.'
  const issues = faults.map(({ code, offset }) => {
    const { line, col: column } = lines.linePos(offset)
    return { code, field: '', line, column, message }
  })
  throw new DocumentError('INVALID_YAML', INVALID, { issues })
}

/** Refuses what only other YAML has, and answers the keys that a mapping has twice. */
function checkNodes(contents: Node | null): Fault[] {
  const doubled: Fault[] = []
  visit(contents, {
    Node(_key, node, path) {
      if (path.filter(isCollection).length > MAX_DEPTH) throw new DocumentError('YAML_TOO_DEEP', TOO_DEEP)
      if (isAlias(node) || node.anchor || node.tag)
        throw new DocumentError(
          'UNSUPPORTED_YAML',
          'Use ordinary YAML fields without anchors, aliases or explicit tags.',
        )
      if (isScalar(node) && typeof node.value === 'number' && !Number.isFinite(node.value))
        throw new DocumentError('INVALID_YAML_NUMBER', 'Numbers must be finite.')
      if (isMap(node)) doubled.push(...checkKeys(node))
    },
  })
  return doubled
}

function checkKeys({ items }: YAMLMap): Fault[] {
  const seen = new Set<string>()
  return items.flatMap(({ key }) => {
    if (!isScalar(key) || typeof key.value !== 'string' || key.value === '<<')
      throw new DocumentError(
        'UNSUPPORTED_YAML_KEY',
        'Use string field names; merge keys and complex keys are not supported.',
      )
    if (seen.has(key.value)) return { code: 'DUPLICATE_KEY', offset: key.range?.[0] ?? 0 }
    seen.add(key.value)
    return []
  })
}
