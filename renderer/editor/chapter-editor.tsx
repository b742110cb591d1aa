import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { CONNECTED_COMMAND } from '@lexical/yjs'
import { COMMAND_PRIORITY_LOW, mergeRegister } from 'lexical'
import { type ReactNode, type RefObject, useEffect, useState } from 'react'
import { BODY_BINDING } from '../../shared/document/index.ts'
import { Button } from '../kit/index.ts'
import {
  cn,
  Delayed,
  describeRefusal,
  ErrorState,
  getLanguage,
  GreyLines,
  useAppStore,
  useTranslation,
} from '../shell/index.ts'
import { registerCompositionHistory } from './binding/composition-history.ts'
import { ChapterDocumentPlugin } from './binding/document-plugin.tsx'
import type { OutboxEditor } from './connection/outbox.ts'
import { registerCaretRoom } from './frame/caret-room.ts'
import { PROSE_SCROLL_CLASS } from './frame/use-footer-drawer.ts'
import { type ChapterEditorHandle, SelectionReplacePlugin } from './place/editor-handle.tsx'
import { type SelectionReport, SelectionReportPlugin } from './place/selection-report.tsx'
import { CollabConnectionPlugin } from './prose/connection-gate.tsx'
import { ChapterEditorRoot } from './prose/editor-root.tsx'
import { ChapterEditorSurface } from './prose/editor-surface.tsx'
import { registerPlainProse } from './prose/plain-prose.ts'
import { registerWholeParagraph } from './prose/whole-paragraph.ts'
import './marks.css'

export interface ChapterEditorProps {
  chapterId: string
  /** The language in which the novel is written. */
  manuscriptLanguage: string
  fontFamily?: string
  fontSize?: string
  /** Keeps the author from writing for now. */
  isDisabled?: boolean
  editorRef?: RefObject<ChapterEditorHandle | null>
  onSaveStatus?: OutboxEditor['onStatusChange']
  onLocalSave?: (journaledAt: number) => void
  onSelectionChange?: (report: SelectionReport) => void
  onWordCountChange?: (count: number) => void
  /** Further plugins of the editor. */
  children?: ReactNode
}

/** What stands where the text will. */
const NOTICE = 'mx-auto w-[min(var(--prose-column,640px),100%-48px)]'

/** One chapter, ready to be written in. */
export function ChapterEditor({
  chapterId,
  manuscriptLanguage,
  fontFamily = 'system-ui',
  fontSize = '16',
  isDisabled = false,
  editorRef,
  onSaveStatus,
  onLocalSave,
  onSelectionChange,
  onWordCountChange,
  children,
}: ChapterEditorProps) {
  const { t } = useTranslation()
  const [deletedId, setDeletedId] = useState<string>()
  const [unopened, setUnopened] = useState<{ chapterId: string; error: unknown }>()
  const [attempt, setAttempt] = useState(0)
  // Of a deleted chapter nothing is left but the text on the screen, and that goes now. Its novel would open there again.
  useEffect(() => () => useAppStore.getState().dismissRemoteChapterClosure(), [chapterId])
  return (
    <div
      // Contained, or each key would lay out the whole window.
      className={cn(
        PROSE_SCROLL_CLASS,
        'scroll-edge h-full scroll-pt-6 scroll-pb-20 overflow-x-hidden overflow-y-auto contain-strict',
      )}
      lang={manuscriptLanguage}
    >
      {unopened?.chapterId === chapterId && deletedId !== chapterId && (
        // In sight, however the page is scrolled: the editor takes no keys, and nothing else says why.
        <div className="sticky top-0 z-1 bg-(--color-background-surface) pt-8 pb-2" lang={getLanguage()}>
          <ErrorState
            className={NOTICE}
            action={<Button label={t('editor.openAgain')} onClick={() => setAttempt((count) => count + 1)} />}
          >
            {t(describeRefusal(unopened.error)?.key ?? 'editor.openFailed')}
          </ErrorState>
        </div>
      )}
      {/* What an editor shows belongs to one document: another chapter is another editor. */}
      <ChapterEditorRoot key={`${chapterId} ${attempt}`} namespace={BODY_BINDING} editorState={null}>
        <Opening />
        <ChapterEditorSurface fontFamily={fontFamily} fontSize={fontSize} label={t('editor.prose')} />
        <ProseBehaviours />
        <CollabConnectionPlugin disabled={isDisabled || deletedId === chapterId} />
        <ChapterDocumentPlugin
          chapterId={chapterId}
          onStatusChange={onSaveStatus}
          onSaved={onLocalSave}
          onConnectionChange={(isConnected, error) =>
            setUnopened(isConnected ? undefined : { chapterId, error })
          }
          onDeleted={() => {
            setDeletedId(chapterId)
            useAppStore.getState().notifyRemoteChapterClosure(chapterId)
          }}
        />
        {editorRef && <SelectionReplacePlugin editorRef={editorRef} chapterId={chapterId} />}
        <SelectionReportPlugin
          onSelectionChange={(report) => onSelectionChange?.(report)}
          onWordCountChange={onWordCountChange}
        />
        {children}
      </ChapterEditorRoot>
    </div>
  )
}

/** Says that the chapter is on its way, until it is there or cannot be opened. */
function Opening() {
  const { t } = useTranslation()
  const [editor] = useLexicalComposerContext()
  const [isOver, setOver] = useState(false)
  useEffect(
    () =>
      editor.registerCommand(
        CONNECTED_COMMAND,
        () => {
          setOver(true)
          return false
        },
        COMMAND_PRIORITY_LOW,
      ),
    [editor],
  )
  if (isOver) return null
  return (
    <Delayed>
      {/* Where the lines will be, so that nothing moves when they come. */}
      <div className="h-0">
        <div role="status" aria-label={t('common.loading')} className={cn(NOTICE, 'pt-6.5')}>
          <GreyLines />
        </div>
      </div>
    </Delayed>
  )
}

function ProseBehaviours() {
  const [editor] = useLexicalComposerContext()
  useEffect(
    () =>
      mergeRegister(
        registerPlainProse(editor),
        registerWholeParagraph(editor),
        registerCompositionHistory(editor),
        registerCaretRoom(editor),
      ),
    [editor],
  )
  return null
}
