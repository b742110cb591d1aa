import { createHash } from 'node:crypto'
import { create } from '@bufbuild/protobuf'
import {
  type OfficialDesignMessage,
  OfficialDesignSchema,
  type OfficialPairMessage,
  OfficialPairSchema,
} from '../../proto/index.ts'
import { stableStringify } from '../../shared/json.ts'
import type { MarkdownReport } from '../../shared/research/index.ts'
import { resolveTemplate, type TemplateContent } from '../../shared/templates/index.ts'
import { isLanguage, type Language } from '../../shared/text/index.ts'

/** A book that was read whole, and the report on it as the program has measured and checked it. */
interface OfficialReport {
  book: {
    bookId: string
    pairId: string
    title: string
    author: string
    publishedAt: string
    reportLanguage: string
    researchFocus: string
    genre: string
    tags: string[]
  }
  /** A file beside the other templates, without its ending. */
  template: string
  report: MarkdownReport
}

const REPORTS = import.meta.glob<OfficialReport>('../../resources/official-reports/*.json', {
  import: 'default',
  eager: true,
})
const TEMPLATES = import.meta.glob<TemplateContent>('../../templates/official/*/*.json', {
  import: 'default',
  eager: true,
})

/** Whoever has copied a template knows it by its id, so none of them ever changes. */
const DESIGN_IDS: Readonly<Record<string, string>> = {
  'en-US/craft-nobody-wants': 'ead7982d-ca4d-5186-8f32-525e5c5dc39c',
  'en-US/house-to-be-sold': '34478b32-4f99-5276-ac7d-9ff7b3a0ee53',
  'en-US/last-boat': '7da7aa33-fb5e-5dcf-a7b9-4c3ea24292f2',
  'zh-CN/craft-nobody-wants': 'af768a61-6222-55ec-ae74-93c375e88416',
  'zh-CN/house-to-be-sold': '09ee2cee-f5f6-57a9-8ff8-00fd452e24e8',
  'zh-CN/last-boat': '89f117a1-54a6-5ef9-91f6-0e25e3becc83',
}

/** The reports on books that come with the program, each with the template made of it; a book's newest one first. */
export const officialPairs: readonly OfficialPairMessage[] = Object.values(REPORTS).map(
  ({ book, template, report }) => {
    const { reportLanguage, researchFocus } = book
    return create(OfficialPairSchema, {
      summary: {
        ...book,
        scope: report.scope,
        template: describe(template, `${book.title} · ${book.author}`),
      },
      content: {
        reportJson: JSON.stringify(report),
        templateJson: JSON.stringify(templateAt(template)),
        reportLanguage,
        researchFocus,
      },
      reportHash: hashOf(report),
    })
  },
)

export const officialDesigns: readonly OfficialDesignMessage[] = Object.entries(DESIGN_IDS).map(
  ([file, id]) =>
    create(OfficialDesignSchema, {
      id,
      name: file.slice(file.indexOf('/') + 1),
      template: describe(file, 'Larkspindle'),
      templateJson: JSON.stringify(templateAt(file)),
    }),
)

function templateAt(file: string): TemplateContent {
  const template = TEMPLATES[`../../templates/official/${file}.json`]
  if (!template) throw new Error(`There is no template ${file}.`)
  return template
}

function describe(file: string, sourceDisplay: string) {
  const { title, sections, structure } = templateAt(file)
  return {
    title,
    // As the novel would be with the names that the template proposes.
    description: resolveTemplate(structure!, sections).structure.summary,
    sourceDisplay,
    language: languageOf(file),
    sectionCount: sections.length,
    contentHash: hashOf({ title, sections, structure }),
  }
}

function languageOf(file: string): Language {
  const [folder = ''] = file.split('/')
  if (!isLanguage(folder)) throw new Error(`${folder} is no language.`)
  return folder
}

function hashOf(value: unknown): string {
  return createHash('sha256').update(stableStringify(value)).digest('hex')
}
