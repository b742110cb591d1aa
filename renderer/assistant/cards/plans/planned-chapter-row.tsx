/*
 * Shows one planned chapter as a disclosure row: number, title and goal stay in view, and a click
 * reveals the remaining facts. Open or closed is the row's own state. When an earlier version of
 * the chapter is passed, its differing goal is struck through above the new one, and its other
 * members go to the facts as their old values.
 */
import { ChevronRight } from 'lucide-react'
import { useContext, useId, useState } from 'react'
import type { PlannedChapter } from '../../../../shared/assistant/index.ts'
import { Icon } from '../../../kit/index.ts'
import { cn, type MessageKey, useTranslation } from '../../../shell/index.ts'
import { DisclosureInteractionContext } from '../../transcript/disclosure.tsx'
import { type Fact, Facts } from './facts.tsx'

/**
 * The order of the keys is the order in which the facts appear. The type check ties each key to a
 * member of the chapter and each value to an existing text.
 */
const FACTS = {
  coreConflict: 'ai.assistant.plan.conflict',
  emotionalShift: 'ai.assistant.plan.emotional',
  beats: 'ai.assistant.plan.beats',
  forbiddenReveals: 'ai.assistant.plan.forbidden',
  risks: 'ai.assistant.plan.risks',
  requiredAssets: 'ai.assistant.plan.assets',
  advancesPlotlines: 'ai.assistant.plan.plotlines',
} as const satisfies Partial<Record<keyof PlannedChapter, MessageKey>>

/** How much of the chapter a beat gets, as plans note it down for whoever writes by them. */
const ROOM: readonly [mark: RegExp, textKey: MessageKey][] = [
  [/\s*(?:\[FULL\]|【重场】)\s*/, 'ai.assistant.plan.mainBeat'],
  [/\s*(?:\[BRIEF\]|【略写】)\s*/, 'ai.assistant.plan.briefBeat'],
]

interface PlannedChapterRowProps {
  chapter: PlannedChapter
  before: PlannedChapter | undefined
  isWriting: boolean
  defaultOpen: boolean
}

/** A chapter of a plan: what it is for, and on a click how it goes. */
export function PlannedChapterRow({ chapter, before, isWriting, defaultOpen }: PlannedChapterRowProps) {
  const { t } = useTranslation()
  // Comes from the surrounding transcript through context.
  const beforeChange = useContext(DisclosureInteractionContext)
  // The default counts on the first render; if the plan changes later, a mounted row keeps the
  // state it has.
  const [isOpen, setOpen] = useState(defaultOpen)
  const id = useId()
  const { orderIndex, title, status, goal } = chapter
  // The first mark in the list that matches decides the wording. The mark goes together with the
  // spaces around it, and one space takes its place: "She waits [BRIEF] outside" becomes "She
  // waits outside", set into the text for a brief beat. A beat without a mark comes back as it is.
  const inWords = (beat: string): string => {
    const [mark, textKey] = ROOM.find(([known]) => known.test(beat)) ?? []
    return mark && textKey ? t(textKey, { beat: beat.replace(mark, ' ').trim() }) : beat
  }
  const facts = Object.entries(FACTS).map(([name, labelKey]): Fact => {
    const member = name as keyof typeof FACTS
    const fact = { labelKey, value: chapter[member], before: before?.[member] }
    // Old and new beats are both reworded, so that they are compared in the same form.
    return member === 'beats'
      ? { ...fact, value: chapter.beats.map(inWords), before: before?.beats.map(inWords), isOrdered: true }
      : fact
  })
  return (
    <li className="border-t border-(--color-border) py-2 ps-6 first:border-t-0">
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={isOpen ? id : undefined}
        className="-ms-6 flex w-[calc(100%+(--spacing(6)))] items-center text-start"
        onClick={() => {
          // Has to run before the state changes, while the row still has its old height.
          beforeChange()
          setOpen(!isOpen)
        }}
      >
        <span className="w-6 shrink-0 text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums">
          {orderIndex}
        </span>
        <span className="manuscript min-w-0 grow font-semibold wrap-anywhere">
          {title ?? t('ai.assistant.plan.deleted')}
        </span>
        {(status === 'written' || isWriting) && (
          <span className="px-2 text-(length:--text-supporting-size) text-(--color-text-secondary)">
            {/* What is written stays so while it is revised. */}
            {t(status === 'written' ? 'ai.assistant.plan.written' : 'ai.assistant.plan.writing')}
          </span>
        )}
        <Icon
          icon={ChevronRight}
          size="sm"
          className={cn('shrink-0 transition-transform duration-(--duration-fast)', isOpen && 'rotate-90')}
        />
      </button>
      {before && before.goal !== goal && before.goal && (
        <del className="block text-(--color-text-secondary) wrap-anywhere">{before.goal}</del>
      )}
      {goal && <p className="wrap-anywhere">{goal}</p>}
      {isOpen && (
        <div id={id} className="mt-2">
          <Facts facts={facts} />
        </div>
      )}
    </li>
  )
}
