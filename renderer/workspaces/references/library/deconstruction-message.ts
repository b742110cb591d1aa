import type { AiAgentTaskReference } from '../../../../shared/assistant/index.ts'
import type { ReferenceSourceSummary } from '../../../../shared/research/index.ts'
import type { Translate } from '../../../shell/index.ts'

interface DeconstructionMessage {
  text: string
  references: AiAgentTaskReference[]
}

/** The first message of a conversation that takes a book apart, for its author to send. */
export function deconstructionMessage(
  { id: sourceId, revisionId, title, bookAuthor }: ReferenceSourceSummary,
  focus: string,
  t: Translate,
): DeconstructionMessage {
  const lines = [
    title.trim() && t('deconstruction.message.book', { title: title.trim() }),
    bookAuthor.trim() && t('deconstruction.message.author', { author: bookAuthor.trim() }),
    focus.trim() && t('deconstruction.message.focus', { focus: focus.trim() }),
  ]
  return {
    text: ['/deconstruct', ...lines].filter(Boolean).join('\n'),
    references: [{ type: 'research_source', sourceId, revisionId, label: title }],
  }
}
