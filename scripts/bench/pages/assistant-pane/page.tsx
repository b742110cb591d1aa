// First, because the pages' code looks for the bridge while it is loaded.
import './main-process.ts'
import { createRoot, type Root } from 'react-dom/client'
import { AgentRunRegistryContext, agentRunRegistry } from '../../../../renderer/assistant/runs/index.ts'
import '../../../../renderer/kit/page.css'
import { AiAssistantMessageList } from '../../../../renderer/assistant/transcript/index.ts'
import { ChapterEditor } from '../../../../renderer/editor/index.ts'
import { loadAssistantTexts } from '../../../../renderer/shell/index.ts'
import { nextFrame, nextTask, painted } from '../../frames.ts'
import { eventOf, push, talk } from './main-process.ts'

/** How much of an answer is stored, and so shown, at once, and how often. */
const PIECE = 200
const PAUSE_MS = 80

const SECTION = `## 第四十二章

公告写明是**七年前的冬天**，和这里一致；第 44 章许伯说的是*五年*。许伯记性一向很好，不像有意说错。

- 码头的石阶上有青苔，潮水退到第三根桩以下
- 灯塔的光从海面上慢慢扫回来，像一只迟疑的手
- \`邮袋\`的铅封是新的

她蹲下去，把手伸进水里。水比她想的要暖。指尖碰到绳结的时候，她听见身后有人轻轻吹了一声铜哨，一长两短，是从前邮船靠岸的信号。

1. 先改第 44 章的数字
2. 再看第 47 章要不要提

`
const answerOf = (characters: number) =>
  SECTION.repeat(Math.ceil(characters / SECTION.length)).slice(0, characters)

let root: Root | undefined
const container = document.querySelector('#root')!

function draw(sessionId: string, withChapter: boolean): void {
  root = createRoot(container)
  root.render(
    // Styles, since no utility classes are made for this file.
    <div style={{ display: 'flex', height: '100%' }}>
      {withChapter && (
        <div style={{ flexGrow: 1, minWidth: 0, height: '100%' }}>
          <ChapterEditor chapterId="c" manuscriptLanguage="zh-CN" />
        </div>
      )}
      <div style={{ display: 'flex', flexDirection: 'column', flex: '0 0 400px' }}>
        <AgentRunRegistryContext value={agentRunRegistry}>
          <AiAssistantMessageList key={sessionId} sessionId={sessionId} centered={false} />
        </AgentRunRegistryContext>
      </div>
    </div>,
  )
}

let sessions = 0
const page = {
  /** Opens a conversation, until its last words are on the screen. */
  async open(turns: number, characters = 600, withChapter = false): Promise<void> {
    root?.unmount()
    container.textContent = ''
    talk(turns, answerOf(characters))
    await loadAssistantTexts()
    await painted()
    draw(`session ${++sessions}`, withChapter)
    while (!container.querySelector('[data-assistant-reading] p'))
      await new Promise((next) => setTimeout(next))
    await painted()
  },
  /** Lets an answer come as a model says it. */
  async answer(characters: number): Promise<void> {
    const whole = answerOf(characters)
    const sent = agentRunRegistry.start({ sessionId: `session ${sessions}`, content: '查一下' })
    await sent
    await new Promise((next) => setTimeout(next, PAUSE_MS))
    for (let end = PIECE; end < characters + PIECE; end += PIECE) {
      const phase = end < characters ? 'provisional' : 'final'
      push(
        eventOf('live', 'text_snapshot', {
          segmentId: 'live',
          text: whole.slice(0, end),
          phase,
          startedAt: 1,
        }),
      )
      await new Promise((next) => setTimeout(next, PAUSE_MS))
    }
    push(eventOf('live', 'completed', {}))
    await painted()
  },
  /** Milliseconds from each of some keys in the chapter to the frame that shows its character. */
  async type(keys: number): Promise<number[]> {
    const prose = document.querySelector<HTMLElement>('[contenteditable="true"]')!
    const middle = prose.children[prose.children.length >> 1]!
    middle.scrollIntoView({ block: 'center' })
    getSelection()!.collapse(middle.querySelector('span')!.firstChild, 10)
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

Object.assign(window, { page })
