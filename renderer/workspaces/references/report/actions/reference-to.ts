import type { AiAgentTaskReference } from '../../../../../shared/assistant/index.ts'
import { type ResearchReport, withoutTime } from '../../../../../shared/research/index.ts'

/** By which a message points at the report. */
export const referenceTo = ({ id, title }: Pick<ResearchReport, 'id' | 'title'>): AiAgentTaskReference => ({
  type: 'research_report',
  reportId: id,
  sectionId: 'body',
  label: withoutTime(title) || title,
})
