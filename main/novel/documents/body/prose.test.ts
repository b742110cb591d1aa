/*
 * Tests how new text is written into a chapter without losing its structure or the author's own
 * changes. Helpers build a Yjs state from serialized nodes, an edit runs on a copy of it and
 * yields a delta, and state and delta are brought together again. The result is read as an outline
 * where headings, lists and formats matter, and as plain text where the words do.
 */
import { describe, expect, test } from 'vitest'
import * as Y from 'yjs'
import {
  bodyOf,
  insertNodes,
  isWhole,
  nodesOf,
  readBody,
  type SerializedNode,
} from '../../../../shared/document/index.ts'
import { appendProse, applyProseDelta, replaceProse } from './prose.ts'
import { documentOf, emptyChapterYjsState, projectYjsState } from './states.ts'

const text = (words: string, format = 0): SerializedNode => ({ type: 'text', text: words, format })
const paragraph = (...children: SerializedNode[]): SerializedNode => ({ type: 'paragraph', children })
const heading = (words: string): SerializedNode => ({ type: 'heading', tag: 'h2', children: [text(words)] })
const list = (...items: SerializedNode[][]): SerializedNode => ({
  type: 'list',
  listType: 'bullet',
  children: items.map((children) => ({ type: 'listitem', children })),
})

function stateOf(...nodes: SerializedNode[]): Uint8Array {
  const doc = new Y.Doc()
  insertNodes(bodyOf(doc), 0, nodes)
  return Y.encodeStateAsUpdate(doc)
}

/** The blocks of a body in short: `h2 Title`, `li one`, with formatted text between asterisks. */
function outline(doc: Y.Doc): string[] {
  const lines: string[] = []
  const inline = (node: SerializedNode) =>
    node.type === 'linebreak' ? '⏎' : node.format ? `*${node.text}*` : (node.text ?? '')
  const visit = (node: SerializedNode) => {
    const children = node.children ?? []
    // An item that holds a list gets no line of its own, so nested items look like outer ones, and
    // a list without items leaves no trace.
    if (node.type === 'list' || children.some(({ type }) => type === 'list')) return children.forEach(visit)
    const kind = node.type === 'heading' ? 'h2 ' : node.type === 'listitem' ? 'li ' : ''
    lines.push(kind + children.map(inline).join(''))
  }
  const content = JSON.parse(readBody(bodyOf(doc)).content) as { root: SerializedNode }
  content.root.children?.forEach(visit)
  return lines
}

/** Lists hold items, and nothing else does. */
const isSound = ({ type, children = [] }: SerializedNode): boolean =>
  children.every((child) => (type === 'list') === (child.type === 'listitem') && isSound(child))

const replaced = (state: Uint8Array, prose: string) =>
  outline(
    documentOf(
      state,
      applyProseDelta(state, (body) => replaceProse(body, prose)),
    ),
  )

describe('an assistant that rewrites a chapter', () => {
  const chapter = stateOf(
    heading('第一章'),
    paragraph(text('She opened the '), text('old', 1), text(' door.')),
    list([text('a lamp')], [text('a key')], [list([text('a letter')])]),
    paragraph(),
    paragraph(text('Dawn'), { type: 'linebreak' }, text('came.')),
  )
  // Eight lines for seven blocks: the line break in the last paragraph reads like the end of one,
  // and is joined again before lines and blocks are compared.
  const before = ['第一章', 'She opened the old door.', 'a lamp', 'a key', 'a letter', '', 'Dawn', 'came.']

  // Formats survive where a block is rewritten in place. From opened to closed only open becomes
  // clos, inside the first run, so old stays formatted. The split gives two lines for one block,
  // and the first keeps 10 of its 24 characters, less than half, so new paragraphs replace the
  // block and the format goes.
  test.each<[string, (lines: string[]) => string[], string[]]>([
    [
      'changes one word and nothing else',
      (lines) => lines.with(1, 'She closed the old door.'),
      ['h2 第一章', 'She closed the *old* door.', 'li a lamp', 'li a key', 'li a letter', '', 'Dawn⏎came.'],
    ],
    [
      'renames a chapter, which stays a heading',
      (lines) => lines.with(0, '序'),
      ['h2 序', 'She opened the *old* door.', 'li a lamp', 'li a key', 'li a letter', '', 'Dawn⏎came.'],
    ],
    [
      'adds to a list and drops what lies deeper in it',
      (lines) => lines.toSpliced(4, 1).toSpliced(3, 0, 'a rope'),
      ['h2 第一章', 'She opened the *old* door.', 'li a lamp', 'li a rope', 'li a key', '', 'Dawn⏎came.'],
    ],
    [
      'splits a paragraph and writes on after the end',
      (lines) => [...lines.toSpliced(1, 1, 'She opened', 'the old door.'), 'The end.'],
      [
        'h2 第一章',
        'She opened',
        'the old door.',
        'li a lamp',
        'li a key',
        'li a letter',
        '',
        'Dawn⏎came.',
        'The end.',
      ],
    ],
    ['writes something else altogether', () => ['Once.', 'Twice.'], ['Once.', 'Twice.']],
    ['clears it', () => [''], ['']],
  ])('%s', (_, rewrite, expected) => {
    expect(replaced(chapter, rewrite(before).join('\n'))).toEqual(expected)
  })

  test('leaves exactly the text it was given, whatever stood there', () => {
    let seed = 5
    // The seed is fixed, so the rounds are the same on each run and a failing one can be found
    // again by its number.
    const below = (limit: number) => (seed = (seed * 48271) % 2147483647) % limit
    // The two words of wide characters differ only in the very last code unit. A comparison by
    // code units stops inside that character, where a cut would leave half of it.
    const words = ['', 'one', 'two', '𠮷𠮷', '𠮷𠯷', 'three four', 'three five', 'x']
    const line = () => `${words[below(words.length)]}${below(3) ? '' : words[below(words.length)]}`
    const filled = (format = 0) => {
      const words = line()
      return words === '' ? [] : [text(words, format)]
    }
    // A list may get no items here. It then counts as one empty block, which has to be replaced,
    // since text may not stand directly in a list.
    const block = () =>
      below(5) === 0
        ? list(...Array.from({ length: below(3) }, () => filled()))
        : below(4) === 0
          ? { ...heading(''), children: filled() }
          : paragraph(...filled(below(2)))
    for (let round = 0; round < 150; round++) {
      const state = stateOf(...Array.from({ length: 1 + below(12) }, block))
      const old = projectYjsState(state).plainText.split('\n\n')
      const next = below(3) === 0 ? [line(), line(), line()] : [...old]
      // Edits may take away the last line left. Then below(0) is NaN, which splice takes as 0, and
      // no lines at all still join to an empty text.
      for (let edits = below(4); edits > 0; edits--)
        next.splice(below(next.length), below(3), ...(below(2) ? [line()] : []))
      const prose = next.join('\n')
      const delta = applyProseDelta(state, (body) => replaceProse(body, prose))
      const doc = documentOf(state, ...(delta.length ? [delta] : []))
      const { content, plainText } = readBody(bodyOf(doc))
      expect([isWhole(bodyOf(doc)), isSound(JSON.parse(content).root)], `round ${round}`).toEqual([
        true,
        true,
      ])
      expect(plainText, `round ${round}`).toBe(prose.replaceAll('\n', '\n\n'))
      if (prose === old.join('\n')) expect(delta.length).toBe(0)
    }
  })
})

describe('an assistant that continues a chapter', () => {
  test('begins a new one on its empty line, and adds to any other behind its end', () => {
    const empty = emptyChapterYjsState('tide')
    const first = applyProseDelta(empty, (body) => appendProse(body, 'One\nTwo'))
    // Made from the merged state, since the edit has to see that the empty line is taken; from the
    // first state it would write there again.
    const second = applyProseDelta(Y.mergeUpdates([empty, first]), (body) => appendProse(body, 'Three'))
    expect(projectYjsState(Y.mergeUpdates([empty, first])).plainText).toBe('One\n\nTwo')
    expect(projectYjsState(Y.mergeUpdates([empty, first, second])).plainText).toBe('One\n\nTwo\n\nThree')
  })

  test('never writes into a list that has lost its items', () => {
    // A lone list without items has as little in it as a new chapter. Only its kind tells that the
    // text needs a paragraph of its own.
    const state = stateOf(list())
    const delta = applyProseDelta(state, (body) => appendProse(body, 'One'))
    expect(outline(documentOf(state, delta))).toEqual(['One'])
  })

  test('keeps what the author types meanwhile', () => {
    const empty = emptyChapterYjsState('tide')
    const fromAssistant = applyProseDelta(empty, (body) => appendProse(body, 'Later.'))
    const fromAuthor = applyProseDelta(empty, (body) => appendProse(body, 'Earlier.'))
    // Neither edit knows of the other, and both write into the same empty line. Their order
    // depends on random client numbers, so only their presence is checked.
    const { plainText } = projectYjsState(Y.mergeUpdates([empty, fromAuthor, fromAssistant]))
    expect(plainText).toContain('Earlier.')
    expect(plainText).toContain('Later.')
  })
})

test('what an author brings back by undoing stays behind the words that were changed in front of it', () => {
  const doc = documentOf(stateOf(paragraph(text('Ebb and flood'))))
  const body = bodyOf(doc)
  const history = new Y.UndoManager(body, { trackedOrigins: new Set(['author']) })
  const [line] = nodesOf(body)
  if (line?.kind !== 'block') throw new Error('There is no line')
  // The underscore counts for the text node's own entry, which takes one position before its
  // characters. Deleting 10 positions from 4 on leaves Ebb.
  doc.transact(() => line.block.delete('_Ebb'.length, ' and flood'.length), 'author')
  const state = Y.encodeStateAsUpdate(doc)
  // This update lacks the author's origin, so undoing takes back the deletion alone. The new words
  // go in before Ebb is deleted; put in afterwards, they would end up behind the words that come
  // back.
  Y.applyUpdate(
    doc,
    applyProseDelta(state, (copy) => replaceProse(copy, 'Low tide')),
  )
  history.undo()
  expect(outline(doc)).toEqual(['Low tide and flood'])
})
