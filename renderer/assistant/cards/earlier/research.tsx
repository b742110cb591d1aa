/*
 * Retells the saving of reports, templates and blueprints. `researchOf` picks the title and a note
 * or amounts by the name of the tool, and `Researched` passes the title and action to `draw` as
 * the arguments of the call, with the rest as a line below.
 */
import type { ReactNode } from 'react'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { isRecord } from '../../../../shared/json.ts'
import { type MessageKey, useTranslation } from '../../../shell/index.ts'
import { recordsOf, textOf } from '../result.ts'
import type { Told } from './changes.ts'

/**
 * Everything except `note` and `amounts` is written into `argsText`, so a member added here
 * reaches what `draw` receives.
 */
export interface ResearchTold {
  action?: string
  title?: unknown
  /** What the report says in one sentence. */
  note?: string
  /** How much the template holds. */
  amounts?: [MessageKey, unknown[]][]
}

/** Reports and templates that were saved in one call each. */
export function researchOf(toolName: string, { args, result }: Told): ResearchTold | undefined {
  // Some results keep their details in a record of their own and others at the top level.
  const details = isRecord(result.details) ? result.details : result
  if (toolName === 'publish_deconstruction_result') {
    const report = isRecord(args.report) ? args.report : {}
    const summary = isRecord(report.summary) ? report.summary : {}
    // What the result says goes before what was sent in the report, for the title as for the
    // thesis.
    return {
      action: 'publish',
      title: textOf(details.title) ?? report.title,
      note: textOf(details.thesis) ?? textOf(summary.thesis),
    }
  }
  if (toolName === 'write_deconstruction_template') {
    const { phases, beats, plotlinesTemplate } = isRecord(args.structure) ? args.structure : {}
    const amounts: ResearchTold['amounts'] = [
      ['templates.course.phases', recordsOf(phases)],
      ['ai.assistant.plan.beats', recordsOf(beats)],
      ['ai.assistant.artifact.plotlineTitle', recordsOf(plotlinesTemplate)],
      ['templates.field.sections', recordsOf(args.sections)],
    ]
    return { action: 'publish', title: args.title, amounts }
  }
  // The last tool known here is the blueprint, which is told without an action. Any other name
  // gives undefined.
  if (toolName !== 'update_story_blueprint') return undefined
  const blueprint = isRecord(result.blueprint) ? result.blueprint : {}
  return { title: textOf(blueprint.title) ?? args.title, note: textOf(result.note) }
}

interface ResearchedProps {
  item: ToolItem
  research: ResearchTold
  draw: (item: ToolItem) => ReactNode
}

/** As today's research is told, with what was saved below it. */
export function Researched({ item, research: { note: said, amounts = [], ...args }, draw }: ResearchedProps) {
  const { t } = useTranslation()
  // Lists without entries are left out: 3 phases, no beats and 5 sections make two parts, joined
  // by a dot.
  const counted = amounts.flatMap(([kind, { length: count }]) =>
    count > 0 ? t('ai.assistant.artifact.counted', { kind: t(kind), count }) : [],
  )
  // The amounts are told only if there is no sentence. With neither, this is empty and no
  // paragraph is drawn.
  const note = said ?? counted.join(' · ')
  return (
    <>
      {draw({ ...item, argsText: JSON.stringify(args) })}
      {note && (
        <p className="ps-5 text-(length:--text-supporting-size) leading-5 wrap-anywhere text-(--color-text-secondary)">
          {note}
        </p>
      )}
    </>
  )
}
