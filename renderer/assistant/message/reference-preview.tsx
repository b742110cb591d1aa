/*
 * Looks up what a reference points at and shows a title, a badge, a row of facts and a text.
 * ReferencePreview calls useRead with a key made of language and reference; readPreview fetches by
 * type through quillVane and brings each kind of record into the one Preview shape, which the
 * component then renders. A record that isn't found and a read that fails end in the same notice,
 * under the label that the reference carries.
 */
import type { AiAgentTaskReference } from '../../../shared/assistant/index.ts'
import { type ChapterSummary, type ProjectRecord } from '../../../shared/novel/index.ts'
import { withoutTime } from '../../../shared/research/index.ts'
import { Badge } from '../../kit/index.ts'
import {
  formatMoment,
  genreOptions,
  lengthKey,
  quillVane,
  type Translate,
  useRead,
  useTranslation,
} from '../../shell/index.ts'
import { assetImportanceKeys, assetTypeIcons, assetTypeLabelKeys, assetTypeTint } from '../../story/index.ts'
import { productGroups, templateWords } from '../../templates/index.ts'
import { referenceIcon } from './reference-chip.tsx'

interface Preview {
  title: string
  /**
   * Spread over the default icon of the reference's type. A branch without an icon of its own must
   * leave the key out, since an icon set to undefined would replace the default.
   */
  badge: { label: string; icon?: typeof assetTypeIcons.item; variant?: typeof assetTypeTint.item }
  /**
   * May hold empty entries; they are filtered out before the rest is joined with dots.
   */
  facts?: string[]
  /**
   * Null, missing and blank text all end in the notSet wording.
   */
  text?: string | null
}

/** What stands behind a reference, as it is now. */
export function ReferencePreview({ reference }: { reference: AiAgentTaskReference }) {
  const { t, lang } = useTranslation()
  // The language belongs in the key because the preview holds words already translated and numbers
  // already formatted.
  const { value, error, isLoading } = useRead(`preview ${lang} ${JSON.stringify(reference)}`, () =>
    readPreview(reference, t, lang),
  )
  // Undefined means no answer yet, null means nothing was found. This has to come before the next
  // check, which would otherwise show the notice while the read is under way.
  if (value === undefined && error === undefined) return isLoading ? t('common.loading') : null
  // An error wins over a value: the notice is shown even if both are there.
  if (!value || error !== undefined)
    return (
      <>
        <p className="manuscript truncate">{reference.label}</p>
        <p className="text-(--color-text-secondary)">{t('ai.assistant.reference.unavailable')}</p>
      </>
    )
  const { title, badge, facts = [], text } = value
  return (
    <>
      <p className="flex items-center gap-2">
        <span className="manuscript min-w-0 grow truncate">{title}</span>
        <Badge icon={referenceIcon(reference)} {...badge} />
      </p>
      <p className="text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums">
        {facts.filter(Boolean).join(' · ')}
      </p>
      <p className="mt-1 line-clamp-6 whitespace-pre-wrap">
        {text?.trim() || t('ai.assistant.reference.notSet')}
      </p>
    </>
  )
}

type FormatCount = (count: number) => string

/** Undefined when it is there no more. */
async function readPreview(
  reference: AiAgentTaskReference,
  t: Translate,
  language: string,
): Promise<Preview | null> {
  // Follows the reader's language: 12345 becomes "12,345" in English.
  const format = (count: number) => count.toLocaleString(language)
  switch (reference.type) {
    case 'chapter': {
      const chapter = await quillVane.getChapter({ id: reference.chapterId })
      // The project is asked for only once the chapter is found, and by the chapter's own
      // projectId, not the reference's.
      return (
        chapter && previewChapter(chapter, await quillVane.getProject({ id: chapter.projectId }), t, format)
      )
    }
    case 'latest_written_chapter': {
      // The reference names only a project, so which chapter is shown is worked out at each read
      // and can change as the book grows.
      const chapters = await quillVane.listChapters({ projectId: reference.projectId })
      const latest = latestWritten(chapters)
      return latest
        ? previewChapter(latest, await quillVane.getProject({ id: reference.projectId }), t, format)
        : null
    }
    case 'asset': {
      const { assetId, projectId } = reference
      // An empty projectId is left out of the request altogether.
      const asset = await quillVane.getAsset({ id: assetId, ...(projectId && { projectId }) })
      return (
        asset && {
          title: asset.name,
          badge: {
            label: t(assetTypeLabelKeys[asset.type]),
            icon: assetTypeIcons[asset.type],
            variant: assetTypeTint[asset.type],
          },
          facts: [t(assetImportanceKeys[asset.importance])],
          text: asset.coreSetting,
        }
      )
    }
    case 'project':
    case 'reference_project': {
      const novel = await quillVane.getProject({ id: reference.projectId })
      // Runs before novel is known to exist, hence the "?.". A genre without an option becomes an
      // empty fact and isn't shown.
      const genreKey = genreOptions.find(({ value }) => value === novel?.genre)?.labelKey
      return (
        novel && {
          title: novel.title,
          badge: { label: t('ai.assistant.composer.refTypeNovel') },
          facts: [
            genreKey ? t(genreKey) : '',
            t('ai.assistant.reference.chapters', { count: format(novel.stats.chapterCount) }),
            lengthOf(novel.stats.totalWordCount, novel, t, format),
          ],
          text: novel.description,
        }
      )
    }
    case 'outline': {
      // Nodes are read as the project's whole list and searched by id.
      const nodes = await quillVane.listOutlineNodes(reference.projectId)
      const node = nodes.find(({ id }) => id === reference.outlineId)
      return node
        ? { title: node.title, badge: { label: t('ai.assistant.reference.outline') }, text: node.summary }
        : null
    }
    // The selected text travels in the reference itself, so nothing is fetched.
    case 'selection':
      return {
        title: reference.label,
        badge: { label: t('ai.assistant.reference.selection') },
        text: reference.text,
      }
    case 'research_source': {
      const book = await quillVane.getReferenceSource({ revisionId: reference.revisionId })
      // The lookup goes by revision, so the source id is checked as well: a revision of another
      // source counts as not found, and so does a book whose deletion is pending.
      return book?.id === reference.sourceId && !book.deletionPending
        ? {
            title: book.title,
            badge: { label: t('ai.assistant.composer.refTypeBook') },
            facts: [
              book.bookAuthor,
              t('ai.assistant.reference.chapters', { count: format(book.chapterCount) }),
              t('ai.assistant.books.length', { count: format(book.charCount) }),
            ],
            text: t(book.hasText ? 'ai.assistant.reference.bookHere' : 'ai.assistant.reference.bookGone'),
          }
        : null
    }
    case 'template': {
      const template = await quillVane.getTemplate({ id: reference.templateId })
      // The structure may be missing. Without a summary the section titles take its place; the use
      // cases follow on a second line, which may be empty.
      return (
        template && {
          title: templateWords(template.title, template.structure?.templateParameters),
          badge: { label: t('templates.kind') },
          facts: productGroups(template.structure ?? {}).map(
            ({ labelKey, items }) => `${t(labelKey)} ${format(items.length)}`,
          ),
          text: [
            templateWords(template.structure?.summary ?? '', template.structure?.templateParameters) ||
              template.sections.map(({ title }) => title).join(' · '),
            (template.structure?.useCases ?? []).join(' · '),
          ].join('\n'),
        }
      )
    }
    case 'research_report': {
      // sectionId plays no part here, so references to two sections of one report show the same
      // preview.
      const report = await quillVane.getDeconstructionReport({ id: reference.reportId })
      return (
        report && {
          title: withoutTime(report.title),
          badge: { label: t('ai.assistant.composer.refTypeReport') },
          facts: [report.bookTitle, report.bookAuthor, formatMoment(report.createdAt, language)],
          text: report.snapshot.scope?.limitation,
        }
      )
    }
    // Built from the reference alone; without a url the text becomes the notSet wording.
    case 'deconstruction':
      return {
        title: reference.label,
        badge: { label: t('ai.assistant.composer.refTypeBook') },
        text: reference.url,
      }
  }
}

/** The last one with text in it. */
export function latestWritten(chapters: readonly ChapterSummary[]): ChapterSummary | undefined {
  // Goes by the order of the list, not by when a chapter was edited. Word counts of 1200, 800 and
  // 0 give the second chapter; if none is above zero the result is undefined.
  return chapters.findLast(({ wordCount }) => wordCount > 0)
}

function previewChapter(
  { title, wordCount, estimatedWordCount, outlineSummary }: ChapterSummary,
  novel: ProjectRecord | null,
  t: Translate,
  format: FormatCount,
): Preview {
  // False without an estimate above zero, which turns into an empty fact below and disappears.
  const planned = estimatedWordCount > 0 && lengthOf(estimatedWordCount, novel, t, format)
  return {
    title,
    badge: { label: t('ai.assistant.composer.refTypeChapter') },
    facts: [
      lengthOf(wordCount, novel, t, format),
      planned ? t('ai.assistant.reference.planned', { length: planned }) : '',
    ],
    text: outlineSummary,
  }
}

/**
 * The project's language chooses the wording of the length, while format writes the number in the
 * reader's language. A null project still works, as lengthKey then gets undefined.
 */
function lengthOf(count: number, novel: ProjectRecord | null, t: Translate, format: FormatCount): string {
  return t(lengthKey(novel?.language), { count: format(count) })
}
