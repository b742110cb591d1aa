/*
 * Publishes the guide, example and schema of document formats as documents that can be read
 * themselves. `formatLocators` gives the names by which a model asks for them, `find` turns such a
 * name into paths, and `read` takes a path apart again and renders the section from the family's
 * current format. Nothing is stored, so the path alone has to carry the kind and the section.
 */
import { z } from 'zod'
import { toolInputSchema } from '../../../shared/assistant/tool-input/index.ts'
import { digestOf, DocumentError } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { documentFamilies, familyOf } from './families.ts'
import type { DocumentFamily, DocumentFormat, FormatTexts } from './family.ts'
import { type DocumentLocator, matchesLocator } from './locators.ts'
import { documentPath, parseDocumentPath } from './paths.ts'

/** How a document is changed that can be written by its name. */
export const WRITING_GUIDE: Record<ToolScope['language'], string> = {
  'zh-CN':
    'read_document 返回 nextOffset 用于续页、kind/name/filter 用于编辑；replace_document/edit_document 原子保存并返回保存结果。',
  'en-US':
    'read_document returns nextOffset to read on, and kind, name and filter for edits. replace_document and edit_document save all or nothing, and return what was saved.',
}

export const sameInAll = (texts: FormatTexts): DocumentFormat['texts'] => ({ 'zh-CN': texts, 'en-US': texts })

/** What there is to read about a format. */
const SECTIONS: Record<string, (family: DocumentFamily, language: ToolScope['language']) => string> = {
  // A format's own guide wins. Without one, a family that has `write` gets its hint followed by
  // the general writing guide, and a family that cannot be written gets the hint alone.
  guide({ format, write }, language) {
    const { hint, guide } = format.texts[language]
    return `${guide ?? (write ? `${hint}\n${WRITING_GUIDE[language]}` : hint)}\n`
  },
  example: ({ format }, language) => `${format.texts[language].example}\n`,
  // A format without a schema of its own is described as a plain string of at most `maxChars`
  // characters.
  schema: ({ format: { maxChars, schema } }) =>
    JSON.stringify(schema?.() ?? toolInputSchema(z.string().max(maxChars)), null, 2),
}

/**
 * The part before the dot has to equal the key in `SECTIONS`, because `read` gets from the file
 * back to its section by it: `example.yaml` leads to `example`. Only the ending may vary.
 */
const fileOf = (section: string, { type }: DocumentFormat): string =>
  ({ guide: 'guide.md', schema: 'schema.json' })[section] ?? (type === 'yaml' ? 'example.yaml' : 'example.md')

const KIND = 'format'

const locatorOf = (kind: string, section: string): DocumentLocator => ({ kind: KIND, name: kind, section })

/** Where the model reads more about the format of a document. */
export const formatLocators = (kind: string): Record<string, DocumentLocator> =>
  Object.fromEntries(Object.keys(SECTIONS).map((section) => [section, locatorOf(kind, section)]))

/** Nobody looks for these among the author's documents: they are found only when they are asked for. */
export const formatResources: DocumentFamily = {
  kind: KIND,
  format: { type: 'markdown', texts: sameInAll({ hint: '', example: '' }), maxChars: 0 },
  shown: () => [],
  find(_connection, _scope, wanted) {
    if (wanted.kind !== KIND) return []
    // A family with an empty English example offers no sections, which would go for
    // `formatResources` itself as well.
    return documentFamilies()
      .filter(({ format }) => format.texts['en-US'].example)
      .flatMap(({ kind, format }) =>
        Object.keys(SECTIONS).map((section) => ({
          path: documentPath('app', ['formats', kind, '1', 'update', fileOf(section, format)]),
          locator: locatorOf(kind, section),
        })),
      )
      .filter(({ locator }) => matchesLocator(locator, wanted))
  },
  read({ language }, path) {
    const [, kind, , , file] = parseDocumentPath(path).segments
    const family = familyOf(kind)
    const section = SECTIONS[file?.split('.')[0] ?? '']
    if (!family || !section)
      throw new DocumentError(
        'DOCUMENT_NOT_FOUND',
        'Unknown format resource. Use the paths in a document read result.',
      )
    const text = section(family, language)
    return { text, revision: digestOf([path, text]) }
  },
}
