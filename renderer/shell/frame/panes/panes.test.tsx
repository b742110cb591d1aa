/*
 * Covers pane sizes from storage to dragging: reading a stored width, sharing out the window,
 * announcing the measured main width, and resizing by pointer or key. The resize cases draw a
 * small `Handle` whose callbacks write to a shared `log`. Animation frames are queued by hand, so
 * a case decides when a frame is painted and the exact sequence of calls can be compared.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { resolveColumnWidths } from './column-widths.ts'
import { createMainContentWidthStore } from './main-content-width.ts'
import { readStoredPaneWidth, SIDEBAR } from './pane-widths.ts'
import { usePanelResize } from './use-panel-resize.ts'

// Text that is no number gives the initial width, while a number out of range is moved to the
// nearest limit.
test.each([
  ['abc', SIDEBAR.initial],
  ['99999', SIDEBAR.max],
  ['250', 250],
])('a stored width of "%s" is read as %i', (stored, width) => {
  localStorage.setItem(SIDEBAR.storageKey, stored)
  expect(readStoredPaneWidth(SIDEBAR)).toBe(width)
})

// Traced for 1090: the rail has 1090 - 260 - 560 = 270 of room, below its minimum, so it stays at
// 320. The sidebar then gets 1090 - 320 - 560 = 210, and the main content keeps 560. At 1000 only
// 120 would be left for the sidebar, so it stops at 180 and the main content drops to 500.
test.each([
  ['a floating rail takes nothing', [1440, 220, 400, false], { sidebarWidth: 220, mainWidth: 1220 }],
  ['a wide window holds all three', [1440, 220, 400, true], { sidebarWidth: 220, mainWidth: 820 }],
  ['first the rail gives way', [1140, 220, 400, true], { sidebarWidth: 220, railWidth: 360, mainWidth: 560 }],
  ['then the sidebar', [1090, 260, 400, true], { sidebarWidth: 210, railWidth: 320, mainWidth: 560 }],
  [
    'and last the main content',
    [1000, 260, 400, true],
    { sidebarWidth: 180, railWidth: 320, mainWidth: 500 },
  ],
  ['a hidden sidebar takes nothing', [1000, 260, 400, true, true], { sidebarWidth: 0, railWidth: 400 }],
] as const)('%s', (_name, window, columns) => {
  expect(resolveColumnWidths(...(window as unknown as Parameters<typeof resolveColumnWidths>))).toMatchObject(
    columns,
  )
})

test('the main width is told only when it has changed to one that can be', () => {
  const store = createMainContentWidthStore(800)
  const told = vi.fn()
  store.subscribe(told)
  // 0 is no width, 800 is the current one and the second 640 repeats the first, so one call
  // remains.
  for (const width of [0, 800, 640, 640]) store.setWidth(width)
  expect([store.getSnapshot(), told.mock.calls.length]).toEqual([640, 1])
})

const log: string[] = []
let frames: FrameRequestCallback[] = []

function Handle() {
  const { dragging, ...handlers } = usePanelResize({
    getWidth: () => 200,
    getBounds: () => ({ min: 150, max: 300 }),
    onPreview: (width) => log.push(`show ${width}`),
    onCommit: (width) => log.push(`keep ${width}`),
  })
  return <div role="separator" tabIndex={0} data-resizing={dragging || undefined} {...handlers} />
}

beforeEach(() => {
  // Emptied in place, because the callbacks of `Handle` write to this same array.
  log.length = 0
  frames = []
  vi.stubGlobal('requestAnimationFrame', (callback: FrameRequestCallback) => frames.push(callback))
  // `push` returns the new length, so the first frame has the number 1 and stands at index 0.
  vi.stubGlobal('cancelAnimationFrame', (frame: number) => frames.splice(frame - 1, 1))
  HTMLElement.prototype.setPointerCapture = () => {}
})
afterEach(() => {
  // Unmounts while the frame stubs are still in place, so a frame cancelled on unmount still
  // reaches the fake queue.
  cleanup()
  vi.unstubAllGlobals()
})

const press = (handle: Element) => fireEvent.pointerDown(handle, { button: 0, clientX: 500 })
const moveTo = (handle: Element, clientX: number) => fireEvent.pointerMove(handle, { clientX })
/**
 * Empties the queue before running it, so a frame requested by a callback waits for the next
 * paint.
 */
const paint = () => frames.splice(0).forEach((frame) => frame(0))

test.each<[string, (handle: Element) => void, string[]]>([
  [
    'many moves in a frame show one width, and a release keeps the last',
    (handle) => {
      press(handle)
      for (const x of [510, 520, 530]) moveTo(handle, x)
      paint()
      // 900 lies 400 past the start, which would make 600, so the limit of 300 is shown and kept
      // without another paint.
      fireEvent.pointerUp(handle, { clientX: 900 })
    },
    ['show 230', 'show 300', 'keep 300'],
  ],
  [
    'a release where the drag began keeps nothing',
    (handle) => {
      press(handle)
      fireEvent.pointerUp(handle, { clientX: 500 })
    },
    ['show 200'],
  ],
  [
    'Escape gives the width back, and the pointer then moves nothing',
    (handle) => {
      press(handle)
      moveTo(handle, 540)
      // The move to 540 is still waiting for its frame here. The paint at the end proves that it
      // was dropped, since no `show 240` appears.
      fireEvent.keyDown(handle, { key: 'Escape' })
      moveTo(handle, 560)
      fireEvent.pointerUp(handle, { clientX: 560 })
      paint()
    },
    ['show 200'],
  ],
  [
    'leaving in the middle of a drag gives the width back',
    (handle) => (press(handle), cleanup()),
    ['show 200'],
  ],
  ['another button starts nothing', (handle) => fireEvent.pointerDown(handle, { button: 2 }), []],
  [
    'an arrow key keeps a step at once',
    (handle) => fireEvent.keyDown(handle, { key: 'ArrowLeft' }),
    ['show 180', 'keep 180'],
  ],
  ['End goes to the limit', (handle) => fireEvent.keyDown(handle, { key: 'End' }), ['show 300', 'keep 300']],
])('%s', (_name, act, expected) => {
  render(<Handle />)
  act(screen.getByRole('separator'))
  expect(log).toEqual(expected)
})
