// The address of "/references" says all that the page shows, so that reloading and going back bring it again. What is not
// valid there is left out, and never an error.

import { isLanguage, type Language } from '../../../shared/text/index.ts'

const VIEWS = ['library', 'rankings', 'templates'] as const
export type ReferencesViewId = (typeof VIEWS)[number]

export interface ReferencesSearch {
  view?: ReferencesViewId
  /** What is looked for in the list. */
  researchQuery?: string
  /** Of the reports that are listed. */
  reportLanguage?: Language
  /** Of the reports; from 1. */
  libraryPage?: number
  /** The official report that is open, and its book. */
  official?: string
  book?: string
  /** Whose charts are listed. */
  market?: Language | 'all'
  /** Of the charts, only books with an official report. */
  officialOnly?: true
  /** The chart that is open, as it was published once. */
  chart?: string
  snapshot?: string
  /** The chart that was to be opened is gone. */
  rankingUnavailable?: true
  /** Of the book that is to be taken apart next. */
  revision?: string
  /** The report that is open. */
  report?: string
  /** The template that is open; a new one has no id yet. */
  template?: string
  /** The part of it that is open. */
  templateSection?: string
  /** Whose templates are meant; the author's own without it. */
  templateOrigin?: 'official'
  /** Where each page of the templates begins, from the second on. */
  templatePages?: string[]
}

export const NEW_TEMPLATE = 'new'

export function parseReferencesSearch(search: Record<string, unknown>): ReferencesSearch {
  const {
    view,
    researchQuery,
    reportLanguage,
    libraryPage,
    official,
    book,
    market,
    officialOnly,
    chart,
    snapshot,
    rankingUnavailable,
    revision,
    report,
    template,
    templateSection,
    templateOrigin,
    templatePages,
  } = search
  return withoutGaps({
    view: VIEWS.find((known) => known === view),
    researchQuery: typeof researchQuery === 'string' ? researchQuery.slice(0, 300) : undefined,
    reportLanguage: isLanguage(reportLanguage) ? reportLanguage : undefined,
    libraryPage: Number.isInteger(libraryPage) && Number(libraryPage) > 0 ? Number(libraryPage) : undefined,
    official: idOf(official),
    book: idOf(book),
    market: market === 'all' || isLanguage(market) ? market : undefined,
    officialOnly: officialOnly === true ? true : undefined,
    chart: typeof chart === 'string' && /^[a-z0-9-]{1,60}$/.test(chart) ? chart : undefined,
    snapshot: idOf(snapshot),
    rankingUnavailable: rankingUnavailable === true ? true : undefined,
    revision: idOf(revision),
    report: idOf(report),
    template: template === NEW_TEMPLATE ? template : idOf(template),
    templateSection: shortText(templateSection, 80),
    templateOrigin: templateOrigin === 'official' ? templateOrigin : undefined,
    templatePages: Array.isArray(templatePages)
      ? templatePages.flatMap((cursor) => shortText(cursor, 999) ?? []).slice(0, 100)
      : undefined,
  })
}

const shortText = (value: unknown, limit: number): string | undefined =>
  typeof value === 'string' && value !== '' && value.length <= limit ? value : undefined

const idOf = (value: unknown): string | undefined =>
  typeof value === 'string' && /^[\da-f-]{36}$/i.test(value) ? value : undefined

const withoutGaps = <Fields extends object>(fields: Fields): Partial<Fields> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Partial<Fields>
