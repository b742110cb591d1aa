import type { AiAgentTaskReference } from '../../../../shared/assistant/index.ts'
import type { ReferenceSourceSummary } from '../../../../shared/research/index.ts'
import type { Translate } from '../../../shell/index.ts'

interface DeconstructionMessage {
  text: string
  references: AiAgentTaskReference[]
}

/** A book that the author has brought, or one that the assistant reads page by page. */
export type BookToRead =
  | ({ kind: 'local' } & Pick<ReferenceSourceSummary, 'id' | 'revisionId' | 'title' | 'bookAuthor'>)
  | { kind: 'web'; url: string; title: string; bookAuthor: string }

/** The first message of a conversation that takes a book apart, for its author to send. */
export function deconstructionMessage(book: BookToRead, focus: string, t: Translate): DeconstructionMessage {
  const title = book.title.trim()
  const author = book.bookAuthor.trim()
  const lines = [
    title && t('deconstruction.message.book', { title }),
    author && t('deconstruction.message.author', { author }),
    focus.trim() && t('deconstruction.message.focus', { focus: focus.trim() }),
    book.kind === 'web' && t('deconstruction.message.source', { url: book.url }),
  ]
  const reference: AiAgentTaskReference =
    book.kind === 'web'
      ? { type: 'deconstruction', url: book.url, label: title || t('reportReader.label') }
      : { type: 'research_source', sourceId: book.id, revisionId: book.revisionId, label: book.title }
  return { text: ['/deconstruct', ...lines].filter(Boolean).join('\n'), references: [reference] }
}

const MAX_ADDRESS = 2048

/** Undefined for what is no page that everybody can read. */
export function publicAddressOf(text: string): string | undefined {
  const url = URL.parse(text.trim())
  const isPublic = url && /^https?:$/.test(url.protocol) && !url.username && !url.password
  return isPublic && url.href.length <= MAX_ADDRESS ? url.href : undefined
}
