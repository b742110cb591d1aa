/*
 * Turns a row of word buttons into a sphere that can be dragged, flung and turned in steps. All of
 * it rests on one pair of angles: drags, glides and the returned handle change them, and `draw`
 * then computes the places afresh and writes them into the styles. A new size of the host sets the
 * fonts first, then measures the buttons, then draws, because the places depend on the measured
 * boxes. The caller has to call `stop` when it is done with the cloud, as listeners and a running
 * glide would otherwise go on.
 */
import { observeResize } from '../../../../kit/index.ts'
import { facing, placeWords, spherePoint, wordSizes } from './sphere.ts'

/**
 * In radians: one step turns the sphere by about 20 degrees.
 */
const TURN = 0.35
/**
 * Radians for a pixel of dragging, so 100 pixels turn it by 0.7, about 40 degrees.
 */
const PER_PIXEL = 0.007
/**
 * A press that strays no farther than this from its start still chooses a word.
 */
const DRAG_PX = 5
const GLIDE_MS = 1200

interface CloudOptions {
  words: readonly { text: string; count: number }[]
  selected: string
  onSelect: (word: string) => void
}

export interface Cloud {
  turn: (way: -1 | 1) => void
  /** Back to the selected word. */
  home: () => void
  /** A click right after a drag belongs to the drag. */
  takesClicks: () => boolean
  stop: () => void
}

/**
 * One press, from pointer down to its release. `start` decides whether it has become a drag,
 * `last` gives the step since the move before, and `speed`, in radians per millisecond, is what a
 * glide takes over.
 */
interface Gesture {
  pointer: number
  start: { x: number; y: number }
  last: { x: number; y: number; time: number }
  speed: { yaw: number; pitch: number }
  isDrag: boolean
  word: string | undefined
}

/** Hangs the buttons in `host` on a sphere that can be turned. It moves them by itself: nothing is drawn anew. */
export function turnCloud(host: HTMLElement, { words, selected, onSelect }: CloudOptions): Cloud {
  // Buttons, points and words are matched by index, so the buttons have to stand in the order of
  // `words`.
  const buttons = [...host.querySelectorAll<HTMLElement>('[data-word]')]
  const points = words.map((_, index) => spherePoint(index, words.length))
  const front = points[words.findIndex(({ text }) => text === selected)] ?? points[0]!
  let angles = facing(front)
  // Zero, so that the first real size counts as a change and gets laid out.
  let size = { width: 0, height: 0 }
  let measured: { width: number; height: number }[] = []
  let glide: number | undefined
  let gesture: Gesture | undefined
  let ignoreClicksUntil = 0

  const draw = () => {
    const placed = placeWords(
      buttons.map((button, at) => ({
        point: points[at]!,
        ...measured[at]!,
        isImportant: button.dataset.word === selected || button === document.activeElement,
      })),
      angles,
      size,
    )
    for (const [at, { x, y, scale, opacity, order, isVisible }] of placed.entries()) {
      const { style } = buttons[at]!
      style.transform = `translate(-50%, -50%) translate(${x}px, ${y}px) scale(${scale})`
      style.zIndex = String(order)
      // The keyboard still finds a word that gives way to another; the pointer goes through it.
      style.opacity = isVisible ? String(opacity) : '0'
      style.pointerEvents = isVisible ? '' : 'none'
    }
    host.dataset.yaw = String(angles.yaw)
    host.dataset.pitch = String(angles.pitch)
  }
  const layOut = () => {
    const { clientWidth: width, clientHeight: height } = host
    if (width === size.width && height === size.height) return
    size = { width, height }
    const sizes = wordSizes(
      words.map(({ count }) => count),
      width,
    )
    for (const [at, button] of buttons.entries()) {
      button.style.fontSize = `${sizes[at]}px`
      button.style.maxWidth = `${Math.max(1, width - 24)}px`
    }
    measure()
  }
  const measure = () => {
    // `offsetWidth` and `offsetHeight` leave transforms out, so these are the sizes at scale 1
    // that `placeWords` asks for, however the words are scaled at the moment.
    measured = buttons.map(({ offsetWidth, offsetHeight }) => ({ width: offsetWidth, height: offsetHeight }))
    draw()
  }
  const stopGlide = () => {
    if (glide !== undefined) cancelAnimationFrame(glide)
    glide = undefined
  }
  const move = (yaw: number, pitch: number) => {
    angles = { yaw: angles.yaw + yaw, pitch: angles.pitch + pitch }
    draw()
  }
  const startGlide = (speed: Gesture['speed']) => {
    if (window.matchMedia('(prefers-reduced-motion: reduce)').matches) return
    const started = performance.now()
    let last = started
    const step = (now: number) => {
      // A longer gap between frames counts as 32 ms, so that the sphere does not leap after a
      // pause.
      const passed = Math.min(32, now - last)
      last = now
      move(speed.yaw * passed, speed.pitch * passed)
      // Makes the slowing independent of the frame rate: a frame of 16.67 ms keeps 90 percent of
      // the speed, one of 8.33 ms about 95.
      const slower = 0.9 ** (passed / 16.67)
      speed = { yaw: speed.yaw * slower, pitch: speed.pitch * slower }
      const goesOn = now - started < GLIDE_MS && Math.abs(speed.yaw) + Math.abs(speed.pitch) > 0.00005
      glide = goesOn ? requestAnimationFrame(step) : undefined
    }
    glide = requestAnimationFrame(step)
  }

  const press = (event: PointerEvent) => {
    if (event.button !== 0 || !event.isPrimary) return
    stopGlide()
    const { clientX: x, clientY: y, pointerId, target } = event
    const word = target instanceof Element ? target.closest<HTMLElement>('[data-word]') : null
    gesture = {
      pointer: pointerId,
      start: { x, y },
      last: { x, y, time: event.timeStamp },
      speed: { yaw: 0, pitch: 0 },
      isDrag: false,
      word: word?.dataset.word,
    }
    // With the capture, moves keep coming when the pointer leaves the host. Later events then have
    // the host as their target, which is why the word is noted at the press.
    host.setPointerCapture(pointerId)
  }
  const drag = (event: PointerEvent) => {
    if (gesture?.pointer !== event.pointerId) return
    const { clientX: x, clientY: y, timeStamp: time } = event
    const { start, last } = gesture
    // Counts at least 8 ms, so that two events with the same time do not lead to a division by
    // zero.
    const passed = Math.max(8, time - last.time)
    gesture.last = { x, y, time }
    // Once a drag, it stays one, even if the pointer comes back to its start.
    gesture.isDrag ||= Math.hypot(x - start.x, y - start.y) > DRAG_PX
    if (!gesture.isDrag) return
    event.preventDefault()
    host.dataset.dragging = 'true'
    const yaw = PER_PIXEL * (x - last.x)
    const pitch = PER_PIXEL * (y - last.y)
    // Limits the speed to that of one pixel per millisecond: 40 pixels in 20 ms give 0.28 / 20 =
    // 0.014, which becomes 0.007.
    const within = (speed: number) => Math.min(PER_PIXEL, Math.max(-PER_PIXEL, speed))
    gesture.speed = { yaw: within(yaw / passed), pitch: within(pitch / passed) }
    move(yaw, pitch)
  }
  const release = (event: PointerEvent) => {
    if (gesture?.pointer !== event.pointerId) return
    const { isDrag, speed, word, pointer } = gesture
    // Cleared before the capture is released, because `lostpointercapture` leads here again and
    // must find no gesture to end.
    gesture = undefined
    host.dataset.dragging = 'false'
    if (host.hasPointerCapture(pointer)) host.releasePointerCapture(pointer)
    if (isDrag) ignoreClicksUntil = performance.now() + 250
    // A cancelled or lost pointer ends the gesture with neither a glide nor a choice.
    if (event.type !== 'pointerup') return
    if (isDrag) return startGlide(speed)
    if (word === undefined) return
    // Set before the choice is reported, so that a click reaching the button within 100 ms does
    // not choose the word a second time.
    ignoreClicksUntil = performance.now() + 100
    onSelect(word)
  }

  const listeners = [
    ['pointerdown', press],
    ['pointermove', drag],
    ['pointerup', release],
    ['pointercancel', release],
    ['lostpointercapture', release],
  ] as const
  for (const [name, listener] of listeners) host.addEventListener(name, listener)
  // Focus lets a word be seen even where it overlaps others, so the places are drawn again when it
  // comes and when it goes.
  host.addEventListener('focusin', draw)
  host.addEventListener('focusout', draw)
  host.dataset.dragging = 'false'
  const stopWatching = observeResize(host, layOut)
  // The face in which they are set may come later.
  const faces = document.fonts
  // A font that arrives late changes the width of the words but not the size of the host, so
  // `layOut` would not notice it.
  faces.addEventListener('loadingdone', measure)
  return {
    turn(way) {
      stopGlide()
      move(way * TURN, 0)
    },
    home() {
      stopGlide()
      angles = facing(front)
      draw()
    },
    takesClicks: () => performance.now() >= ignoreClicksUntil,
    stop() {
      stopGlide()
      stopWatching()
      faces.removeEventListener('loadingdone', measure)
      for (const [name, listener] of listeners) host.removeEventListener(name, listener)
      host.removeEventListener('focusin', draw)
      host.removeEventListener('focusout', draw)
      if (gesture && host.hasPointerCapture(gesture.pointer)) host.releasePointerCapture(gesture.pointer)
      host.dataset.dragging = 'false'
    },
  }
}
