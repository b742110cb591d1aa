import type { Language } from '../../../shared/text/index.ts'
import { DocumentError } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { listOfficialTemplates, listTemplates } from '../../templates/index.ts'
import { readPersonalReports } from '../reports/reports.ts'

// The templates that a model can name: the author's own, and official ones.

interface TemplateName {
  name: string
  origin?: 'local' | 'official'
  filter?: { createdAt?: number; source?: string; language?: Language }
}

/** A template that the assistant can read. */
export interface TemplateItem {
  origin: 'local' | 'official'
  id: string
  title: string
  summary: string
  useCases?: string[]
  sections: number
  /** The book that it was made of, with its author. */
  source: string
  language?: Language
  tags: string[]
  createdAt?: number
}

/** What a model passes on to read one of several templates. */
export const readArgumentsOf = ({ title: name, origin, createdAt, source, language }: TemplateItem) => ({
  name,
  origin,
  filter: origin === 'local' ? { createdAt } : { source, language },
})

/** The one changed last comes first. */
export const listOwn = ({ database }: ToolScope, query?: string): TemplateItem[] =>
  database.read((connection) => {
    const reports = new Map(readPersonalReports(connection).map((report) => [report.id, report]))
    const { items } = listTemplates(connection, { query, limit: Infinity })
    return items.map(({ id, title, summary, useCases, sectionCount, provenance, createdAt }) => {
      const { language, tags = [] } = reports.get(provenance?.reportRevisionId ?? '') ?? {}
      const source = [provenance?.bookTitle, provenance?.bookAuthor].filter(Boolean).join(' · ')
      const own = { id, title, summary, useCases, sections: sectionCount, source, language, tags, createdAt }
      return { origin: 'local', ...own }
    })
  })

/** Those in the language of the conversation, or in the one that is asked for, as far as the service can be reached. */
export async function listOfficial(
  { database, language: usual }: ToolScope,
  query?: string,
  locale: Language = usual,
): Promise<{ items: TemplateItem[]; isWhole: boolean }> {
  const items: TemplateItem[] = []
  for (let cursor: string | undefined; ;) {
    const page = await listOfficialTemplates(database, { locale, cursor, query })
    if (page.status === 'empty') return { items, isWhole: true }
    if (page.status !== 'available') return { items, isWhole: false }
    for (const {
      id,
      title,
      description: summary,
      sourceDisplay: source,
      language,
      sectionCount,
    } of page.items)
      items.push({
        origin: 'official',
        id,
        title,
        summary,
        sections: sectionCount,
        source,
        language,
        tags: [],
      })
    if (page.nextCursor === null) return { items, isWhole: true }
    cursor = page.nextCursor
  }
}

/** Among the author's own first: a template of theirs needs no service. */
export async function chooseTemplate(
  scope: ToolScope,
  { name, origin, filter = {} }: TemplateName,
): Promise<TemplateItem> {
  const fits = (item: TemplateItem) =>
    Object.entries(filter).every(([field, value]) => item[field as keyof typeof filter] === value)
  const isCalled = ({ title }: TemplateItem) => title === name
  const own = origin === 'official' ? [] : listOwn(scope, name).filter(isCalled)
  const called = [...own]
  if (origin !== 'local' && !own.some(fits)) {
    const { items, isWhole } = await listOfficial(scope, name, filter.language)
    if (!isWhole && own.length === 0) throw unavailable()
    called.push(...items.filter(isCalled))
  }
  const [only, ...others] = called.filter(fits)
  if (only && others.length === 0) return only
  throw new DocumentError(
    'CHOOSE_TEMPLATE',
    'Choose one exact title, origin and edition filter from list_templates.',
    { modelView: { candidates: called.slice(0, 10).map(readArgumentsOf) } },
  )
}

export const unavailable = () =>
  new DocumentError('DIRECTORY_UNAVAILABLE', 'Official templates can’t be read now. Retry when available.')
