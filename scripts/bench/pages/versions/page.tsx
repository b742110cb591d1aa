// First, because the pages' code looks for the bridge while it is loaded.
import './main-process.ts'
import { createRoot, type Root } from 'react-dom/client'
import { editorTypography } from '../../../../renderer/editor/prose/typography.ts'
import { RewriteSheet } from '../../../../renderer/editor/rewriting/rewrite-sheet.tsx'
import { rewriteOf } from '../../../../renderer/editor/rewriting/rewrites.ts'
import '../../../../renderer/kit/page.css'
import { nextFrame, painted } from '../../frames.ts'

const CHARACTERS = 50_000
/** Comes between two frames. */
const PIECE = 1000
const SENTENCE = '夜色渐深，她推开窗，远处灯火如豆。潮水还没有退。'
const PARAGRAPH = `${SENTENCE.repeat(5)}\n`

/**
 * A paragraph has 5 * 24 + 1 = 121 characters, so 414 of them make 50,094, which are cut to
 * 50,000.
 */
const text = PARAGRAPH.repeat(Math.ceil(CHARACTERS / PARAGRAPH.length)).slice(0, CHARACTERS)
/**
 * Gives 50 pieces. CHARACTERS has to be a multiple of PIECE, since Array.from drops a fraction of
 * a length and the rest of the text would never be sent.
 */
const pieces = Array.from({ length: CHARACTERS / PIECE }, (_, at) => text.slice(at * PIECE, (at + 1) * PIECE))

let root: Root | undefined
const container = document.querySelector('#root')!
const look = { language: 'zh-CN', fontFamily: 'system-ui', fontSize: '17' }
const doNothing = () => {}

/** Answers what takes the next piece of the version. */
function showVersion(): (piece: string) => void {
  const rewrite = rewriteOf(crypto.randomUUID())
  const passage = { text: '潮', place: { line: 0, start: 0, end: 1 } }
  const asked = {
    text: '潮',
    operation: 'expand',
    instruction: '',
    beforeContext: '',
    afterContext: '',
  } as const
  const empty = { candidates: [], activeIndex: 0, multiModel: false, revealed: false } as const
  rewrite.beginBatch({ ...empty, modelSource: 'none', batchId: 'b', source: { ...asked, passage } })
  // The batch must have begun under the same id, and the session named here is the one the deltas
  // below are addressed to.
  rewrite.launch('b', { multiModel: false, candidates: [{ sessionId: 's' }] })
  root = createRoot(container)
  root.render(
    <RewriteSheet
      rewrite={rewrite}
      look={look}
      notice={null}
      onAccept={doNothing}
      onDiscard={doNothing}
      onIterate={doNothing}
      onRegenerate={doNothing}
      onUseDefaultModel={doNothing}
    />,
  )
  return (delta) => rewrite.ingest('b', { type: 'delta', sessionId: 's', delta })
}

/** The same look around nothing but a text node. */
function showText(): (piece: string) => void {
  const { style, className } = editorTypography(look.fontFamily, look.fontSize)
  const node = document.createTextNode('')
  const box = document.createElement('div')
  box.className = `max-h-[40vh] overflow-y-auto whitespace-pre-wrap ${className}`
  Object.assign(box.style, style)
  box.append(node)
  container.append(box)
  // Extends the one node in place, so the text already there is not set again.
  return (piece) => node.appendData(piece)
}

/** Lets the whole text come, a piece for each frame, until all of it is on the screen. */
async function stream(kind: 'version' | 'text'): Promise<void> {
  // React takes down its own tree before the container is emptied, as it must still find its nodes
  // there. Emptying then removes the box of a text run, which belongs to no root.
  root?.unmount()
  root = undefined
  container.textContent = ''
  const take = kind === 'version' ? showVersion() : showText()
  // The empty view is painted first, so that the first piece is an update like the others and not
  // part of the mount.
  await painted()
  for (const piece of pieces) {
    take(piece)
    await nextFrame()
  }
  await painted()
  // Line breaks are left out on both sides, because paragraphs shown as elements have none in
  // their textContent. Any other words in the container count too, so only a shortfall is an
  // error.
  const shown = container.textContent.replaceAll('\n', '').length
  if (shown < text.replaceAll('\n', '').length) throw new Error(`Only ${shown} characters are shown`)
}

Object.assign(window, { page: { stream } })
