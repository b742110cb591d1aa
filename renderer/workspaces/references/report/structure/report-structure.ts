import {
  type MarkdownReport,
  REPORT_SECTION_KEYS,
  type ReportSectionKey,
  type ResearchReportSnapshot,
} from '../../../../../shared/research/index.ts'
import { reportSectionOutline, reportTips, type SectionOutline, splitReportLead } from './outline.ts'

export interface SectionEntry {
  key: ReportSectionKey
  /** "01", "02" and so on. */
  number: string
  thesis?: string
}

export interface ReportTip {
  section: ReportSectionKey
  markdown: string
}

/** Where the texts of a report stand on its page. */
export interface ReportStructure {
  sections: readonly SectionEntry[]
  outlines: Partial<Record<ReportSectionKey, SectionOutline>>
  hero: { thesis?: string; lead: string }
  /** What is left for the section itself; empty when all of it stands in the hero. */
  bodies: Partial<Record<ReportSectionKey, string>>
}

const NOTHING: ReportStructure = { sections: [], outlines: {}, hero: { lead: '' }, bodies: {} }

export function reportStructure(snapshot: ResearchReportSnapshot): ReportStructure {
  if (snapshot.version !== 4) return NOTHING
  const written = REPORT_SECTION_KEYS.filter((key) => snapshot[key]?.trim())
  const outlines: ReportStructure['outlines'] = {}
  const bodies: ReportStructure['bodies'] = {}
  let hero: ReportStructure['hero'] = { lead: '' }
  for (const key of written) {
    const outline = reportSectionOutline(snapshot[key]!)
    outlines[key] = outline
    bodies[key] = [outline.dek, outline.body].filter(Boolean).join('\n\n')
    if (key !== 'positioning') continue
    const { lead, rest } = splitReportLead(bodies[key])
    const thesis = outline.promoted ? outline.thesis : snapshot.metadata?.genre
    hero = { ...(thesis && { thesis }), lead }
    bodies[key] = rest
  }
  return {
    sections: written.map((key, at) => {
      const { thesis } = outlines[key]!
      return { key, number: String(at + 1).padStart(2, '0'), ...(thesis && { thesis }) }
    }),
    outlines,
    hero,
    bodies,
  }
}

/** All steps to take, with the sections in which they stand. */
export const tipsOf = (snapshot: MarkdownReport): ReportTip[] =>
  REPORT_SECTION_KEYS.flatMap((section) =>
    reportTips(snapshot[section] ?? '').map((markdown) => ({ section, markdown })),
  )

export type ReportAct = (typeof REPORT_ACTS)[number]

/** The questions that a report answers one after the other. */
export const REPORT_ACTS = [
  {
    key: 'hold',
    numeral: 'I',
    sections: ['positioning', 'opening', 'readerPayoff', 'differentiation'],
  },
  { key: 'build', numeral: 'II', sections: ['worldbuilding', 'characters', 'plot'] },
  { key: 'write', numeral: 'III', sections: ['prose', 'recipe'] },
] as const satisfies readonly { key: string; numeral: string; sections: readonly ReportSectionKey[] }[]

/** Those that have anything to say, with their sections. */
export const actsOf = (sections: readonly SectionEntry[]) =>
  REPORT_ACTS.map((act) => ({
    act,
    entries: sections.filter(({ key }) => (act.sections as readonly string[]).includes(key)),
  })).filter(({ entries }) => entries.length > 0)
