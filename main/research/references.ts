/*
 * Turns something from the research library that an author references in a message into one
 * sentence for the assistant: what is meant, and the JSON arguments with which a tool reads it.
 * The reference's type picks the branch, the connection is asked for the stored source or report,
 * and the sentence comes from the copy of the wanted language. What has been deleted yields a
 * sentence as well, not an error.
 */
import type { AiAgentTaskReference } from '../../shared/assistant/index.ts'
import { REPORT_SECTIONS } from '../../shared/research/index.ts'
import type { Connection, NarrativeLanguage } from '../runtime/index.ts'
import { getReferenceSource } from './books/index.ts'
import { listRetainedBooks } from './reports/official.ts'
import { getResearchReport } from './reports/reports.ts'
import { officialItem, readArgumentsOf } from './tools/report-choice.ts'

/**
 * A language of `NarrativeLanguage` without its copy is a type error here.
 */
const COPY = {
  'zh-CN': {
    book: (title: string, count: number, read: string) =>
      `作者引用了书《${title}》，共 ${count} 章。用 read_research_source 读：${read}`,
    report: (title: string, sections: string, read: string) =>
      `作者引用了研究报告《${title}》。用 read_research_report 读：${read}。各部分：${sections}`,
    gone: (label: string) => `作者引用的「${label}」已经删除，读不到了。告诉作者。`,
  },
  'en-US': {
    book: (title: string, count: number, read: string) =>
      `The author references the book "${title}", ${count} chapters. Read it with read_research_source: ${read}`,
    report: (title: string, sections: string, read: string) =>
      `The author references the research report "${title}". Read it with read_research_report: ${read}. Sections: ${sections}`,
    gone: (label: string) =>
      `What the author references as "${label}" was deleted and can't be read. Tell the author.`,
  },
} as const satisfies Record<NarrativeLanguage, unknown>

/** A message is sent whatever has become of what it points at. */
export function describeResearch(
  connection: Connection,
  reference: AiAgentTaskReference,
  language: NarrativeLanguage,
): string {
  const copy = COPY[language]
  if (reference.type === 'research_source') {
    const source = getReferenceSource(connection, reference.revisionId)
    // A source whose deletion is pending counts as gone already, although it is still found.
    if (!source || source.deletionPending) return copy.gone(reference.label)
    const { title, bookAuthor, createdAt, chapterCount } = source
    // An empty author is left out of the filter, not sent as an empty string.
    const filter = { ...(bookAuthor && { author: bookAuthor }), createdAt }
    return copy.book(title, chapterCount, JSON.stringify({ name: title, filter }))
  }
  if (reference.type === 'research_report') {
    const report = getResearchReport(connection, reference.reportId)
    if (!report) return copy.gone(reference.label)
    const { id, title, createdAt, snapshot } = report
    // A section that is missing or holds only whitespace is dropped by the empty array. Snapshots
    // of another version than 4 name none, which leaves 'body' alone in the sentence.
    const sections = REPORT_SECTIONS.flatMap(({ key }) =>
      snapshot.version === 4 && snapshot[key]?.trim() ? key : [],
    )
    // A kept official report is asked for by its official item, the author's own by title and
    // creation time.
    const official = listRetainedBooks(connection).find(({ reportId }) => reportId === id)?.book
    const read = JSON.stringify(
      official ? readArgumentsOf(officialItem(official)) : { name: title, filter: { createdAt } },
    )
    return copy.report(title, ['body', ...sections].join(', '), read)
  }
  // Other kinds of reference add no text.
  return ''
}
