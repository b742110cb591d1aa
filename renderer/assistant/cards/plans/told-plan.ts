/*
 * Turns the loosely typed fields of a call into a complete writing plan. Nothing is taken on
 * trust: each member is checked, and what is missing or of the wrong type becomes an empty text,
 * an empty list or null, so views can read the plan without further checks.
 */
import type { PlannedChapter, WritingPlan } from '../../../../shared/assistant/index.ts'
import { isRecord } from '../../../../shared/json.ts'
import { recordsOf, textOf } from '../result.ts'

type Fields = Record<string, unknown>

/** A writing plan as a call has told it. People and plotlines are left out: it named them by signs. */
export const toldPlan = ({ selectedDirection, masterArc: arc, chapters }: Fields): WritingPlan => ({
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
  chapters: recordsOf(chapters).map((chapter): PlannedChapter => ({
    chapterId: said(chapter.chapterId),
    orderIndex: typeof chapter.orderIndex === 'number' ? chapter.orderIndex : null,
    title: textOf(chapter.chapterTitle) ?? null,
    status: chapter.status === 'written' ? 'written' : 'pending',
    goal: said(chapter.goal),
    coreConflict: said(chapter.coreConflict),
    emotionalShift: said(chapter.emotionalShift),
    beats: listOf(chapter.beats),
    forbiddenReveals: listOf(chapter.forbiddenReveals),
    risks: listOf(chapter.risks),
    requiredAssets: [],
    advancesPlotlines: [],
  })),
})

/**
 * Blank text counts as missing, too; other text is kept with its spaces.
 */
const said = (value: unknown): string => textOf(value) ?? ''

/** Earlier plans had entries with a type and a title. */
const listOf = (value: unknown): string[] =>
  (Array.isArray(value) ? value : [value]).flatMap((entry) => {
    // A lone value was wrapped in a list above, so a single text works like a list of one.
    // Returning an empty list makes flatMap drop the entry.
    if (!isRecord(entry)) return textOf(entry) ?? []
    const { type, title, content } = entry
    // With type "turn", title "Letter" and content "She reads it" the entry reads "[turn] Letter:
    // She reads it". Without a title it is "[turn] She reads it".
    const parts = [textOf(type) && `[${String(type)}]`, textOf(title) && `${String(title)}:`, textOf(content)]
    // Type and title alone say nothing usable, so an entry without content is dropped.
    return textOf(content) ? parts.filter(Boolean).join(' ') : []
  })
