/*
 * Draws a chapter's editor inside a frame that also carries the focus styling, and chooses which
 * plugins run within it. Project, chapter, title, issues and selection go to the plugins that need
 * them, while the remaining props pass straight through to the editor. Find and replace works on a
 * store that is held here, outside the editor. Linting, finding marks, rewriting and asset
 * highlighting sit together under one gate, the last of them only when the view asks for it.
 */
import { memo, type RefObject, useRef, useState } from 'react'
import { manuscriptCountsWords, type ProjectLanguage } from '../../../../shared/novel/index.ts'
import {
  AssetMentionPlugin,
  ChapterEditor,
  type ChapterEditorHandle,
  type ChapterEditorProps,
  createFindStore,
  FindAndReplace,
  OnceOpen,
  type ProsePassage,
  RewritePlugin,
  SceneBreakPlugin,
  TextLintPlugin,
  type ValueStore,
} from '../../../editor/index.ts'
import { cn } from '../../../shell/index.ts'
import { FocusParagraphPlugin } from './focus-paragraph-plugin.tsx'
import { ApprovedPassagePlugin } from './place/approved-passage-plugin.tsx'
import { PlacePlugin } from './place/place-plugin.tsx'
import type { ChapterIssues } from './report/chapter-issues.ts'
import { FindingMarks } from './report/finding-marks.tsx'
import type { EditorViewOptions } from './use-editor-view-options.ts'

/**
 * Fonts are left out because they come from `view`, and children because the plugins are chosen
 * here.
 */
interface ChapterProseProps extends Omit<ChapterEditorProps, 'fontFamily' | 'fontSize' | 'children'> {
  projectId: string
  editorRef: RefObject<ChapterEditorHandle | null>
  /**
   * A store instead of the passage itself: a passage as a prop would get past `memo` with each new
   * selection.
   */
  selection: ValueStore<ProsePassage | undefined>
  onKeepAsAsset: () => void
  /** Of the chapter, as far as it is known. */
  title: string
  manuscriptLanguage: ProjectLanguage
  /**
   * `memo` compares props by identity, so an object built anew on each render of the parent would
   * draw the editor again.
   */
  view: EditorViewOptions
  issues: ChapterIssues
}

/** The text on the paper. Every key changes how saving stands, and nothing of that may draw the editor anew. */
export const ChapterProse = memo(function ChapterProse({
  projectId,
  title,
  view,
  issues,
  selection,
  onKeepAsAsset,
  ...editor
}: ChapterProseProps) {
  const frame = useRef<HTMLDivElement>(null)
  // Made once per mount and kept above the keyed editor: another `chapterId` builds the editor and
  // its plugins anew, but they get this same store.
  const [find] = useState(createFindStore)
  return (
    <div
      ref={frame}
      className={cn(
        // The title, the prose and the footer share one column, which a scroll bar would push aside.
        'relative min-h-0 grow [&>*]:[scrollbar-width:none]',
        view.isFocusParagraph &&
          '[&_[data-chapter-prose]>*]:opacity-65 [&_[data-chapter-prose]>[data-is-written]]:opacity-100',
      )}
    >
      <ChapterEditor key={editor.chapterId} {...editor} fontFamily={view.fontFamily} fontSize={view.fontSize}>
        <PlacePlugin projectId={projectId} chapterId={editor.chapterId} />
        <ApprovedPassagePlugin />
        <FindAndReplace
          store={find}
          frame={frame}
          hasWords={manuscriptCountsWords(editor.manuscriptLanguage)}
        />
        <SceneBreakPlugin />
        {view.isFocusParagraph && <FocusParagraphPlugin />}
        <OnceOpen>
          <TextLintPlugin projectId={projectId} chapterId={editor.chapterId} chapterTitle={title} />
          <FindingMarks
            projectId={projectId}
            chapterId={editor.chapterId}
            language={editor.manuscriptLanguage}
            issues={issues}
          />
          <RewritePlugin
            projectId={projectId}
            chapterId={editor.chapterId}
            editorRef={editor.editorRef}
            selection={selection}
            onKeepAsAsset={onKeepAsAsset}
            language={editor.manuscriptLanguage}
            fontFamily={view.fontFamily}
            fontSize={view.fontSize}
          />
          {view.isAssetHighlight && (
            <AssetMentionPlugin projectId={projectId} language={editor.manuscriptLanguage} />
          )}
        </OnceOpen>
      </ChapterEditor>
    </div>
  )
})
