import * as Y from 'yjs'
import {
  bodyOf,
  insertNodes,
  mendBody,
  nodesOf,
  paragraphOf,
  parseContent,
  proseOf,
  readBody,
  textOfBlock,
} from '../../../../shared/document/index.ts'
import { alignLines } from './align-lines.ts'
import { sha256 } from './bytes.ts'
import { documentOf } from './states.ts'

/**
 * The update that `edit` alone makes, to be applied to any document that holds `state`; no bytes at all when
 * it changes nothing. The document that it edits is a copy, with an identity of its own unless one is given.
 */
export function applyProseDelta(
  state: Uint8Array,
  edit: (body: Y.XmlText) => void,
  clientId?: number,
): Uint8Array {
  const doc = documentOf(state)
  if (clientId !== undefined) doc.clientID = clientId
  const updates: Uint8Array[] = []
  doc.on('update', (update: Uint8Array) => updates.push(update))
  doc.transact(() => edit(bodyOf(doc)))
  doc.destroy()
  return updates.length > 1 ? Y.mergeUpdates(updates) : (updates[0] ?? new Uint8Array())
}

/**
 * The same with an identity that follows from what is written, where, and for what `reason`: whoever else writes that makes the
 * same update, and it stands there once.
 */
export function applySharedProseDelta(
  state: Uint8Array,
  edit: (body: Y.XmlText) => void,
  reason: string | Uint8Array,
): Uint8Array {
  const writeAs = (clientId: number) => applyProseDelta(state, edit, clientId)
  const identity = sha256(Buffer.concat([writeAs(0), Buffer.from(reason)]))
  return writeAs(Number.parseInt(identity.slice(0, 8), 16))
}

const linesOf = (text: string) => text.split(/\r?\n/)

/** Adds the text at the end, a paragraph per line. Whatever else is being written meanwhile stays. */
export function appendProse(body: Y.XmlText, text: string): void {
  const lines = linesOf(text)
  const [only, second] = nodesOf(body)
  const isBlank = only?.kind === 'block' && !second && nodesOf(only.block).length === 0
  if (isBlank && only.blockKind !== 'list') {
    // A new chapter has one empty line, and that is where the text begins. Someone may be typing there too.
    insertNodes(only.block, only.block.length, paragraphOf(lines.shift() ?? '').children ?? [])
  }
  insertNodes(body, body.length, lines.map(paragraphOf))
}

/** The same in paragraphs of its own, whatever stands there. */
export function appendParagraphs(body: Y.XmlText, text: string): void {
  insertNodes(body, body.length, linesOf(text).map(paragraphOf))
}

/**
 * Makes the body say `text`, a paragraph per line, and touches only the blocks whose text changes: headings,
 * lists and formats stay where they were.
 */
export function replaceProse(body: Y.XmlText, text: string): void {
  const blocks = writableBlocks(body)
  const lines = joinSoftBreaks(linesOf(text), blocks)
  const shared = alignLines(
    blocks.map((block) => block.text),
    lines,
  )
  // From the end to the start, so that a change never moves what is still to be compared.
  let [endOfBlocks, endOfLines] = [blocks.length, lines.length]
  for (const [block, line] of [...shared].reverse()) {
    replaceRun(body, blocks, [block + 1, endOfBlocks], lines.slice(line + 1, endOfLines))
    endOfBlocks = block
    endOfLines = line
  }
  replaceRun(body, blocks, [0, endOfBlocks], lines.slice(0, endOfLines))
  mendBody(body)
}

/** Gives the body the blocks of another one, headings, lists and formats included. Equal blocks stay untouched. */
export function replaceContent(body: Y.XmlText, contentJson: string): void {
  const blocks = parseContent(contentJson)
  const held = parseContent(readBody(body).content)
  // Where the body holds anything but blocks, or nothing at all, the positions say nothing.
  const shared =
    held.length === body.length
      ? alignLines(
          held.map((block) => JSON.stringify(block)),
          blocks.map((block) => JSON.stringify(block)),
        )
      : []
  let [endOfHeld, endOfBlocks] = [body.length, blocks.length]
  const replaceBehind = (at: number, from: number) => {
    if (endOfHeld > at) body.delete(at, endOfHeld - at)
    insertNodes(body, at, blocks.slice(from, endOfBlocks))
  }
  for (const [at, from] of shared.reverse()) {
    replaceBehind(at + 1, from + 1)
    endOfHeld = at
    endOfBlocks = from
  }
  replaceBehind(0, 0)
  mendBody(body)
}

/** A block that holds text and no other blocks. */
interface WritableBlock {
  block: Y.XmlText
  parent: Y.XmlText
  /** The block of the body that it is or lies in. */
  top: Y.XmlText
  text: string
}

function writableBlocks(parent: Y.XmlText, top?: Y.XmlText): WritableBlock[] {
  return nodesOf(parent).flatMap((node) => {
    if (node.kind !== 'block') return []
    const { block } = node
    const inner = nodesOf(block)
    const holdsOnlyBlocks = inner.length > 0 && inner.every(({ kind }) => kind === 'block')
    if (holdsOnlyBlocks) return writableBlocks(block, top ?? block)
    return [{ block, parent, top: top ?? block, text: proseOf(textOfBlock(block)) }]
  })
}

/** A line break inside a block reads like the end of a paragraph; lines that say the same as such a block are it. */
function joinSoftBreaks(lines: readonly string[], blocks: readonly WritableBlock[]): string[] {
  const broken = new Map<string, string[]>()
  for (const { text } of blocks)
    if (text.includes('\n')) broken.set(text.split('\n', 1)[0] ?? '', text.split('\n'))
  if (broken.size === 0) return [...lines]
  const joined: string[] = []
  for (let at = 0; at < lines.length;) {
    const line = lines[at] ?? ''
    const parts = broken.get(line)
    const isSame = parts?.every((part, index) => lines[at + index] === part) === true
    joined.push(isSame ? parts.join('\n') : line)
    at += isSame ? parts.length : 1
  }
  return joined
}

/** Makes a run of blocks say other lines; either may be none. */
function replaceRun(
  body: Y.XmlText,
  blocks: readonly WritableBlock[],
  [from, to]: readonly [number, number],
  newLines: readonly string[],
): void {
  const lines = newLines.flatMap((line) => line.split('\n'))
  const common = Math.min(to - from, lines.length)
  const areSameInNumber = to - from === lines.length
  for (const extra of lines.slice(common).reverse()) insertAfter(body, blocks, from + common, extra)
  for (let at = to - 1; at >= from + common; at--) removeBlock(body, blocks[at])
  for (let at = from + common - 1; at >= from; at--) {
    const block = blocks[at]
    const line = lines[at - from] ?? ''
    if (!block) continue
    // What somebody has emptied of its items still holds items alone.
    const isList = block.block.getAttribute('__type') === 'list'
    if (!isList && (areSameInNumber || isMostlySame(block.text, line))) rewriteBlock(block, line)
    else {
      insertAfter(body, blocks, at + 1, line)
      removeBlock(body, block)
    }
  }
}

/** Puts a line behind the block before `at`: as one more item inside a list, as a paragraph elsewhere. */
function insertAfter(body: Y.XmlText, blocks: readonly WritableBlock[], at: number, line: string): void {
  const previous = blocks[at - 1]
  const paragraph = paragraphOf(line)
  if (!previous) insertNodes(body, 0, [paragraph])
  else if (previous.block !== previous.top && previous.top === blocks[at]?.top) {
    const position = positionIn(previous.parent, previous.block) + 1
    insertNodes(previous.parent, position, [{ ...paragraph, type: 'listitem' }])
  } else insertNodes(body, positionIn(body, previous.top) + 1, [paragraph])
}

/** Takes a block away, and with the last item its list. */
function removeBlock(body: Y.XmlText, removed: WritableBlock | undefined): void {
  for (let block = removed?.block; block && block !== body;) {
    const parent = block.parent as Y.XmlText
    parent.delete(positionIn(parent, block), 1)
    if (parent.length > 0) return
    block = parent
  }
}

function positionIn(parent: Y.XmlText, block: Y.XmlText): number {
  let position = 0
  for (let item = parent._start; item !== null; item = item.right) {
    if (item.deleted) continue
    if (item.content instanceof Y.ContentType && item.content.type === block) return position
    position += item.length
  }
  throw new Error('The block is not in its parent.')
}

function isMostlySame(before: string, after: string): boolean {
  const { start, end } = changedPart(before, after)
  return 2 * (before.length - (end - start)) >= Math.max(before.length, after.length)
}

/** Changes only the characters between the two ends that stay, if they lie in one run of text. */
function rewriteBlock({ block, text }: WritableBlock, line: string): void {
  const { start, end, inserted } = changedPart(text, line)
  const run = text.includes('\n')
    ? undefined
    : textRunsOf(block).find(({ offset, length }) => offset <= start && end <= offset + length)
  if (!run) {
    block.delete(0, block.length)
    insertNodes(block, 0, paragraphOf(line).children ?? [])
    return
  }
  const position = run.position + start - run.offset
  // The new words come first, or they would stand behind all that was deleted there before: whoever brings that back by
  // undoing would find it in front of them.
  if (inserted !== '') block.insert(position, inserted)
  if (end > start) block.delete(position + inserted.length, end - start)
}

/** Where each run of plain characters stands, in the block and in its text. */
function textRunsOf(block: Y.XmlText): { position: number; offset: number; length: number }[] {
  const runs: { position: number; offset: number; length: number }[] = []
  let position = 0
  let offset = 0
  let run: { position: number; offset: number; length: number } | undefined
  for (let item = block._start; item !== null; item = item.right) {
    if (item.deleted) continue
    if (item.content instanceof Y.ContentString) {
      if (run) run.length += item.length
      offset += item.length
    } else {
      const type = item.content instanceof Y.ContentType ? item.content.type : undefined
      run = undefined
      if (type instanceof Y.Map && type.get('__type') === 'text') {
        run = { position: position + 1, offset, length: 0 }
        runs.push(run)
      }
    }
    position += item.length
  }
  return runs
}

/** What differs between two texts once their equal beginnings and ends are left out. */
function changedPart(before: string, after: string): { start: number; end: number; inserted: string } {
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start++
  let kept = 0
  while (kept < shorter - start && before.at(-1 - kept) === after.at(-1 - kept)) kept++
  // A character of two code units is never cut in half.
  if (isFirstHalf(before, start - 1)) start--
  if (kept > 0 && isFirstHalf(before, before.length - kept - 1)) kept--
  return { start, end: before.length - kept, inserted: after.slice(start, after.length - kept) }
}

const isFirstHalf = (text: string, at: number) => at >= 0 && /[\ud800-\udbff]/.test(text[at] ?? '')
