// First, because the editor looks for the bridge while it is loaded.
import './main-process.ts'
import { LexicalCollaboration } from '@lexical/react/LexicalCollaborationContext'
import { CollaborationPlugin } from '@lexical/react/LexicalCollaborationPlugin'
import { LexicalComposer } from '@lexical/react/LexicalComposer'
import { ContentEditable } from '@lexical/react/LexicalContentEditable'
import { LexicalErrorBoundary } from '@lexical/react/LexicalErrorBoundary'
import { RichTextPlugin } from '@lexical/react/LexicalRichTextPlugin'
import type { ComponentProps, CSSProperties, ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot, type Root } from 'react-dom/client'
import * as Y from 'yjs'
import {
  AssetMentionPlugin,
  ChapterEditor,
  FindingMarksPlugin,
  OnceOpen,
  TextLintPlugin,
} from '../../../../renderer/editor/index.ts'
import { bodyOf, insertNodes, paragraphOf, readBody } from '../../../../shared/document/index.ts'
import { NO_CARETS } from '../../../../shared/document/no-carets.ts'
import { CHAPTER_YJS_NODES } from '../../../../shared/document/nodes.ts'
import type { ConsistencyFinding } from '../../../../shared/review/index.ts'
import '../../../../renderer/kit/page.css'
import { nextFrame, nextTask } from '../../frames.ts'
import { state } from './main-process.ts'

const SENTENCE = '夜色渐深，她推开窗，远处灯火如豆。潮水还没有退。'
/** Each has a name in it, and every other one a worn phrase. */
const PARAGRAPHS = ['许伯来了。', '许伯不动声色。'].map((start) => (start + SENTENCE.repeat(4)).slice(0, 80))

function chapterOf(characters: number) {
  const doc = new Y.Doc()
  const nodes = Array.from({ length: characters / 80 }, (_, index) => paragraphOf(PARAGRAPHS[index % 2]!))
  insertNodes(bodyOf(doc), 0, nodes)
  return { update: Y.encodeStateAsUpdate(doc), content: readBody(bodyOf(doc)).content }
}

let root: Root | undefined
const chapters = new Map<number, ReturnType<typeof chapterOf>>()

/** How our editor is set. The bare one gets the same look, so that the browser has the same to draw. */
const look = { scroller: '', lang: '', prose: '', paragraph: '', font: {} as CSSProperties }

function rememberLook(prose: HTMLElement): void {
  const scroller = prose.closest<HTMLElement>('[lang]')
  const { fontFamily, fontSize, lineHeight } = prose.style
  look.scroller = scroller?.className ?? ''
  look.lang = scroller?.lang ?? ''
  look.prose = prose.className
  look.paragraph = prose.querySelector('p')?.className ?? ''
  look.font = { fontFamily, fontSize, lineHeight }
}

/** The library alone, with a text of its own or with a document as its plugin binds it. */
function Bare({ content, update }: { content?: string; update?: Uint8Array }) {
  return (
    <div className={look.scroller} lang={look.lang}>
      <LexicalComposer
        initialConfig={{
          namespace: 'bare',
          nodes: CHAPTER_YJS_NODES,
          editorState: content ?? null,
          theme: { paragraph: look.paragraph },
          onError: (error) => {
            throw error
          },
        }}
      >
        <RichTextPlugin
          ErrorBoundary={LexicalErrorBoundary}
          contentEditable={<ContentEditable spellCheck={false} className={look.prose} style={look.font} />}
        />
        {update && (
          <LexicalCollaboration>
            <CollaborationPlugin id="bare" providerFactory={providerOf(update)} shouldBootstrap={false} />
          </LexicalCollaboration>
        )}
      </LexicalComposer>
    </div>
  )
}

/** As many as a review finds at most. The words of one stand in every other paragraph, those of the others are gone. */
const FINDINGS = Array.from({ length: 12 }, (_, index): ConsistencyFinding => ({
  id: String(index),
  projectId: 'p',
  chapterId: 'c',
  chapterContentHash: '',
  type: 'state_conflict',
  severity: 2,
  quote: index === 0 ? '许伯不动声色' : `许伯说了第${index}句话`,
  evidence: null,
  suggestion: null,
  status: 'open',
  createdAt: 0,
  updatedAt: 0,
}))
const nothing = () => {}

/** All that the writing room marks in a chapter. */
const Marks = () => (
  <OnceOpen>
    <TextLintPlugin projectId="p" chapterId="c" chapterTitle="" />
    <AssetMentionPlugin projectId="p" language="zh-CN" />
    <FindingMarksPlugin
      findings={FINDINGS}
      labelOf={() => ''}
      renderCard={() => null}
      onGoneChange={nothing}
    />
  </OnceOpen>
)

const factories = new WeakMap<Uint8Array, ProviderFactory>()
type ProviderFactory = ComponentProps<typeof CollaborationPlugin>['providerFactory']

/** A provider that has the document already. */
function providerOf(update: Uint8Array): ProviderFactory {
  const known = factories.get(update)
  if (known) return known
  const factory: ProviderFactory = (id, documents) => {
    const doc = new Y.Doc()
    documents.set(id, doc)
    return {
      awareness: NO_CARETS,
      connect: () => void Promise.resolve().then(() => Y.applyUpdate(doc, update, 'main')),
      disconnect: nothing,
      on: nothing,
      off: nothing,
    }
  }
  factories.set(update, factory)
  return factory
}

const page = {
  prepare(characters: number) {
    chapters.set(characters, chapterOf(characters))
  },
  /** Milliseconds until the chapter is on the screen with a caret in it. */
  async open(kind: 'ours' | 'marked' | 'bound' | 'unbound', characters: number): Promise<number> {
    const place = document.getElementById('root')!
    root?.unmount()
    place.replaceChildren()
    const { update, content } = chapters.get(characters)!
    state.update = update
    root = createRoot(place)
    const drawn: ReactNode =
      kind === 'ours' || kind === 'marked' ? (
        <ChapterEditor chapterId={`${characters}`} manuscriptLanguage="zh-CN">
          {kind === 'marked' && <Marks />}
        </ChapterEditor>
      ) : (
        <Bare {...(kind === 'unbound' ? { content } : { update })} />
      )
    await nextFrame()
    const start = performance.now()
    // As a click does it.
    flushSync(() => root?.render(drawn))
    const prose = await textOf(place)
    prose.focus()
    if (kind === 'ours') rememberLook(prose)
    await nextTask()
    return performance.now() - start
  },
  /** Resolves once the marks are there. */
  async waitForMarks(): Promise<void> {
    const isMarked = (name: string) => (CSS.highlights.get(name)?.size ?? 0) > 0
    const names = ['quillvane-phrasing', 'quillvane-asset-character', 'quillvane-finding']
    while (!names.every(isMarked)) await nextFrame()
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

/** Resolves with the editor as soon as its text is in the page, before that is drawn. */
const textOf = (place: HTMLElement) =>
  new Promise<HTMLElement>((resolve) => {
    const look = () => {
      const prose = place.querySelector<HTMLElement>('[contenteditable="true"]')
      if (!prose?.querySelector('p span')) return
      observer.disconnect()
      resolve(prose)
    }
    const observer = new MutationObserver(look)
    observer.observe(place, { childList: true, subtree: true, attributes: true })
    look()
  })

Object.assign(window, { page })
