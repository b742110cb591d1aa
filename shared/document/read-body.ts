import * as Y from 'yjs'
import { localWordCount } from '../text/index.ts'
import {
  ALIGNMENTS,
  type BlockKind,
  BODY_ROOT,
  isBlockKind,
  isTextKind,
  TEXT_MODES,
  type TextKind,
  UnknownNodeKindError,
  UNMERGEABLE,
} from './kinds.ts'

/** What the rest of the program reads of a chapter body. */
export interface ChapterProjection {
  /** The editor's own JSON. */
  content: string
  plainText: string
  wordCount: number
}

/** Answers the words of one top-level block, whose text is at hand. */
type WordCounter = (block: Y.XmlText, text: string) => number

export const bodyOf = (doc: Y.Doc): Y.XmlText => doc.get(BODY_ROOT, Y.XmlText)

/**
 * Reads a body straight from its document, to the letter as an editor that holds the document would give
 * it. An editor has to build its whole tree first and takes some forty times as long.
 */
export function readBody(
  root: Y.XmlText,
  countWords: WordCounter = (_, text) => localWordCount(text),
): ChapterProjection {
  let wordCount = 0
  const body = readChildren(root, { list: undefined, depth: 0 }, (block, text) => {
    wordCount += countWords(block, text)
  })
  // An editor never shows a body without a line to write on.
  const children = body.json === '' ? EMPTY_PARAGRAPH : body.json
  const content = `{"root":{"children":[${children}],${commonProperties(root)},"type":"root","version":1}}`
  return { content, plainText: body.text, wordCount }
}

/** The text of one block, as it stands in the text of the body. */
export const textOfBlock = (block: Y.XmlText): string =>
  readChildren(block, { list: undefined, depth: 0 }).text

/** A stretch of characters with one set of properties. */
interface TextRun {
  kind: TextKind
  text: string
  format: number
  style: string
  mode: number
  detail: number
}

type BodyNode =
  | { kind: 'block'; block: Y.XmlText; blockKind: BlockKind }
  | { kind: 'linebreak' }
  | { kind: 'text'; run: TextRun }

/** What a block holds, with neighbouring text of the same look grown together as editors do it. */
export function nodesOf(parent: Y.XmlText): BodyNode[] {
  const nodes: BodyNode[] = []
  let open: TextRun | undefined
  const close = () => {
    if (open) appendRun(nodes, open)
    open = undefined
  }
  for (let item = parent._start; item !== null; item = item.right) {
    if (item.deleted) continue
    const { content } = item
    if (content instanceof Y.ContentString) {
      let { str } = content
      if (open?.kind === 'tab') {
        if (open.text === '' && str.startsWith('\t')) {
          open.text = '\t'
          str = str.slice(1)
        }
        if (str === '') continue
        close()
      }
      // Characters whose properties were deleted while someone else was typing among them.
      open ??= { kind: 'text', text: '', format: 0, style: '', mode: 0, detail: 0 }
      open.text += str
    } else if (content instanceof Y.ContentType) {
      close()
      const node = nodeOf(content.type)
      if (node?.kind === 'text') open = node.run
      else if (node) nodes.push(node)
    }
  }
  close()
  return nodes
}

function nodeOf(shared: Y.AbstractType<unknown>): BodyNode | undefined {
  if (shared instanceof Y.XmlText) {
    const blockKind: unknown = shared.getAttribute('__type')
    if (blockKind === undefined) return undefined
    if (!isBlockKind(blockKind)) throw new UnknownNodeKindError(blockKind)
    return { kind: 'block', block: shared, blockKind }
  }
  if (!(shared instanceof Y.Map)) throw new UnknownNodeKindError(shared.constructor.name)
  const kind: unknown = shared.get('__type')
  if (kind === undefined) return undefined
  if (kind === 'linebreak') return { kind }
  if (!isTextKind(kind)) throw new UnknownNodeKindError(kind)
  const run = {
    kind,
    text: '',
    format: Number(shared.get('__format') ?? 0),
    style: String(shared.get('__style') ?? ''),
    mode: Number(shared.get('__mode') ?? 0),
    detail: Number(shared.get('__detail') ?? 0),
  }
  return { kind: 'text', run }
}

const isPlain = (run: TextRun) => run.kind === 'text' && run.mode === 0 && (run.detail & UNMERGEABLE) === 0

function appendRun(nodes: BodyNode[], run: TextRun): void {
  if (run.text === '') return
  if (isPlain(run)) {
    const last = nodes.at(-1)
    const previous = last?.kind === 'text' && isPlain(last.run) ? last.run : undefined
    if (previous && previous.format === run.format && previous.style === run.style) {
      previous.text += run.text
      return
    }
  }
  nodes.push({ kind: 'text', run })
}

/** The list that a block lies in, and how many list items it lies below. */
interface Place {
  list: Y.XmlText | undefined
  depth: number
}

type OnBlock = (block: Y.XmlText, text: string) => void

function readChildren(
  parent: Y.XmlText,
  place: Place,
  onBlock?: OnBlock,
): { json: string; text: string; firstText?: TextRun } {
  const nodes = nodesOf(parent)
  let json = ''
  let text = ''
  let firstText: TextRun | undefined
  for (const [index, node] of nodes.entries()) {
    if (index > 0) json += ','
    if (node.kind === 'linebreak') {
      json += '{"type":"linebreak","version":1}'
      text += '\n'
    } else if (node.kind === 'text') {
      firstText ??= node.run
      json += textJson(node.run)
      text += node.run.text
    } else {
      const inner = readChildren(node.block, placeInside(node, place))
      json += blockJson(node.block, node.blockKind, place, inner.json, inner.firstText)
      text += inner.text
      onBlock?.(node.block, inner.text)
      if (index < nodes.length - 1) text += '\n\n'
    }
  }
  return { json, text, firstText }
}

function placeInside({ block, blockKind }: { block: Y.XmlText; blockKind: BlockKind }, place: Place): Place {
  if (blockKind === 'list') return { list: block, depth: place.depth }
  return { list: undefined, depth: blockKind === 'listitem' ? place.depth + 1 : place.depth }
}

function textJson({ kind, text, format, style, mode, detail }: TextRun): string {
  const modeName = TEXT_MODES[mode] ?? 'normal'
  return kind === 'tab'
    ? `{"detail":${detail},"mode":"${modeName}","text":"\\t","format":${format},"style":${JSON.stringify(style)},"type":"tab","version":1}`
    : `{"detail":${detail},"format":${format},"mode":"${modeName}","style":${JSON.stringify(style)},"text":${JSON.stringify(text)},"type":"text","version":1}`
}

function blockJson(
  block: Y.XmlText,
  kind: BlockKind,
  place: Place,
  children: string,
  firstText?: TextRun,
): string {
  const property = (name: string) => JSON.stringify(block.getAttribute(name) ?? null)
  const textFormat = Number(block.getAttribute('__textFormat') ?? 0)
  const textStyle = String(block.getAttribute('__textStyle') ?? '')
  const end = `"type":"${kind}","version":1}`
  if (kind === 'paragraph') {
    // The look of the first text, so that an older reader finds it on the paragraph.
    const format = firstText ? firstText.format : textFormat
    const style = JSON.stringify(firstText ? firstText.style : textStyle)
    return `{"children":[${children}],${commonProperties(block)},"textFormat":${format},"textStyle":${style},${end}`
  }
  const look =
    (firstText || textFormat === 0 ? '' : `"textFormat":${textFormat},`) +
    (firstText || textStyle === '' ? '' : `"textStyle":${JSON.stringify(textStyle)},`)
  if (kind === 'heading') {
    return `{"children":[${children}],"tag":${property('__tag')},${commonProperties(block)},${look}${end}`
  }
  if (kind === 'list') {
    return `{"children":[${children}],"listType":${property('__listType')},"start":${property('__start')},"tag":${property('__tag')},${commonProperties(block)},${look}${end}`
  }
  const isChecklist = place.list?.getAttribute('__listType') === 'check'
  const checked = isChecklist ? `"checked":${Boolean(block.getAttribute('__checked'))},` : ''
  const alignment = `"direction":${property('__dir')},"format":"${alignmentOf(block)}"`
  return `{"children":[${children}],${checked}"indent":${place.depth},"value":${property('__value')},${alignment},${look}${end}`
}

function commonProperties(block: Y.XmlText): string {
  const direction = JSON.stringify(block.getAttribute('__dir') ?? null)
  return `"direction":${direction},"format":"${alignmentOf(block)}","indent":${Number(block.getAttribute('__indent') ?? 0)}`
}

const alignmentOf = (block: Y.XmlText) => ALIGNMENTS[Number(block.getAttribute('__format') ?? 0)] ?? ''

const EMPTY_PARAGRAPH =
  '{"children":[],"direction":null,"format":"","indent":0,"textFormat":0,"textStyle":"","type":"paragraph","version":1}'
