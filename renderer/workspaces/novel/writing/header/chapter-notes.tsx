/*
 * Shows beside the text what belongs to the chapter: its outline, the author's note, the point of
 * view and the related assets, all in one popover behind a button. The outline is plain text,
 * which `listOutlineLines` cuts into lines and frees of their marks before `OutlineSection` lists
 * them. The other sections get the chapter or its ids and look after themselves.
 */
import { NotebookText, Pencil } from 'lucide-react'
import type { OpenChapter } from '../../../../../shared/novel/index.ts'
import { Button, Heading, Popover } from '../../../../kit/index.ts'
import { useTranslation } from '../../../../shell/index.ts'
import { ChapterAuthorNote, useAuthorNote } from '../notes/chapter-author-note.tsx'
import { ChapterPov } from './chapter-pov.tsx'
import { RelatedAssets } from './related-assets.tsx'

interface ChapterNotesProps {
  chapter: OpenChapter
  /**
   * The language of the manuscript, not of the interface; it becomes the `lang` of the outline's
   * list.
   */
  language: string
  /**
   * When undefined, the outline can be read but the pencil is left out.
   */
  onEditOutline: (() => void) | undefined
}

/** What the author has planned for the chapter, and who and what is in it, at hand while they write. */
export function ChapterNotes({ chapter, language, onEditOutline }: ChapterNotesProps) {
  const { t } = useTranslation()
  const label = t('editor.header.chapterNotes')
  // Called here and not inside the popover's content, so the note's state does not depend on
  // whether that content is mounted.
  const note = useAuthorNote(chapter)
  return (
    <Popover
      label={label}
      placement="below"
      alignment="start"
      width={288}
      content={
        <div className="flex max-h-[70dvh] flex-col gap-5 overflow-y-auto p-4">
          <section>
            <header className="flex items-center justify-between gap-2">
              <Heading level={4} accessibilityLevel={2}>
                {t('editor.sidePanel.outline')}
              </Heading>
              {onEditOutline && (
                <Button
                  variant="ghost"
                  size="sm"
                  isIconOnly
                  icon={Pencil}
                  label={t('editor.sidePanel.editOutline')}
                  onClick={onEditOutline}
                />
              )}
            </header>
            <OutlineSection outline={chapter.outlineSummary} language={language} />
          </section>
          <ChapterAuthorNote note={note} language={language} />
          <ChapterPov chapter={chapter} />
          <RelatedAssets projectId={chapter.projectId} chapterId={chapter.id} language={language} />
        </div>
      }
    >
      <Button variant="ghost" size="sm" isIconOnly icon={NotebookText} label={label} />
    </Popover>
  )
}

/** One thing to be told per line. */
function OutlineSection({ outline, language }: { outline: string; language: string }) {
  const { t } = useTranslation()
  // A mark goes only if no digit follows it: "2、灯灭了" becomes "灯灭了", but in "3.5 公里" the 5 after
  // the point keeps the figure whole, as it does the minus in "-5 度". Just one mark is taken from
  // each line, so "- 1. a" keeps its "1.".
  const lines = listOutlineLines(outline)
  // Also true of an outline that holds nothing but blank lines or bare marks, since these are
  // filtered out.
  if (lines.length === 0) {
    return <p className="pt-2 text-(--color-text-secondary)">{t('editor.sidePanel.noOutline')}</p>
  }
  // The lines are keyed by their place, as two may read alike and none has an id.
  return (
    <ul lang={language} className="manuscript mt-1 list-disc ps-4.5 marker:text-(--color-text-secondary)">
      {lines.map((line, index) => (
        <li key={index} className="py-0.5 leading-6 wrap-anywhere">
          {line}
        </li>
      ))}
    </ul>
  )
}

/** The outline's lines, without the marks that authors put before them. A figure such as 3.5 is none. */
export const listOutlineLines = (outline: string): string[] =>
  outline
    .split('\n')
    .map((line) => line.replace(/^\s*(?:[-*•·]|\d+[.、)])(?!\d)\s*/u, '').trim())
    .filter(Boolean)
