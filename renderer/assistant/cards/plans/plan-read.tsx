import type { PlannedChapter, WritingPlan } from '../../../../shared/assistant/index.ts'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { isRecord, parsedRecord } from '../../../../shared/json.ts'
import { GenericToolRenderer } from '../generic-tool.tsx'
import { useNovelLanguage } from '../novel-language.tsx'
import { hasFailed, recordsOf, textOf } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { PlanView } from './plan-view.tsx'

/** The plan that the assistant has read before it writes by it, or a helper of it. */
export function PlanReadRenderer({ item }: { item: ToolItem }) {
  const lang = useNovelLanguage()
  const plan = readPlanOf(item)
  if (hasFailed(item) || plan.chapters.length === 0) return <GenericToolRenderer item={item} />
  return (
    <ToolDisclosure item={item}>
      <div className="mt-2 ps-5">
        <PlanView plan={plan} lang={lang} />
      </div>
    </ToolDisclosure>
  )
}

/** What the model was told, without the signs by which it names people and plotlines. */
function readPlanOf({ resultPreview }: ToolItem): WritingPlan {
  const { chapters, masterArc: arc, selectedDirection } = parsedRecord(resultPreview)
  const said = (value: unknown) => textOf(value) ?? ''
  const list = (value: unknown) => (Array.isArray(value) ? value.flatMap((entry) => textOf(entry) ?? []) : [])
  return {
    selectedDirection: said(selectedDirection),
    masterArc: isRecord(arc)
      ? {
          terminalGoal: said(arc.terminalGoal),
          escalation: said(arc.escalation),
          setupPayoffs: recordsOf(arc.setupPayoffs).map(({ setup, payoff }) => ({
            setup: said(setup),
            payoff: said(payoff),
          })),
          plotlines: [],
        }
      : null,
    chapters: recordsOf(chapters).map((chapter, index): PlannedChapter => ({
      chapterId: String(index),
      orderIndex: null,
      title: textOf(chapter.chapterTitle) ?? null,
      status: chapter.status === 'written' ? 'written' : 'pending',
      goal: said(chapter.goal),
      beats: list(chapter.beats),
      coreConflict: said(chapter.coreConflict),
      emotionalShift: said(chapter.emotionalShift),
      forbiddenReveals: list(chapter.forbiddenReveals),
      risks: list(chapter.risks),
      requiredAssets: [],
      advancesPlotlines: [],
    })),
  }
}
