/*
 * Draws the pet over the page, lets it be moved, and decides what its bubble says. One value,
 * content, is worked out on each render from the status, the writing notice and whether the author
 * is asking by pointer or focus; bubble, timers and clicks all go by it. The place comes from a
 * drag in progress, else from the stored fraction, else from a resting place. Words of the chapter
 * are left to WritingMessage, so that the rest need not render with each key.
 */
import {
  type KeyboardEvent,
  type PointerEvent,
  useEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { Button, observeResize } from '../../kit/index.ts'
import { type MessageKey, useTranslation } from '../../shell/index.ts'
import { PetSprite } from '../drawing/pet-sprite.tsx'
import { usePetStore } from '../pet-store.ts'
import { PET_SIZES } from '../preferences.ts'
import type { PetStatus, PetTarget } from '../status.ts'
import type { PetMoment } from '../writing/copy.ts'
import { isCompletion, usePetWritingStore } from '../writing/writing-store.ts'
import { PetWritingMessage } from './pet-writing-message.tsx'
import {
  distanceBetween,
  petPositionFraction,
  petPositionPixels,
  placePetBubble,
  type Point,
  sharedArea,
  type Size,
} from './place.ts'
import { usePetIdleAction, usePetMotion } from './use-pet-motion.ts'
import { type Surroundings, useSurroundings } from './use-surroundings.ts'

interface WritingPetProps {
  status: PetStatus
  /** What a finished answer says, or what a notification is about. */
  replyPreview: string
  reservedRight: number
  onOpen: (target: PetTarget) => void
  onSettings: () => void
  onDismiss: (eventKey: string) => void
}

/** From the corner, above the chapter's footer. */
const RESTING = { right: 24, bottom: 64 }
const DESK_EDGE = 16
/**
 * A pointer that has moved less than this since it was pressed still makes a click.
 */
const DRAG_PX = 6
const STEP_PX = 16
/**
 * Time to cross the gap between pet and bubble before the bubble closes.
 */
const LEAVE_MS = 150
/** Further from the pet than this, the pointer needs longer to the bubble. */
const NEAR_PX = 24

const EVENT_KEYS: Partial<Record<PetStatus['kind'], MessageKey>> = {
  waiting: 'pets.event.waiting',
  error: 'pets.event.error',
  completed: 'pets.event.completed',
  network: 'pets.event.network',
  notification: 'pets.event.notification',
}

/** How long it says something by itself. A break waits for its answer. */
const shownFor = (moment: PetMoment) =>
  moment === 'breakDue' ? undefined : isCompletion(moment) ? 20_000 : 8000

const STEPS: Partial<Record<string, Point>> = {
  ArrowLeft: { x: -STEP_PX, y: 0 },
  ArrowRight: { x: STEP_PX, y: 0 },
  ArrowUp: { x: 0, y: -STEP_PX },
  ArrowDown: { x: 0, y: STEP_PX },
}

/**
 * Start is where the pointer went down, origin where the pet's corner was. Each move is reckoned
 * from these two, so rounding does not add up on the way.
 */
interface Drag {
  pointerId: number
  start: Point
  origin: Point
  hasMoved: boolean
}

/** The animal over the page, and what it says. */
export function WritingPet({
  status,
  replyPreview,
  reservedRight,
  onOpen,
  onSettings,
  onDismiss,
}: WritingPetProps) {
  const { t } = useTranslation()
  const { preferences, writingFocus, patch } = usePetStore()
  const { character, bubbles } = preferences
  // An empty name counts as none and gives way to the animal's own.
  const name = preferences.names[character] || t(`pets.character.${character}`)
  const size = PET_SIZES[preferences.size]
  const viewport = useViewport()
  const surroundings = useSurroundings()
  const frame = useRef<HTMLElement>(null)
  const button = useRef<HTMLButtonElement>(null)

  const drag = useRef<Drag>(undefined)
  // The browser sends a click after the release that ends a drag. This tells onClick to let that
  // one pass.
  const isAfterDrag = useRef(false)
  const [dragged, setDragged] = useState<Point>()
  const resting = restingPlace(size, viewport, reservedRight, surroundings)
  // The stored place is a fraction, so it moves along when the window changes size.
  const position = preferences.position ? petPositionPixels(preferences.position, size, viewport) : resting
  const place = dragged ?? position
  const ownBox = { left: place.x, top: place.y, right: place.x + size, bottom: place.y + size }

  const { greet, dismiss, pet } = usePetWritingStore.getState()
  const notice = usePetWritingStore((writing) => writing.notice)
  // A string, so the selector gives an equal value while the author writes on in one chapter, and
  // the pet renders again only when visit or chapter changes.
  const visit = usePetWritingStore(({ progress }) => progress && `${progress.visitId} ${progress.chapterId}`)
  const [isHovered, setHovered] = useState(false)
  const [isFocused, setFocused] = useState(false)
  /** The visit in which the author is on their way to the bubble. */
  const [heldOpen, setHeldOpen] = useState<string>()
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(leaving.current), [])

  // Held for one visit: with a new chapter the comparison fails and the hold ends without any
  // clearing. The check for undefined is needed because without a visit both sides would be
  // undefined and equal.
  const isAsked = isHovered || isFocused || (heldOpen !== undefined && heldOpen === visit)
  const isSilent = preferences.hideInFocus && writingFocus
  // Idle and working have no entry, so they show in the pet's action but open no bubble of their
  // own.
  const eventKey = EVENT_KEYS[status.kind]
  const tellsOfWriting = preferences.writingProgress && visit !== undefined
  /** A reached goal and a break come before what can wait. */
  const isWritingFirst =
    tellsOfWriting &&
    !isSilent &&
    status.priority < 90 &&
    (notice?.kind === 'breakDue' || isCompletion(notice?.kind))
  // The first case that fits wins. A completed run (80) makes way for a reached goal and is told
  // once that notice has gone; a question (100) or an error (90) is told at once. In silence only
  // asking opens the bubble, and then it tells of the writing or, failing that, the name.
  const content = !bubbles
    ? undefined
    : eventKey && status.target && !isSilent && !isWritingFirst
      ? 'event'
      : tellsOfWriting && (isAsked || (notice && !isSilent))
        ? 'writing'
        : isAsked
          ? 'name'
          : undefined

  // A reached goal is cheered also where no words are shown, and that has to end, too.
  const passingNotice = content === 'writing' || isCompletion(notice?.kind) ? notice : undefined
  // Asking stops the clock, and it starts afresh afterwards: a goal looked at after 15 seconds
  // gets its full 20 again once the pointer has left. A due break has no time and stays until it
  // is answered or dismissed.
  useEffect(() => {
    const time = passingNotice && shownFor(passingNotice.kind)
    if (!time || isAsked) return undefined
    const timer = setTimeout(() => dismiss(passingNotice.id), time)
    return () => clearTimeout(timer)
  }, [passingNotice, isAsked, dismiss])

  // Greets only when the asking begins and no notice stands, so a cheer is not replaced by a
  // greeting.
  const ask = () => {
    clearTimeout(leaving.current)
    if (!isAsked && !notice) greet()
  }
  // Takes away all three grounds for asking at once. If one were left, the bubble would stay open.
  const close = () => {
    clearTimeout(leaving.current)
    setHovered(false)
    setFocused(false)
    setHeldOpen(undefined)
  }
  // Ends the hover alone; focus or a hold can still keep the bubble open.
  const leaveSoon = () => {
    clearTimeout(leaving.current)
    leaving.current = setTimeout(() => setHovered(false), LEAVE_MS)
  }

  const bubble = useRef<HTMLDivElement>(null)
  const [bubbleSize, setBubbleSize] = useState<Size>()
  // The height depends on the words, so the bubble is measured on the page. Until the first
  // measure there is no place for it, and it is rendered transparent.
  useEffect(() => {
    const element = bubble.current
    if (!content || !element) return undefined
    return observeResize(element, () =>
      setBubbleSize({ width: element.offsetWidth, height: element.offsetHeight }),
    )
  }, [content])
  const { line, composer, launcher } = surroundings
  // The pet's own box is not in this list, since placePetBubble adds it.
  const protectedRects = [line, composer, launcher].filter((box) => box !== undefined)
  const bubblePlace =
    bubbleSize && placePetBubble({ ...place, size, ...bubbleSize, viewport, protectedRects })

  // Goes to the fraction and back, which also keeps the pet inside the window. With a width of
  // 1000 and a pet of 96, x = 950 becomes the fraction 1 and then 904 pixels. The place shown
  // while dragging is thus the one that will be kept.
  const moveTo = (next: Point) => {
    const kept = petPositionFraction(next, size, viewport)
    return { kept, pixels: petPositionPixels(kept, size, viewport) }
  }
  // Arrows move the pet only together with Shift. The first step starts from the place shown, so a
  // resting pet gets a stored position from then on.
  const onKeyDown = (event: KeyboardEvent) => {
    const step = event.shiftKey ? STEPS[event.key] : undefined
    if (!step) return
    event.preventDefault()
    patch({ position: moveTo({ x: place.x + step.x, y: place.y + step.y }).kept })
  }
  const dragTo = ({ clientX, clientY }: PointerEvent, { start, origin }: Drag) =>
    moveTo({ x: origin.x + clientX - start.x, y: origin.y + clientY - start.y })
  const onPointerDown = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0) return
    // A drag may end without a click, and its mark must not swallow the next real one.
    isAfterDrag.current = false
    const { pointerId, clientX: x, clientY: y } = event
    drag.current = { pointerId, start: { x, y }, origin: place, hasMoved: false }
    // With the pointer captured, moves and the release still arrive when it runs ahead of the pet.
    event.currentTarget.setPointerCapture(pointerId)
  }
  const onPointerMove = (event: PointerEvent) => {
    const { current } = drag
    // Passes over other fingers, and also plain hovering, when there is no drag to compare with.
    if (current?.pointerId !== event.pointerId) return
    const { start } = current
    // Once true it stays true, so a drag that returns to its start does not turn into a click.
    // Moves of 4 and 5 pixels make 6.4 and count; 4 and 4 make 5.7 and do not.
    current.hasMoved ||= Math.hypot(event.clientX - start.x, event.clientY - start.y) >= DRAG_PX
    if (current.hasMoved) setDragged(dragTo(event, current).pixels)
  }
  const onPointerEnd = (event: PointerEvent<HTMLElement>) => {
    const { current } = drag
    if (current?.pointerId !== event.pointerId) return
    drag.current = undefined
    setDragged(undefined)
    // A cancelled pointer leaves the stored position as it was, and the pet goes back to it.
    if (!current.hasMoved || event.type === 'pointercancel') return
    isAfterDrag.current = true
    patch({ position: dragTo(event, current).kept })
  }
  const onPointerLeave = () => {
    const box = bubble.current?.getBoundingClientRect()
    // A distant bubble cannot be reached within the short delay, so it is held open. That is done
    // only for the writing and only where the bubble covers nothing, because the hold lasts until
    // the bubble is left, closed or out of date.
    if (content === 'writing' && bubblePlace?.clear && box && distanceBetween(ownBox, box) > NEAR_PX)
      setHeldOpen(visit)
    leaveSoon()
  }
  const onClick = () => {
    // Has to come first, or letting go after a drag would dismiss what the pet is telling.
    if (isAfterDrag.current) {
      isAfterDrag.current = false
      return
    }
    if (content === 'event') return onDismiss(status.eventKey)
    // After close() the pointer may still rest on the pet, but it no longer counts as asking. The
    // next click finds no content and pets the animal.
    if (!content) return pet()
    if (notice) dismiss(notice.id)
    close()
  }

  // The cheer shows only on an otherwise idle pet, so it does not hide that a run is working or
  // needs attention.
  const isCheering = status.action === 'idle' && isCompletion(notice?.kind)
  const action = isCheering ? 'completed' : status.action
  // The hook stands on the left so that it is called on every render, whatever the preference
  // says.
  const canMove = usePetMotion() && preferences.motion
  const idleAction = usePetIdleAction(canMove && action === 'idle', character)
  // Where its author has put it, they can also take it up again.
  const isOnControl = surroundings.isOnControl && !preferences.position && !dragged
  // Over the written line the pet only fades and can still be dragged away; over a control it also
  // lets presses through.
  const isInTheWay = isOnControl || (line && sharedArea(ownBox, line) > 0)
  return (
    <aside
      ref={frame}
      aria-label={t('pets.title')}
      // The caret stays where it is, and the next words land there.
      onMouseDown={(event) => event.preventDefault()}
      onFocus={() => {
        ask()
        setFocused(true)
      }}
      onBlur={({ relatedTarget }) => {
        // Focus that moves from the pet to a button in the bubble stays within the frame and keeps
        // the bubble open.
        if (!frame.current?.contains(relatedTarget)) setFocused(false)
      }}
    >
      <button
        ref={button}
        type="button"
        aria-label={name}
        data-writing-pet=""
        className={
          'fixed z-40 touch-none rounded-(--radius-container) transition-opacity select-none ' +
          (isInTheWay ? 'opacity-20 ' : '') +
          // What lies beneath is meant.
          (isOnControl ? 'pointer-events-none' : '')
        }
        style={{ left: place.x, top: place.y }}
        onKeyDown={onKeyDown}
        onPointerDown={onPointerDown}
        onPointerMove={onPointerMove}
        onPointerUp={onPointerEnd}
        onPointerCancel={onPointerEnd}
        onPointerEnter={() => {
          ask()
          setHovered(true)
        }}
        onPointerLeave={onPointerLeave}
        onClick={onClick}
      >
        <PetSprite
          character={character}
          action={action}
          size={size}
          animate={canMove}
          idleAction={idleAction}
        />
      </button>
      {content && !dragged && (
        <div
          ref={bubble}
          data-pet-bubble={content}
          className="fixed z-40 grid w-58 gap-2 rounded-(--radius-container) bg-(--color-background-popover) px-4 py-3 text-(--color-text-primary) shadow-(--shadow-med) forced-colors:outline"
          // Hidden in any other way, nothing of it would be read aloud.
          style={bubblePlace ? { left: bubblePlace.left, top: bubblePlace.top } : { opacity: 0 }}
          onPointerEnter={() => {
            // Cancels the close that began when the pointer left the pet, so hovering covers both.
            clearTimeout(leaving.current)
            setHovered(true)
          }}
          onPointerLeave={() => {
            // The hold was for the way to the bubble, which is over once the pointer has been
            // there.
            setHeldOpen(undefined)
            leaveSoon()
          }}
          onClick={() => {
            // What was pressed may be gone with the next words.
            if (bubble.current?.contains(document.activeElement)) button.current?.focus()
          }}
        >
          {content === 'event' && eventKey && status.target && (
            <PetEventMessage
              messageKey={eventKey}
              preview={replyPreview}
              target={status.target}
              onOpen={(target) => {
                // An opened event counts as told, so its key is dismissed and the next one can
                // come up.
                onDismiss(status.eventKey)
                close()
                onOpen(target)
              }}
            />
          )}
          {content === 'writing' && <WritingMessage />}
          {content === 'name' && (
            <div className="flex items-center justify-between gap-2">
              <p className="min-w-0 truncate">{name}</p>
              <Button variant="ghost" size="sm" label={t('nav.settings')} onClick={onSettings} />
            </div>
          )}
        </div>
      )}
    </aside>
  )
}

/** The only part that follows the words of the chapter. */
function WritingMessage() {
  const { progress, notice, messageKey, session } = usePetWritingStore()
  // The store may have no progress yet, or none any more.
  if (!progress) return null
  return (
    <PetWritingMessage
      progress={progress}
      notice={notice?.kind}
      messageKey={notice?.messageKey ?? messageKey}
      session={session}
    />
  )
}

interface PetEventMessageProps {
  messageKey: MessageKey
  preview: string
  target: PetTarget
  onOpen: (target: PetTarget) => void
}

/**
 * For a session the event's sentence comes first and the answer's words below it. For a
 * notification the preview takes the place of the sentence, and an empty preview brings the
 * sentence back.
 */
function PetEventMessage({ messageKey, preview, target, onOpen }: PetEventMessageProps) {
  const { t } = useTranslation()
  // Of a notification the preview says all.
  const isNotification = target.kind === 'notification'
  return (
    <>
      <p role="status" className="wrap-anywhere">
        {isNotification && preview ? preview : t(messageKey)}
      </p>
      {!isNotification && preview && (
        <p className="line-clamp-4 text-sm leading-5 wrap-anywhere text-(--color-text-secondary)">
          {preview}
        </p>
      )}
      <Button
        size="sm"
        className="justify-self-start"
        label={t('pets.event.open')}
        onClick={() => onOpen(target)}
      />
    </>
  )
}

/**
 * On the free part of the desk. Where there is too little of it, at the lower right, clear of the pane beside the page
 * and of the field in which messages are written.
 */
function restingPlace(
  size: number,
  { width, height }: Size,
  reservedRight: number,
  { desk, composer }: Surroundings,
): Point {
  // The pet stands on the lower edge of the desk: with right 1200, bottom 800 and a size of 96 its
  // corner is at 1088, 704. A desk lower than the pet is passed over.
  if (desk && desk.bottom - desk.top >= size)
    return { x: desk.right - size - DESK_EDGE, y: desk.bottom - size }
  // In a window of 1000 with 300 reserved, a pet of 96 gets x = 1000 - 300 - 96 - 24 = 580. In a
  // narrow window it stops at 0 instead of leaving the page.
  const x = Math.max(0, width - reservedRight - size - RESTING.right)
  const y = Math.max(0, height - size - RESTING.bottom)
  const isOnComposer =
    composer && sharedArea(composer, { left: x, top: y, right: x + size, bottom: y + size }) > 0
  // Sits on top of the field: if that begins at 560, a pet of 96 moves up to 464.
  return { x, y: isOnComposer ? Math.max(0, composer.top - size) : y }
}

function useViewport(): Size {
  // The snapshot is compared by identity. An equal string passes as unchanged, while a new object
  // each time would make React render without end.
  const size = useSyncExternalStore(subscribeToSize, () => `${window.innerWidth} ${window.innerHeight}`)
  const [width = 0, height = 0] = size.split(' ').map(Number)
  return { width, height }
}

/**
 * Kept outside the hook so that it is the same function on each render; React subscribes anew
 * whenever it changes.
 */
function subscribeToSize(listener: () => void): () => void {
  window.addEventListener('resize', listener)
  return () => window.removeEventListener('resize', listener)
}
