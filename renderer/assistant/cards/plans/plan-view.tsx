/*
 * Renders a writing plan as a scrolling block: facts about the whole book first, then an ordered
 * list of chapter rows. Given an earlier plan, each old value travels down beside the new one as
 * `before`, and the rows do their own comparing. It holds no state itself; it just picks which row
 * starts open.
 */
import type { MasterArc, PlannedChapter, WritingPlan } from '../../../../shared/assistant/index.ts'
import { cn, useTranslation } from '../../../shell/index.ts'
import { type Fact, Facts } from './facts.tsx'
import { PlannedChapterRow } from './planned-chapter-row.tsx'

interface PlanViewProps {
  plan: WritingPlan
  /** Of a change: what the plan said, to be read beside what it will say. */
  before?: WritingPlan | null
  lang?: string | undefined
  /** The chapter that is being written. */
  writingId?: string | undefined
  className?: string
}

/** What the assistant means to write, a chapter at a time. */
export function PlanView({ plan, before, lang, writingId, className }: PlanViewProps) {
  const { t } = useTranslation()
  const { masterArc, selectedDirection, chapters } = plan
  // Keyed by id, not position, so a chapter that moved still finds its earlier self. Without an
  // earlier plan the map is empty.
  const earlier = new Map(before?.chapters.map((chapter) => [chapter.chapterId, chapter]))
  const isOther = (chapter: PlannedChapter) => {
    const known = earlier.get(chapter.chapterId)
    // The comparison is of serialized text, so both plans must list their members in the same
    // order, or equal chapters count as changed.
    return !known || JSON.stringify(known) !== JSON.stringify(chapter)
  }
  // If chapter 1 is unchanged and chapter 2 differs, chapter 2 opens. With nothing changed, or no
  // earlier plan, it is the first chapter.
  const firstChange = chapters.find(isOther) ?? chapters[0]
  const whole: Fact[] = [
    { labelKey: 'ai.assistant.plan.direction', value: selectedDirection, before: before?.selectedDirection },
    ...arcFacts(masterArc, before?.masterArc),
  ]
  return (
    <div lang={lang} className={cn('max-h-[min(48vh,420px)] overflow-y-auto', className)}>
      <Facts facts={whole} className="mb-2" />
      <ol>
        {chapters.map((chapter) => (
          <PlannedChapterRow
            key={chapter.chapterId}
            chapter={chapter}
            before={earlier.get(chapter.chapterId)}
            isWriting={chapter.chapterId === writingId}
            defaultOpen={chapter === firstChange}
          />
        ))}
      </ol>
    </div>
  )

  // Hoisted, so the code above the return can call it. A plan without an arc gives empty values.
  function arcFacts(arc: MasterArc | null, old: MasterArc | null | undefined): Fact[] {
    const pairs = (of: MasterArc | null | undefined) =>
      of?.setupPayoffs.map((pair) => t('ai.assistant.plan.payoff', pair)) ?? []
    return [
      {
        labelKey: 'ai.assistant.plan.terminalGoal',
        value: arc?.terminalGoal ?? '',
        before: old?.terminalGoal,
      },
      { labelKey: 'ai.assistant.plan.escalation', value: arc?.escalation ?? '', before: old?.escalation },
      { labelKey: 'ai.assistant.plan.setupPayoffs', value: pairs(arc), before: pairs(old) },
      { labelKey: 'ai.assistant.plan.plotlines', value: arc?.plotlines ?? [], before: old?.plotlines },
    ]
  }
}
