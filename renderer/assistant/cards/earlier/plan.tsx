import type { ReactNode } from 'react'
import type { PlannedChapter, WritingPlan } from '../../../../shared/assistant/index.ts'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { isRecord } from '../../../../shared/json.ts'
import { quillVane, useRead } from '../../../shell/index.ts'
import { recordsOf, textOf } from '../result.ts'

interface PlannedEarlierProps {
  item: ToolItem
  args: Record<string, unknown>
  draw: (item: ToolItem) => ReactNode
}

/** A writing plan that knew its chapters by their ids alone. */
export function PlannedEarlier({ item, args, draw }: PlannedEarlierProps) {
  const plan = planOf(args)
  const ids = plan.chapters.map(({ chapterId }) => chapterId)
  const { value: chapters } = useRead(`earlier-plan:${ids.join()}`, () =>
    Promise.all(ids.map(async (id) => (id ? await quillVane.getChapter({ id }) : null))),
  )
  if (!ids.length) return draw(item)
  if (!chapters) return null
  const after = {
    ...plan,
    chapters: plan.chapters.map((chapter, index) => ({
      ...chapter,
      title: chapters[index]?.title ?? null,
      orderIndex: chapters[index]?.orderIndex ?? chapter.orderIndex,
    })),
  }
  const { id: interactionId, toolName, interaction } = item
  const answered = { kind: 'approval', interactionId, toolName, status: 'answered', approved: true } as const
  const asked = interaction?.kind === 'approval' ? interaction : answered
  const inputPreview = JSON.stringify({ target: { plan: { action: 'replace', before: null, after } } })
  return draw({ ...item, interaction: { ...asked, inputPreview } })
}

const texts = (value: unknown): string[] =>
  (Array.isArray(value) ? value : [value]).flatMap((one) => {
    if (!isRecord(one)) return textOf(one) ?? []
    const { type, title, content } = one
    const said = [textOf(type) && `[${String(type)}]`, textOf(title) && `${String(title)}:`, textOf(content)]
    return textOf(content) ? said.filter(Boolean).join(' ') : []
  })

function planOf(args: Record<string, unknown>): WritingPlan {
  const given = recordsOf(args.chapters)
  const chapters = (given.length > 0 ? given : [args]).flatMap((chapter): PlannedChapter[] => {
    const said = (name: string) => textOf(chapter[name]) ?? ''
    if (!said('chapterId') && !said('goal')) return []
    return [
      {
        chapterId: said('chapterId'),
        orderIndex: typeof chapter.orderIndex === 'number' ? chapter.orderIndex : null,
        title: null,
        status: 'pending',
        goal: said('goal'),
        coreConflict: said('coreConflict'),
        emotionalShift: said('emotionalShift'),
        beats: texts(chapter.beats),
        forbiddenReveals: texts(chapter.forbiddenReveals),
        risks: texts(chapter.risks),
        requiredAssets: [],
        advancesPlotlines: [],
      },
    ]
  })
  const { masterArc: arc } = args
  const masterArc = isRecord(arc)
    ? {
        terminalGoal: textOf(arc.terminalGoal) ?? '',
        escalation: textOf(arc.escalation) ?? '',
        setupPayoffs: recordsOf(arc.setupPayoffs).map(({ setup, payoff }) => ({
          setup: textOf(setup) ?? '',
          payoff: textOf(payoff) ?? '',
        })),
        plotlines: [],
      }
    : null
  return { masterArc, selectedDirection: textOf(args.selectedDirection) ?? '', chapters }
}
