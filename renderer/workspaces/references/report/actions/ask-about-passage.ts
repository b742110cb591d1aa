import type { ResearchReport } from '../../../../../shared/research/index.ts'
import { useAiAssistantStore } from '../../../../assistant/index.ts'
import { referenceTo } from './reference-to.ts'

/**
 * Puts a passage below what stands in the message to the assistant, which then knows where it comes from. Where the pane is
 * closed, it may open with another conversation than the one that it showed last.
 */
export function askAboutPassage(text: string, report: Pick<ResearchReport, 'id' | 'title'>): void {
  useAiAssistantStore
    .getState()
    .openAssistantWithComposerPrefill(text, { mode: 'append', references: [referenceTo(report)] })
}
