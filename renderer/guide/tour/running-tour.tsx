import { useLocation } from '@tanstack/react-router'
import { useEffect, useEffectEvent, useState } from 'react'
import { createPortal } from 'react-dom'
import { findTourTarget } from '../../shell/index.ts'
import { Coachmark, focusableIn } from './coachmark.tsx'
import { SpotlightContent } from './spotlight.tsx'
import { persistTourCompletion } from './tour-completion.ts'
import { useTourStore } from './tour-store.ts'
import { TOURS, type TourStep } from './tours.ts'
import { MOUNT_WAIT_MS, type TargetRect, useTargetRect } from './use-target-rect.ts'

/** After a mere word nothing new is on its way. */
const NEXT_WAIT_MS = 300

type Found = Extract<TargetRect, { status: 'found' }>

/** Leads from one thing to the next, until the author has seen all of them or has had enough. */
export function RunningTour({ tourId }: { tourId: keyof typeof TOURS }) {
  const steps = TOURS[tourId]
  const [index, setIndex] = useState(0)
  const step = steps[index]
  const patience = steps[index - 1]?.mode === 'next' ? NEXT_WAIT_MS : MOUNT_WAIT_MS
  const target = useTargetRect(step?.target, index, patience)
  if (target.status === 'missing') setIndex(index + 1)
  /** It stays until the next one is found. */
  const [shown, setShown] = useState<{ index: number; found: Found }>()
  if (target.status === 'found' && shown?.found !== target) setShown({ index, found: target })

  const goOnFrom = (from: number) => setIndex((at) => (at === from ? at + 1 : at))
  const end = useEffectEvent(() => {
    void persistTourCompletion(tourId)
    useTourStore.getState().endTour()
    const last = shown?.found.element
    if (last?.isConnected) focusableIn(last)?.focus({ preventScroll: true })
  })
  useEffect(() => {
    if (!step) end()
  }, [step])
  useAdvance(step, () => goOnFrom(index))

  const page = useLocation({ select: ({ pathname }) => pathname })
  const [firstPage] = useState(page)
  useEffect(() => {
    if (page !== firstPage) end()
  }, [page, firstPage])

  const spokenOf = shown && steps[shown.index]
  if (!shown?.found.element.isConnected || !spokenOf) return null
  const { element, rect } = shown.found
  // Outside an open dialog nothing can be pressed.
  const place = element.closest('dialog') ?? document.body
  return createPortal(
    // One for all steps: the button that leads on keeps the keyboard, however quickly it is pressed.
    <SpotlightContent onDismiss={() => setIndex(steps.length)}>
      <Coachmark
        step={spokenOf}
        target={element}
        rect={rect}
        number={shown.index + 1}
        total={steps.length}
        onNext={() => goOnFrom(shown.index)}
        onEnd={() => setIndex(steps.length)}
      />
    </SpotlightContent>,
    place,
  )
}

/** Goes on by itself once the author has done what the step speaks of. */
function useAdvance(step: TourStep | undefined, onAdvance: () => void): void {
  const advance = useEffectEvent(onAdvance)
  useEffect(() => {
    const { advanceOnAppear, advanceOnDisappear } = step ?? {}
    const watched = advanceOnAppear ?? advanceOnDisappear
    if (!watched) return undefined
    let frame = 0
    let task: ReturnType<typeof setTimeout> | undefined
    let wasThere = false
    const look = () => {
      const isThere = findTourTarget(watched) !== undefined
      if (advanceOnAppear ? isThere : wasThere && !isThere) {
        task = setTimeout(advance)
        return
      }
      wasThere ||= isThere
      frame = requestAnimationFrame(look)
    }
    look()
    return () => {
      cancelAnimationFrame(frame)
      clearTimeout(task)
    }
  }, [step])
}
