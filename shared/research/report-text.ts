/*
 * Flattens a snapshot into blocks joined by blank lines: genre, audience and tags, then the
 * sections in the order of `REPORT_SECTIONS`, then what was read and its limits. Version 3 goes to
 * the legacy renderer instead.
 */
import type { Language } from '../text/index.ts'
import { legacyResearchReportText } from './legacy-report.ts'
import { readingScopeText } from './reading-scope.ts'
import { REPORT_SECTIONS } from './sections.ts'
import type { ResearchReportSnapshot } from './snapshot.ts'

/** The whole report as Markdown, under Chinese headings for a Chinese one and English headings for every other. */
export function researchReportText(snapshot: ResearchReportSnapshot, language: Language): string {
  const headings = language === 'zh-CN' ? 'zh-CN' : 'en-US'
  if (snapshot.version === 3) return legacyResearchReportText(snapshot, headings)

  const isEnglish = headings === 'en-US'
  const { genre, audience, tags = [] } = snapshot.metadata ?? {}
  // Without metadata this is an empty string that still takes the first place, so the text then
  // begins with a blank line.
  const blocks = [[genre, audience, ...tags].filter(Boolean).join(' · ')]
  for (const section of REPORT_SECTIONS) {
    const markdown = snapshot[section.key]
    if (!markdown?.trim()) continue
    blocks.push(`## ${section[headings]}`, markdown)
    // The turns follow the plot directly, one list item each; a blank plot was skipped above, and
    // its turns with it.
    if (section.key !== 'plot') continue
    for (const { label, beat, note } of snapshot.rhythm ?? []) {
      blocks.push(`- ${label}${beat ? ` [${beat}]` : ''}${note ? `: ${note}` : ''}`)
    }
  }
  blocks.push(
    isEnglish ? '## Reading scope' : '## 实际阅读范围',
    readingScopeText(snapshot.scope, isEnglish),
    snapshot.scope.limitation,
    snapshot.limitations ?? '',
  )
  return blocks.join('\n\n')
}
