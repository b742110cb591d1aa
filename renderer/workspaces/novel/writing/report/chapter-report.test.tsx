/*
 * Runs the report panel against a scripted bridge: `findings` plays the stored list, the mocks
 * read and change it, and `news` tells the panel that something has changed. `open` renders the
 * panel for a new chapter, and `reopen` unmounts and renders it again with the same issues, which
 * shows what outlives the panel. The tests follow decisions on issues, the wording of each review
 * status, hints in great number, searches for beats and the timing of new reads. The last one
 * needs no panel and drives `useOpenReport` alone.
 */
import { act, cleanup, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { OpenChapter } from '../../../../../shared/novel/index.ts'
import type {
  BeatAnnotationOutcome,
  ChapterReport,
  ConsistencyFinding,
} from '../../../../../shared/review/index.ts'
import { createValueStore, type Saving } from '../../../../editor/index.ts'
import { scriptedNews } from '../../../../shell/data/scripted-news.ts'
import { useAppStore, useLintLensStore } from '../../../../shell/index.ts'

/**
 * Each finding contradicts chapter `one`, which is the first in the scripted contents, so its link
 * reads as chapter 1.
 */
const finding = (id: string, quote: string, severity = 2): ConsistencyFinding => ({
  id,
  quote,
  severity,
  projectId: 'tides',
  chapterId: 'two',
  chapterContentHash: '',
  type: 'state_conflict',
  evidence: { chapterId: 'one', note: '老温已经去世。' },
  suggestion: null,
  status: 'open',
  createdAt: 1,
  updatedAt: 1,
})
/**
 * A finished review without issues or beats. Tests pass to `open` only the fields in which they
 * differ.
 */
const report: ChapterReport = {
  chapterId: 'two',
  consistencyStatus: 'completed',
  failureReason: null,
  wordCount: 3420,
  wordCountBand: { min: 2000, max: 4000 },
  density: { windowChars: 500, totalChars: 300, points: [], bands: null },
  ending: null,
  lint: { total: 0, byCategory: [] },
  findings: [],
  beats: null,
  beatAnnotationMeta: {
    estimatedTokens: 2900,
    hasStaleAnnotation: false,
    isTooShort: false,
  },
}

/**
 * Created empty and hoisted because the mock factory runs before the rest of the module. They are
 * filled in place before each test and never replaced, as the panel's modules hold on to the same
 * object.
 */
const { news, api } = vi.hoisted(() => ({
  news: {} as ReturnType<typeof scriptedNews>,
  api: {} as Record<string, never>,
}))
vi.mock('../../../../shell/quill-vane.ts', () => ({ quillVane: api }))
const { ChapterReportPanel } = await import('./chapter-report.tsx')
const { useOpenReport } = await import('./use-open-report.ts')

/**
 * The scripted storage: `updateStatus` changes it and `listFindings` reads whatever it holds at
 * that moment.
 */
let findings: ConsistencyFinding[]
const updateStatus = vi.fn()
const annotate = vi.fn<() => Promise<BeatAnnotationOutcome>>()
const getReport = vi.fn(async () => report)
const listFindings = vi.fn(async () => findings)
const heading = (id: string, title: string, orderIndex: number) => ({ id, title, orderIndex, wordCount: 0 })

beforeEach(() => {
  vi.clearAllMocks()
  findings = [finding('a', '老温说', 3), finding('b', '那天刚过清明')]
  // Behaves like the real list of open issues: a decision takes the finding out, `open` puts it
  // back in front, and the news makes the panel read the list again. Without the news the counts
  // in the headings would stay as they were.
  updateStatus.mockImplementation(async ({ findingId, status }) => {
    const updated = { ...finding(findingId, '老温说'), status }
    findings = findings.filter(({ id }) => id !== findingId)
    if (status === 'open') findings.unshift(updated)
    news.tell('tides', 'findings')
    return updated
  })
  Object.assign(news, scriptedNews())
  Object.assign(api, {
    onDataChanged: news.onDataChanged,
    onNotificationsChanged: () => () => {},
    getNovelContents: async () => ({
      loose: [heading('one', '旧港', 1), heading('two', '停航公告', 2)],
      volumes: [],
    }),
    listConsistencyFindings: listFindings,
    updateConsistencyFindingStatus: updateStatus,
    getChapterReport: getReport,
    // Differs from the `completed` of the report on purpose of telling them apart: when the
    // waiting message appears, the status was read by itself.
    getChapterReviewStatus: async () => ({ consistencyStatus: 'pending', failureReason: null }),
    annotateChapterBeats: annotate,
  })
})
afterEach(cleanup)

/** Each test has a chapter of its own: what was read of one is kept for a while. */
let count = 0
async function open(answer: Partial<ChapterReport> = {}) {
  getReport.mockResolvedValue({ ...report, ...answer })
  const chapter = {
    id: `two ${++count}`,
    title: '停航公告',
    orderIndex: 2,
    projectId: 'tides',
  } as OpenChapter
  // Made outside the render, as the open chapter would hold them, so decisions survive `reopen`.
  const issues = {
    editorRef: { current: null },
    decided: createValueStore<readonly ConsistencyFinding[]>([]),
    gone: createValueStore<ReadonlySet<string>>(new Set()),
  }
  const saving = createValueStore({ lastLocalSaveAt: 1 } as Saving)
  const onLocate = vi.fn()
  const reopen = async () => {
    cleanup()
    render(
      <ChapterReportPanel
        chapter={chapter}
        language="zh-CN"
        issues={issues}
        saving={saving}
        onLocate={onLocate}
        onClose={() => {}}
      />,
    )
    // The panel reads before it can draw; its heading shows that the report has arrived.
    await screen.findByRole('heading', { name: /一致性问题/ })
  }
  await reopen()
  return { issues, saving, onLocate, reopen }
}
/**
 * `getByRole` throws on several matches as well as on none, so a press also checks that just one
 * button has this name.
 */
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

test('what the author says of an issue can be taken back, and is not lost silently', async () => {
  await open()
  await screen.findByText('老温已经去世。')
  // Only the first attempt fails. The issue must then still be there with its button, or the
  // second press would find nothing.
  updateStatus.mockRejectedValueOnce(new Error('UNKNOWN'))
  press('有意为之')
  await screen.findByText('没有保存下来，请稍后重试。')
  press('有意为之')
  await screen.findByRole('heading', { name: /一致性问题 ?1/ })
  expect(updateStatus).toHaveBeenLastCalledWith({ findingId: 'a', status: 'intentional' })
  press('撤销')
  await screen.findByRole('heading', { name: /一致性问题 ?2/ })
  expect(updateStatus).toHaveBeenLastCalledWith({ findingId: 'a', status: 'open' })
  // Taken back, the issue leaves the list of decisions, and the offer to undo goes with it.
  expect(screen.queryByRole('button', { name: '撤销' })).toBeNull()
})

test('an issue leads to its words and to the chapter that it contradicts, until its words are rewritten', async () => {
  // It came with the novel, or from another computer.
  const { issues, onLocate } = await open({ consistencyStatus: 'not_checked' })
  // Issues are there although no review ran here, so the panel must not say that the chapter was
  // never reviewed.
  expect(screen.queryByText(/还没有审查过/)).toBeNull()
  fireEvent.click(await screen.findByTitle('在正文里找到它'))
  expect(onLocate).toHaveBeenCalledWith('老温说')
  fireEvent.click(await screen.findByRole('button', { name: '看第 1 章' }))
  expect(useAppStore.getState().selectedChapterId).toBe('one')
  // Once its words are gone the issue no longer leads into the text, but it can still be settled,
  // as the press below shows.
  act(() => issues.gone.set(new Set(['a'])))
  screen.getByText('正文里已经找不到这句话了。')
  expect(screen.queryByTitle('在正文里找到它')).toBeNull()
  press('已解决')
  await waitFor(() => expect(updateStatus).toHaveBeenCalledWith({ findingId: 'a', status: 'resolved' }))
})

// Each row holds what the report answers, the message expected in pieces, and whether the button
// to update the story record is offered.
test.each<[Partial<ChapterReport>, string[], boolean]>([
  [{ consistencyStatus: 'completed' }, ['没有发现一致性问题'], false],
  [{ consistencyStatus: 'pending' }, ['正在等待审查结果…'], false],
  [
    { consistencyStatus: 'failed', failureReason: 'unusable_answer' },
    ['审查没有完成', '模型没有给出可用的内容。换一个模型可能会好些。'],
    true,
  ],
  [
    { consistencyStatus: 'failed', failureReason: 'no_model_provider' },
    ['审查没有完成', '先设置模型供应商，才能审查'],
    true,
  ],
  [
    { consistencyStatus: 'stale' },
    ['审查以后，正文或故事记录又改过。再更新一次故事记录，就会重新审查。'],
    true,
  ],
])('%j without issues says %j', async (answer, texts, canSettle) => {
  findings = []
  await open(answer)
  const section = screen.getByRole('region', { name: /一致性问题/ })
  // Collects every message of the section, so a second one that contradicts the first fails the
  // test too. Title and reason stand in one element, which is why the expected pieces are joined.
  const said = [...section.querySelectorAll('[data-feedback-tone]')].map(({ textContent }) => textContent)
  expect(said).toEqual([texts.join('')])
  expect(screen.queryByRole('button', { name: '更新故事记录' }) !== null).toBe(canSettle)
})

test('a short chapter, whose texture has no course yet, gets its figures alone', async () => {
  const measures = {
    dialogueRatio: 0.2,
    sentenceLengthMean: 14,
    paragraphLengthMean: 40,
    lexicalDiversityMattr: 0.9,
  }
  // Two windows of the same measures, 0 to 500 and 500 to 1000: enough for the mean of 20%
  // dialogue, too few for a curve.
  const points = [0, 1].map((index) => ({
    index,
    start: 500 * index,
    end: 500 * index + 500,
    charCount: 500,
    ...measures,
  }))
  await open({ density: { windowChars: 500, totalChars: 1000, points, bands: null } })
  const section = screen.getByRole('region', { name: '疏密' })
  expect(section.textContent).toContain('20%')
  expect(section.querySelector('svg')).toBeNull()
})

test('of thousands of hints the first few of each kind are drawn, and more when their author asks', async () => {
  // Odd and even indexes alternate between two kinds, which gives 1400 hints each.
  const occurrences = Array.from({ length: 2800 }, (_, index) => ({
    id: String(index),
    category: index % 2 ? 'cliche' : 'filler',
    quote: `忽然${index}`,
  }))
  const { reopen } = await open()
  // The store is keyed by chapter, and `open` has only just made up the id; hence publishing comes
  // after it and a second opening follows.
  useLintLensStore.getState().publishOccurrences(`two ${count}`, occurrences)
  await reopen()
  const drawn = () => screen.getAllByRole('button', { name: /^忽然/ }).length
  const few = drawn()
  expect(few).toBeLessThan(50)
  // The heading counts all the hints, however few are drawn.
  screen.getByRole('heading', { name: /2800/ })
  fireEvent.click(screen.getAllByRole('button', { name: '显示更多' })[0]!)
  expect(drawn()).toBeGreaterThan(few)
})

test('issues that could not be read never count as none, and can be read again', async () => {
  findings = []
  // An empty list and a failed read look alike to careless code. Here the first read fails and the
  // retry finds a list that really is empty.
  listFindings.mockRejectedValueOnce(new Error('UNKNOWN'))
  await open()
  await screen.findByText('无法读取一致性问题，请稍后重试。')
  expect(screen.queryByText('没有发现一致性问题')).toBeNull()
  press('重试')
  await screen.findByText('没有发现一致性问题')
  expect(screen.queryByText('无法读取一致性问题，请稍后重试。')).toBeNull()
  cleanup()

  listFindings.mockRejectedValueOnce(new Error('UNKNOWN'))
  // The report brings findings of its own. They are shown and counted while the separate list
  // cannot be read, next to the message that says so.
  await open({ findings: [finding('c', '潮水退了')] })
  await screen.findByText('无法读取一致性问题，请稍后重试。')
  screen.getByRole('heading', { name: /一致性问题 ?1/ })
  screen.getByText('潮水退了')
})

test('beats are looked for once at a time, and a refusal says why', async () => {
  await open()
  let answer: (outcome: BeatAnnotationOutcome) => void = () => {}
  // Keeps the search pending until the test calls `answer`, so that the state in between can be
  // looked at.
  annotate.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  press('标注节拍')
  // The button is disabled by now, so this click must not start a second search.
  press('正在标注…')
  expect(annotate).toHaveBeenCalledTimes(1)
  await act(async () => answer({ status: 'refused', reason: 'model_failed', failureReason: 'service_busy' }))
  screen.getByText('服务太忙，请稍后重试。')
  annotate.mockResolvedValueOnce({ status: 'ok', fromCache: true, beatCount: 1, proseHash: '' })
  press('标注节拍')
  await screen.findByText('正文没有变，节拍也还是这些。')
})

test('a search for beats outlasts the report, which says then how it went', async () => {
  const { reopen } = await open()
  let answer: (outcome: BeatAnnotationOutcome) => void = () => {}
  annotate.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  press('标注节拍')
  await reopen()
  expect(screen.getByRole<HTMLButtonElement>('button', { name: '正在标注…' }).disabled).toBe(true)
  cleanup()
  // The answer arrives while no panel is mounted. The next opening tells it, and the one after
  // that no longer does.
  answer({ status: 'refused', reason: 'model_failed', failureReason: 'service_busy' })
  await reopen()
  await screen.findByText('服务太忙，请稍后重试。')
  await reopen()
  expect(screen.queryByText('服务太忙，请稍后重试。')).toBeNull()
})

test('the report is read again when the author pauses, not while they write', async () => {
  const { saving } = await open()
  // Only after `open`, whose waiting for the heading relies on real timers.
  vi.useFakeTimers()
  getReport.mockClear()
  // Each save comes 2000 ms after the last and starts the wait anew. Six seconds pass without a
  // read; 1000 ms more make 3000 since the last save, and the report is read once.
  for (const lastLocalSaveAt of [2, 3, 4]) {
    saving.set({ ...saving.getSnapshot(), lastLocalSaveAt })
    vi.advanceTimersByTime(2000)
  }
  expect(getReport).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1000)
  expect(getReport).toHaveBeenCalledTimes(1)
  // In another window, or on another computer.
  await vi.advanceTimersByTimeAsync(0)
  news.tell('tides', 'prose')
  await vi.advanceTimersByTimeAsync(3000)
  expect(getReport).toHaveBeenCalledTimes(2)
  // Neither the prose of another novel nor the ledger of this one may cause a third read of the
  // report. The ledger news does bring the review status up to date, which the waiting message
  // proves.
  news.tell('storms', 'prose')
  news.tell('tides', 'ledger')
  await vi.advanceTimersByTimeAsync(3000)
  // `findByText` polls, so it needs the real clock back.
  vi.useRealTimers()
  await screen.findByText('正在等待审查结果…')
  expect(getReport).toHaveBeenCalledTimes(2)
})

test('a report that is asked for from outside waits for its chapter, and is there again with it', () => {
  const { requestChapterReport } = useAppStore.getState()
  const { result, rerender } = renderHook(([novel, chapter]) => useOpenReport(novel!, chapter!).isOpen, {
    initialProps: ['tides', 'one'],
  })
  act(() => requestChapterReport({ projectId: 'storms', chapterId: 'nine' }))
  // Moves the hook to another novel and chapter, as when the author navigates, and tells whether
  // the report is open there.
  const shown = (...place: string[]) => {
    rerender(place)
    return result.current
  }
  // The request was made from another novel. It leaves chapter `two` alone, opens with `nine`,
  // closes on `ten` and is open again on the return to `nine`.
  expect([
    shown('tides', 'two'),
    shown('storms', 'nine'),
    shown('storms', 'ten'),
    shown('storms', 'nine'),
  ]).toEqual([false, true, false, true])
  // The author has gone elsewhere in the meantime.
  act(() => requestChapterReport({ projectId: 'storms', chapterId: 'ten' }))
  // This request came while `nine` of the same novel was on the page, and it does not open the
  // report once `ten` is reached.
  expect(shown('storms', 'ten')).toBe(false)
})
