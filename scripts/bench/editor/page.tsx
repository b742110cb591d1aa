// First, because the editor looks for the bridge while it is loaded.
import { state } from './main-process.ts'
import { LexicalComposer } from '@lexical/react/LexicalComposer'
import { ContentEditable } from '@lexical/react/LexicalContentEditable'
import { LexicalErrorBoundary } from '@lexical/react/LexicalErrorBoundary'
import { RichTextPlugin } from '@lexical/react/LexicalRichTextPlugin'
import type { CSSProperties, ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot, type Root } from 'react-dom/client'
import * as Y from 'yjs'
import { CHAPTER_YJS_NODES } from '../../../shared/document/nodes.ts'
import { bodyOf, insertNodes, paragraphOf, readBody } from '../../../shared/document/index.ts'
import '../../../renderer/kit/page.css'
import { ChapterEditor } from '../../../renderer/editor/index.ts'

const SENTENCE = '夜色渐深，她推开窗，远处灯火如豆。潮水还没有退。'
const PARAGRAPH = SENTENCE.repeat(4).slice(0, 80)

function chapterOf(characters: number) {
  const doc = new Y.Doc()
  const nodes = Array.from({ length: characters / PARAGRAPH.length }, () => paragraphOf(PARAGRAPH))
  insertNodes(bodyOf(doc), 0, nodes)
  return { update: Y.encodeStateAsUpdate(doc), content: readBody(bodyOf(doc)).content }
}

let root: Root | undefined
const chapters = new Map<number, ReturnType<typeof chapterOf>>()

/** How our editor is set. The bare one gets the same look, so that the browser has the same to draw. */
const look = { scroller: '', lang: '', prose: '', font: {} as CSSProperties }

function rememberLook(prose: HTMLElement): void {
  const scroller = prose.closest<HTMLElement>('[lang]')
  const { fontFamily, fontSize, lineHeight } = prose.style
  look.scroller = scroller?.className ?? ''
  look.lang = scroller?.lang ?? ''
  look.prose = prose.className
  look.font = { fontFamily, fontSize, lineHeight }
}

function Bare({ content }: { content: string }) {
  return (
    <div className={look.scroller} lang={look.lang}>
      <LexicalComposer
        initialConfig={{
          namespace: 'bare',
          nodes: CHAPTER_YJS_NODES,
          editorState: content,
          theme: { paragraph: 'mb-[0.6em]' },
          onError: (error) => {
            throw error
          },
        }}
      >
        <RichTextPlugin
          ErrorBoundary={LexicalErrorBoundary}
          contentEditable={<ContentEditable spellCheck={false} className={look.prose} style={look.font} />}
        />
      </LexicalComposer>
    </div>
  )
}

const page = {
  prepare(characters: number) {
    chapters.set(characters, chapterOf(characters))
  },
  /** Milliseconds until the chapter is on the screen with a caret in it. */
  async open(kind: 'ours' | 'bare', characters: number): Promise<number> {
    root?.unmount()
    document.getElementById('root')!.replaceChildren()
    const { update, content } = chapters.get(characters)!
    state.update = update
    root = createRoot(document.getElementById('root')!)
    const drawn: ReactNode =
      kind === 'bare' ? (
        <Bare content={content} />
      ) : (
        <ChapterEditor chapterId={`${characters}`} manuscriptLanguage="zh-CN" />
      )
    await nextFrame()
    const start = performance.now()
    // As a click does it.
    flushSync(() => root?.render(drawn))
    for (;;) {
      const prose = document.querySelector<HTMLElement>('[contenteditable="true"]')
      if (prose?.querySelector('p span')) {
        if (document.activeElement !== prose) prose.focus()
        if (kind === 'ours') rememberLook(prose)
        await nextFrame()
        await nextTask()
        return performance.now() - start
      }
      await nextTask()
    }
  },
  /** Milliseconds from each of some keys to the frame that shows its character. */
  async type(keys: number): Promise<number[]> {
    const prose = document.querySelector<HTMLElement>('[contenteditable="true"]')!
    const middle = prose.children[prose.children.length >> 1]!
    middle.scrollIntoView({ block: 'center' })
    getSelection()!.collapse(middle.querySelector('span')!.firstChild, 10)
    await nextFrame()
    const times: number[] = []
    for (let key = 0; key < keys; key++) {
      await nextFrame()
      const start = performance.now()
      document.execCommand('insertText', false, '夜')
      await nextTask()
      times.push(performance.now() - start)
    }
    return times
  },
}

/** Resolves at the start of a frame, before it is drawn. */
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))

/** Resolves in a task of its own; asked for at the start of a frame, in the first one after its drawing. */
const nextTask = () =>
  new Promise<void>((resolve) => {
    const channel = new MessageChannel()
    channel.port1.addEventListener('message', () => resolve())
    channel.port1.start()
    channel.port2.postMessage(undefined)
  })

Object.assign(window, { page })
