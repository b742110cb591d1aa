/*
 * Draws planned volumes and chapters as one flat list, taken from the snapshot of the workspace.
 * Both kinds are first brought into the shape of OutlineRow, in the order of the novel, with the
 * chapters that belong to no volume at the end. The reference then decides what is seen: a single
 * row, or the whole outline with badges on the marked ones. OutlineNodeRow draws each row and is
 * told whether it stands alone.
 */
import { Fragment } from 'react'
import type { ChapterSummary, OutlineNode, ProjectLanguage } from '../../../../shared/novel/index.ts'
import { Badge } from '../../../kit/index.ts'
import { cn, useTranslation, useWorkspaceSnapshot } from '../../../shell/index.ts'
import type { ArtifactTabRef, ArtifactViewerProps } from '../../artifact-kinds.ts'
import { useChapterLength } from '../chapter-length.ts'
import { ArtifactContent, ArtifactPage } from './artifact-page.tsx'

/** A volume or a chapter; with several marked, the whole outline of its novel. */
export interface OutlineRef extends ArtifactTabRef {
  projectId: string
  /**
   * Its presence alone switches to the whole outline. An empty list matches no row, so the page
   * then says that the thing is gone.
   */
  marked?: readonly string[]
}

/**
 * One shape for both kinds, so that filtering and drawing needn't tell them apart except by
 * `kind`.
 */
interface OutlineRow {
  id: string
  kind: 'volume' | 'chapter'
  title: string
  summary: string | null
  estimatedWordCount: number
  /** It stands in no volume. */
  isLoose?: boolean
}

/** What is planned. */
export function OutlineArtifact({
  artifact: { id, projectId, marked },
  onClose,
}: ArtifactViewerProps<OutlineRef>) {
  const { t } = useTranslation()
  const { arrangement, project, isLoaded, error, refresh } = useWorkspaceSnapshot(projectId)
  // The order matters to the list below. Each volume is followed by its chapters, and the loose
  // chapters stand together at the end, so the heading for unsorted ones, drawn where a loose row
  // follows one that isn't, comes up once. A loose chapter shown alone has no row before it and
  // gets the heading too.
  const rows: OutlineRow[] = [
    ...arrangement.volumes.flatMap(({ volume, chapters }) => [
      volumeRow(volume),
      ...chapters.map(chapterRow),
    ]),
    ...arrangement.loose.map((chapter) => ({ ...chapterRow(chapter), isLoose: true })),
  ]
  // Take the rows v1, c1 and c2. With c2 marked, all three are shown and c2 gets the badge; with
  // no marks and the id c2, that row is shown alone. If nothing matches in a loaded workspace the
  // value is null, which means gone, while undefined stands for a workspace that isn't loaded.
  const wanted = rows.filter((row) => (marked ? marked.includes(row.id) : row.id === id))
  return (
    <ArtifactPage label={t('ai.assistant.artifact.outlineTitle')} onClose={onClose}>
      <ArtifactContent
        read={{
          value: isLoaded ? (wanted.length ? (marked ? rows : wanted) : null) : undefined,
          error,
          refresh,
        }}
        goneKey="ai.assistant.artifact.gone"
      >
        {(nodes) => (
          <ul className="mt-4">
            {nodes.map((row, index) => (
              <Fragment key={row.id}>
                {row.isLoose && !nodes[index - 1]?.isLoose && (
                  <li className="border-t border-(--color-border) pt-3 pb-1 text-(length:--text-supporting-size) text-(--color-text-secondary) first:border-t-0">
                    {t('ai.assistant.artifact.outlineUnsorted')}
                  </li>
                )}
                <OutlineNodeRow
                  row={row}
                  language={project?.language}
                  isChanged={marked?.includes(row.id) ?? false}
                  isAlone={!marked}
                />
              </Fragment>
            ))}
          </ul>
        )}
      </ArtifactContent>
    </ArtifactPage>
  )
}

const volumeRow = ({ id, title, summary, estimatedWordCount }: OutlineNode): OutlineRow => ({
  id,
  kind: 'volume',
  title,
  summary,
  estimatedWordCount,
})

/**
 * A chapter keeps its plan in `outlineSummary`, where a volume has a plain `summary`.
 */
const chapterRow = ({ id, title, outlineSummary, estimatedWordCount }: ChapterSummary): OutlineRow => ({
  id,
  kind: 'chapter',
  title,
  summary: outlineSummary,
  estimatedWordCount,
})

interface OutlineNodeRowProps {
  row: OutlineRow
  language: ProjectLanguage | undefined
  isChanged: boolean
  /** Nothing around it says whether it is a volume or a chapter. */
  isAlone: boolean
}

/**
 * Draws only what the plan holds: an estimate of 0 shows no length, and a summary of nothing but
 * blanks is left out. Chapters are indented below their volumes, and the badge that names the kind
 * appears only on a row that stands alone.
 */
function OutlineNodeRow({
  row: { kind, title, summary, estimatedWordCount },
  language,
  isChanged,
  isAlone,
}: OutlineNodeRowProps) {
  const { t } = useTranslation()
  const lengthOf = useChapterLength()
  return (
    <li
      className={cn(
        'border-t border-(--color-border) py-2 [contain-intrinsic-size:auto_48px] [content-visibility:auto] first:border-t-0',
        kind === 'chapter' && 'ps-4',
      )}
    >
      <div className="flex items-baseline gap-2">
        <span
          lang={language}
          className={cn('manuscript min-w-0 grow wrap-anywhere', kind === 'volume' && 'font-semibold')}
        >
          {title}
        </span>
        {isAlone && (
          <Badge
            variant="neutral"
            label={t(
              kind === 'volume' ? 'editor.chapter.volumeLabel' : 'ai.assistant.composer.refTypeChapter',
            )}
          />
        )}
        {isChanged && <Badge variant="neutral" label={t('ai.assistant.artifact.outlineChangedBadge')} />}
        {estimatedWordCount > 0 && (
          <span className="text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums">
            {t('ai.assistant.write.outlineWordCount', { count: lengthOf(estimatedWordCount, language) })}
          </span>
        )}
      </div>
      {summary?.trim() && (
        <p lang={language} className="wrap-anywhere whitespace-pre-line">
          {summary}
        </p>
      )}
    </li>
  )
}
