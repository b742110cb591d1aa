// First, because the pages' code looks for the bridge while it is loaded.
import '../assistant-pane/main-process.ts'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import '../../../../renderer/kit/page.css'
import { RunContext, ToolView } from '../../../../renderer/assistant/cards/index.ts'
import { loadAssistantTexts } from '../../../../renderer/shell/index.ts'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'

/** How much of the arguments is stored, and so shown, at once. */
const PIECE = 200
/**
 * Holds quotation marks and a line break on purpose of the format: in JSON the break becomes two
 * characters, so the text in the arguments is longer than the text that is shown.
 */
const PROSE = '她蹲下去，把手伸进水里。\n“许伯？”没有人应。'
const container = document.querySelector('#root')!

/**
 * Makes a finished call by default. The given fields are spread last and replace the defaults,
 * which is how prose turns the same call into one whose arguments are still coming.
 */
function callOf(index: number, toolName: string, fields: Partial<ToolItem> = {}): ToolItem {
  const path = `app://projects/p/chapters/${index}/body.md`
  const result = { ok: true, status: 'committed', changed: true, kind: 'chapter', path }
  return {
    id: `tool-${index}`,
    kind: 'tool',
    sequence: index,
    startedAt: 1,
    toolCallId: `call-${index}`,
    toolInstanceId: `instance-${index}`,
    toolName,
    state: 'completed',
    argsText: JSON.stringify({ kind: 'chapter', name: `第 ${index} 章`, content: PROSE }),
    resultPreview: JSON.stringify(result),
    ...fields,
  }
}

const RUN = { sessionId: 's', runId: 'r' }
/**
 * A frame callback runs before the browser paints. The timeout set inside it runs in a later task,
 * by which time that frame has normally been drawn.
 */
const painted = () => new Promise<void>((next) => requestAnimationFrame(() => setTimeout(next)))

const page = {
  load: () => loadAssistantTexts(),
  /** Draws as many finished calls of one tool. */
  async calls(count: number, toolName: string): Promise<void> {
    const root = createRoot(container)
    const items = Array.from({ length: count }, (_, index) => callOf(index, toolName))
    // Draws before the next line runs. Without it React could put the drawing off, and painted
    // might resolve too early.
    flushSync(() =>
      root.render(
        <RunContext value={RUN}>
          {items.map((item) => (
            <ToolView key={item.id} item={item} />
          ))}
        </RunContext>,
      ),
    )
    await painted()
    // Frees the container, because the next call makes a root of its own in it.
    root.unmount()
  },
  /** Lets a model write a chapter into an open card, or the same pieces go straight into the page. */
  async prose(characters: number, intoCard: boolean): Promise<void> {
    // Repeats the 23 characters often enough and cuts the rest: 50,000 need 2,174 repeats, which
    // make 50,002.
    const prose = PROSE.repeat(Math.ceil(characters / PROSE.length)).slice(0, characters)
    const json = JSON.stringify({ kind: 'chapter', name: '退潮以后', content: prose })
    const root = createRoot(container)
    if (!intoCard)
      flushSync(() =>
        root.render(
          <div className="flex max-h-[30vh] flex-col-reverse overflow-y-auto">
            <div id="bare" className="manuscript whitespace-pre-wrap" />
          </div>,
        ),
      )
    // Found only when the plain variant was drawn above, so from here on null means that the card
    // is wanted.
    const bare = document.querySelector('#bare')
    // Both variants count by the length of the JSON and so wait for the same number of frames. The
    // bound lets a last short piece through: a length of 450 gives the ends 200, 400 and 600, and
    // slice stops at 450.
    for (let end = PIECE; end < json.length + PIECE; end += PIECE) {
      const fields = { state: 'receiving_input', argsText: json.slice(0, end), resultPreview: null } as const
      if (bare) bare.append(prose.slice(end - PIECE, end))
      else
        flushSync(() =>
          root.render(
            <RunContext value={RUN}>
              <ToolView item={callOf(0, 'replace_document', fields)} />
            </RunContext>,
          ),
        )
      // Gives each piece a frame of its own, so several pieces never share one drawing.
      await painted()
    }
    root.unmount()
  },
}

Object.assign(window, { page })
