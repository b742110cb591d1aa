// First, because the pages' code looks for the bridge while it is loaded.
import './main-process.ts'
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import type { ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import '../../../../renderer/kit/page.css'
import {
  loadAssistantTexts,
  selectAccountStorage,
  SharedUiProvider,
} from '../../../../renderer/shell/index.ts'
import { ReportLeadFigure } from '../../../../renderer/workspaces/references/report/figures/lead-figure.tsx'
import { noteRange, textMap } from '../../../../renderer/workspaces/references/report/notes/text-map.ts'
import { ResearchReportView } from '../../../../renderer/workspaces/references/report/research-report-view.tsx'
import {
  type MarkdownReport,
  REPORT_SECTION_KEYS,
  type ResearchReport,
} from '../../../../shared/research/index.ts'
import { nextFrame, nextTask, painted } from '../../frames.ts'

selectAccountStorage('mei')
await loadAssistantTexts()
const root = createRoot(document.querySelector('#root')!)
let reports: ResearchReport[] = []
const LONG_TEXT = 100_000
/** Notes are found in less than a millisecond, and a page's clock goes in tenths of one. */
const TIMES = 50

/**
 * The component, the router and the key are new on every call, so React mounts a whole new tree
 * instead of updating the last one, and no state passes from one round to the next.
 */
function draw(content: ReactNode): void {
  const component = () => (
    <SharedUiProvider>
      <main data-app-main-scroll-container="true" style={{ height: '100vh', overflow: 'auto' }}>
        {content}
      </main>
    </SharedUiProvider>
  )
  const router = createRouter({
    routeTree: createRootRoute({ component }),
    history: createMemoryHistory(),
  })
  root.render(<RouterProvider key={crypto.randomUUID()} router={router as never} />)
}

/**
 * The old content is taken away and that is painted before the clock starts, so its removal is not
 * counted. The condition is asked once a frame with no limit: one that never comes true keeps this
 * waiting forever.
 */
async function time(content: ReactNode, isThere: () => boolean): Promise<number> {
  flushSync(() => root.render(null))
  await painted()
  const started = performance.now()
  draw(content)
  while (!isThere()) await nextFrame()
  // What this frame shows is drawn now; the texts that follow are for later ones.
  await nextTask()
  return performance.now() - started
}

/** The English report, as long as that. */
function reportOf(length: number): ResearchReport {
  const report = reports[0]!
  // A copy one level deep is enough, since the loop below replaces whole sections. The report
  // taken stays as it was, so each round starts from the same length.
  const snapshot = { ...report.snapshot } as MarkdownReport
  const written = REPORT_SECTION_KEYS.reduce((sum, key) => sum + (snapshot[key]?.length ?? 0), 0)
  for (const key of REPORT_SECTION_KEYS) {
    const [thesis = '', ...rest] = (snapshot[key] ?? '').split('\n\n')
    // If the sections hold 11,000 characters together, a length of 100,000 gives round(9.09) = 9
    // copies and 11,000 gives one. The first paragraph is not repeated, so the result comes out
    // somewhat shorter than asked; a length below the original still keeps one copy.
    const times = Math.max(1, Math.round(length / written))
    snapshot[key] = [thesis, ...Array.from({ length: times }, () => rest.join('\n\n'))].join('\n\n')
  }
  return { ...report, id: crypto.randomUUID(), snapshot }
}

function peopleIn(chapterCount: number): MarkdownReport {
  const snapshot = reports[1]!.snapshot as MarkdownReport
  const { chapters } = snapshot.statistics
  // Counts run from 0 to 6 and are the same at every call: person 2 has (3 * 5) % 7 = 1 mention in
  // the chapter at index 3.
  const entities = Array.from({ length: 48 }, (_, person) => ({
    name: `Person ${person}`,
    kind: 'cast' as const,
    mentions: Array.from({ length: chapterCount }, (_chapter, at) => (at * (person + 3)) % 7),
    first: { unit: 0, at: 0 },
  }))
  // Slicing can only shorten, so the second report must bring at least as many chapters as are
  // asked for; otherwise the mentions would outnumber them.
  const statistics = { ...snapshot.statistics, chapters: chapters.slice(0, chapterCount), entities }
  return { ...snapshot, cast: undefined, statistics }
}

Object.assign(window, {
  page: {
    // Has to run before any of the timings that draw a report: reportOf reads the first one and
    // peopleIn the second, both without a check.
    take(made: ResearchReport[]): void {
      reports = made.map((report) => ({
        ...report,
        id: crypto.randomUUID(),
        taskId: 't',
        origin: 'mine',
        templates: [],
        createdAt: Date.now(),
      }))
    },
    show: (report: ResearchReport) => draw(<ResearchReportView report={report} onBack={() => {}} />),
    // The heading stands for the first screen. Whatever the view adds in later frames is left out
    // of the time.
    timeFirstScreen: (length: number) =>
      time(<ResearchReportView report={reportOf(length)} />, () => document.querySelector('h1') !== null),
    // Draws the figure alone, without the view around it, and is done once the heat track has a
    // path.
    timePeople: (chapterCount: number) =>
      time(
        <div className="report">
          <ReportLeadFigure section="characters" snapshot={peopleIn(chapterCount)} />
        </div>,
        () => document.querySelector('.track-heat path') !== null,
      ),
    // The long report is mounted only if no checklist stands there yet, and the time of that is
    // thrown away. Later calls, for whatever count, search the same page.
    async timeNotes(count: number): Promise<number> {
      const isRead = () => document.querySelector('[data-report-drawing]') === null
      if (!document.querySelector('.report-checklist'))
        await time(
          <ResearchReportView report={reportOf(LONG_TEXT)} />,
          () => document.querySelector('h1') !== null && isRead(),
        )
      const body = document.querySelector('[data-report-section="characters"] .report-markdown-body')!
      const { text } = textMap(body)
      // Spreads the notes evenly: in a text of 10,000 characters 200 notes start 50 apart, so the
      // one at index 3 covers 150 to 170. A single note covers the first 20.
      const notes = Array.from({ length: count }, (_, at) => {
        const start = Math.floor((text.length / count) * at)
        return { start, end: start + 20, quote: text.slice(start, start + 20) }
      })
      const started = performance.now()
      for (let time = 0; time < TIMES; time++) {
        // Built again in each pass, so the figure holds the cost of the map as well as that of the
        // search. With 200 notes, 199 found are enough to go on.
        const map = textMap(body)
        const found = notes.filter((note) => noteRange(map, note)).length
        if (found < count - 1) throw new Error(`Only ${found} notes were found`)
      }
      return (performance.now() - started) / TIMES
    },
  },
})
