import type { OfficialPairMessage } from '../../../proto/index.ts'
import { stableStringify } from '../../../shared/json.ts'
import { type OfficialPair, researchReportSnapshotSchema } from '../../../shared/research/index.ts'
import { type TemplateContent, templateDraftSchema } from '../../../shared/templates/index.ts'
import { getResearchReport, retainOfficialReport } from '../../research/index.ts'
import { digestOf, type LocalDatabase } from '../../runtime/index.ts'
import { readCachedCatalogue } from './cached.ts'
import { askCatalogue } from './client.ts'
import { mapOfficialBook } from './official-book.ts'

// An official report and the template made of it. They are held against their digests before they get among the author's own.

interface PairIdentity {
  bookId: string
  pairId: string
}

/** Throws on whatever is not what the directory has announced. */
export function mapPair({ summary, content, reportHash }: OfficialPairMessage): OfficialPair {
  if (!summary || !content) throw new Error('An official report is missing.')
  const book = mapOfficialBook(summary)
  const report: unknown = JSON.parse(content.reportJson)
  const snapshot = researchReportSnapshotSchema.parse(report)
  const isReport =
    digestOf(report) === reportHash &&
    content.reportLanguage === book.reportLanguage &&
    content.researchFocus === book.researchFocus &&
    stableStringify(snapshot.scope) === stableStringify(book.scope)
  if (!isReport) throw new Error('An official report is not the one that was announced.')
  return {
    book,
    snapshot,
    template: { ...book.template, ...checkedTemplate(content.templateJson, book.template) },
  }
}

/** The template behind a summary. */
export function checkedTemplate(
  json: string,
  { title, contentHash, sectionCount }: { title: string; contentHash: string; sectionCount: number },
): TemplateContent {
  const template = JSON.parse(json) as TemplateContent
  templateDraftSchema.parse(template)
  const content = { title: template.title, sections: template.sections, structure: template.structure }
  if (
    digestOf(content) !== contentHash ||
    content.sections.length !== sectionCount ||
    content.title !== title
  )
    throw new Error('An official template is not the one that was announced.')
  return content
}

/** A new edition has another id: nobody waits to hear that this one is still the same. */
export const readOfficialPair = (database: LocalDatabase, { bookId, pairId }: PairIdentity) =>
  readCachedCatalogue<OfficialPair>({
    database,
    key: `pair:${pairId}`,
    async fetch() {
      const { pair } = await askCatalogue((catalogue, options) =>
        catalogue.getPublishedOfficialPair({ bookId, pairId }, options),
      )
      if (!pair) throw new Error('An official report is missing.')
      const checked = mapPair(pair)
      if (checked.book.bookId !== bookId || checked.book.pairId !== pairId)
        throw new Error('The service has answered with another report.')
      return checked
    },
  })

/** From then on the report is one of those on this computer. */
export async function openOfficialReport(database: LocalDatabase, identity: PairIdentity) {
  const pair = await readOfficialPair(database, identity)
  const report = await database.writeTransaction((connection) =>
    getResearchReport(connection, retainOfficialReport(connection, pair)),
  )
  return { book: pair.book, template: pair.template, report: report! }
}
