/*
 * Carries a rewrite from the selected words to the text that replaces them. An offered passage
 * first shows the popover; starting from there gives the chapter's rewrite a source, and while
 * that source exists the sheet with the versions stands in the popover's place. Accepting looks
 * for the passage in the prose as it is now, because the author may have gone on writing
 * meanwhile. If the version can't be put in, the source is marked as lost and the author's next
 * selection becomes the target.
 */
import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { $getSelection, $setSelection } from 'lexical'
import {
  type MouseEvent,
  type RefObject,
  useEffect,
  useEffectEvent,
  useState,
  useSyncExternalStore,
} from 'react'
import { proseOf, type ProsePlace } from '../../../shared/document/index.ts'
import { isImeKeyEvent, useLayerDismissal } from '../../kit/index.ts'
import { getLanguage, isDialogOpen, quillVane, StatusMessage, useTranslation } from '../../shell/index.ts'
import type { ChapterEditorHandle } from '../place/editor-handle.tsx'
import { $readSelectedWords, $selectionAt, type ProsePassage, trimPassage } from '../place/prose-selection.ts'
import { buildContextWindow, type ContextWindow, findPassageAgain } from '../place/remembered-selection.ts'
import { useLayerBeside } from '../place/use-layer-beside.tsx'
import { acceptRewrite } from '../workspace/accept-rewrite.ts'
import type { ValueStore } from '../workspace/value-store.ts'
import { RewritePopover } from './rewrite-popover.tsx'
import { isBeingWritten, type ProseLook, RewriteSheet } from './rewrite-sheet.tsx'
import { rewriteOf, type RewriteSource, startRewrite } from './rewrites.ts'
import { useOfferedPassage } from './use-offered-passage.ts'
import { usePassage } from './use-passage.ts'
import { fitVersion } from './version-text.ts'

interface RewritePluginProps extends ProseLook {
  projectId: string
  chapterId: string
  editorRef: RefObject<ChapterEditorHandle | null>
  /**
   * A store rather than a value, so that accepting can read the selection of that very moment.
   */
  selection: ValueStore<ProsePassage | undefined>
  /** The author wants the selected words among the assets. */
  onKeepAsAsset: () => void
}

/** Has selected words written anew: asks how, then shows the versions beside them until the author takes one. */
export function RewritePlugin({
  projectId,
  chapterId,
  editorRef,
  selection,
  onKeepAsAsset,
  ...look
}: RewritePluginProps) {
  const { t } = useTranslation()
  const [editor] = useLexicalComposerContext()
  const rewrite = rewriteOf(chapterId)
  // Only the source is watched here. Handlers and the key listener read the candidates through
  // getState when they run, so they don't depend on the last render.
  const source = useSyncExternalStore(rewrite.subscribe, () => rewrite.getSnapshot()?.source)
  const { offered, withdraw } = useOfferedPassage(editor, selection)
  // A running rewrite keeps its own passage, whatever is selected in the meantime; the offer
  // counts only while there is no source.
  const passage = source?.passage ?? offered
  const { anchor, render } = useLayerBeside(usePassage(editor, passage, source))
  const [lost, setLost] = useState<RewriteSource>()
  // The mark belongs to one source object. A rewrite with another source therefore begins without
  // the warning, and nothing has to reset it.
  const isPlaceLost = source !== undefined && lost === source

  const readProse = () => proseOf(editorRef.current?.getPlainText() ?? '')
  const passageNow = (asked: RewriteSource) => findPassageAgain(readProse(), asked.passage, asked)
  // The window is spread last because sourceNow passes in a whole earlier source, whose old
  // context has to be overwritten by that of the present prose.
  const withContext = (change: Omit<RewriteSource, keyof ContextWindow>): RewriteSource => ({
    ...change,
    ...buildContextWindow(readProse(), change.passage.text, change.passage.place),
  })
  /** To ask for once more. Where its words are gone, others that read alike must not become its passage. */
  const sourceNow = (asked: RewriteSource): RewriteSource => {
    // Line numbers and offsets may have shifted since the request, so the passage is searched for
    // again. If it isn't found, the earlier source goes out unchanged, with its old context.
    const passage = passageNow(asked)
    return passage ? withContext({ ...asked, passage }) : asked
  }
  const start = (wanted: RewriteSource, options?: object) => {
    withdraw()
    // What is typed from now on goes on behind the passage, and doesn't take its place.
    editor.update(() => {
      // Collapses the selection to the end of its trimmed words, so blanks selected behind them
      // don't carry the caret further. Without selected words the caret stays where it is.
      const selected = $readSelectedWords($getSelection())
      const place = selected && trimPassage(selected)?.place
      const caret = place && $selectionAt(endOf(place))
      if (caret) $setSelection(caret)
    })
    // The field that had the caret goes.
    editorRef.current?.focus()
    void startRewrite({ projectId, chapterId }, wanted, options)
  }
  const accept = () =>
    rewrite.acceptActive({
      // Tells the rewrite whether the version found its place in the chapter. Only an accepted one
      // discards the batch; after a failure the versions stay, to be tried again.
      land: ({ text }, { source: asked }) => {
        // Its author has selected the words anew that it is to take the place of.
        const selected = isPlaceLost ? selection.getSnapshot() : undefined
        // The author's selection counts only after a first attempt has failed, and goes before the
        // search then. With neither a selection nor a passage found, the target is undefined,
        // nothing is written and the source is marked as lost.
        const target = (selected && trimPassage(selected)) ?? passageNow(asked)
        const outcome =
          target &&
          acceptRewrite(editorRef.current, chapterId, {
            text: fitVersion(text, asked),
            selectionText: target.text,
            token: { ...target, chapterId },
          })
        if (outcome === 'accepted') rewrite.discard()
        else setLost(asked)
        editorRef.current?.focus()
        return outcome === 'accepted'
      },
      recordModelPick: ({ providerId, modelId }) =>
        // A pick is a convenience for the next time.
        void quillVane
          .recordModelPick({ scope: 'project', projectId, surface: 'rewrite', providerId, modelId })
          .catch(() => {}),
    })
  const discard = () => {
    // Has to be asked before the panel goes, since the focused element may go with it. The prose
    // gets the caret back only if the panel had it; focus elsewhere is left alone.
    const hadCaret = document.activeElement?.closest('[data-rewrite]')
    withdraw()
    rewrite.discard()
    if (hadCaret) editorRef.current?.focus()
  }
  // While versions are being written, the first dismissal only stops them. Otherwise the batch is
  // discarded, or, where none has begun, the offer is withdrawn.
  const close = () => {
    const batch = rewrite.getState()
    if (batch && isBeingWritten(batch)) rewrite.stop()
    else discard()
  }
  useLayerDismissal({ isActive: passage !== undefined, onDismiss: close })

  // As an effect event it sees the latest render's values, such as isPlaceLost, although the
  // listener is added only once per opening.
  const acceptByKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey) || isImeKeyEvent(event)) return
    const isHere =
      event.target instanceof Element && event.target.closest('[data-chapter-prose], [data-rewrite]')
    if (!isHere || isDialogOpen()) return
    // The editor would put a paragraph in the place of what is selected.
    event.preventDefault()
    event.stopPropagation()
    // The key has been taken by now, whatever the status. While the active version isn't done, the
    // shortcut does nothing instead of reaching the editor.
    const batch = rewrite.getState()
    if (batch?.candidates[batch.activeIndex]?.status === 'done') void accept()
  })
  const isOpen = source !== undefined
  useEffect(() => {
    if (!isOpen) return undefined
    // Listening on the window in the capture phase gets the key before the editor's own handlers.
    // Removal needs the same function and the same capture flag.
    const listen = (event: KeyboardEvent) => acceptByKey(event)
    window.addEventListener('keydown', listen, true)
    return () => window.removeEventListener('keydown', listen, true)
  }, [isOpen])

  if (!passage) return anchor
  const frame = 'rounded-(--radius-container) bg-(--color-background-popover) shadow-(--shadow-med)'
  return (
    <>
      {anchor}
      {render(
        <div lang={getLanguage()} data-rewrite onMouseDown={keepCaretInProse}>
          {source ? (
            <section
              aria-label={t('editor.rewrite.versions')}
              className={`${frame} grid w-[min(calc(var(--prose-column,640px)+48px),100vw-32px)] gap-3 px-6 py-4`}
            >
              <RewriteSheet
                key={rewrite.getState()?.batchId}
                rewrite={rewrite}
                look={look}
                notice={
                  isPlaceLost && (
                    <StatusMessage tone="warning">{t('editor.rewrite.reselectRequired')}</StatusMessage>
                  )
                }
                onAccept={() => void accept()}
                onDiscard={discard}
                onIterate={(instruction) => {
                  const { candidates, activeIndex } = rewrite.getState()!
                  // The next round works on the version on show, while the passage remains the
                  // words in the chapter that are to be replaced. Should the fitted version be
                  // empty, the text of the last request is used. It comes after the spread, or
                  // sourceNow's text would win.
                  const text = fitVersion(candidates[activeIndex]!.text, source) || source.text
                  start({ ...sourceNow(source), text, operation: 'custom', instruction })
                }}
                onRegenerate={() => start(sourceNow(source))}
                onUseDefaultModel={() => start(sourceNow(source), { ignorePreference: true })}
              />
            </section>
          ) : (
            <div
              role="group"
              aria-label={t('editor.rewrite.title')}
              className={`${frame} grid w-[min(400px,100vw-32px)] gap-2 p-3`}
            >
              <RewritePopover
                key={`${passage.place.line} ${passage.place.start} ${passage.text}`}
                projectId={projectId}
                onKeepAsAsset={() => {
                  withdraw()
                  onKeepAsAsset()
                }}
                onStart={(operation, instruction) =>
                  start(withContext({ passage, text: passage.text, operation, instruction }))
                }
              />
            </div>
          )}
        </div>,
        { placement: 'below', alignment: 'center', className: 'py-1.5' },
      )}
    </>
  )
}

const endOf = ({ line, end, endLine = line }: ProsePlace): ProsePlace => ({ line: endLine, start: end, end })

/** A press on a button would take the caret out of the prose. */
function keepCaretInProse(event: MouseEvent): void {
  // Inputs and selectable text keep the browser's default, without which they could neither take
  // the caret nor be selected by dragging.
  if (!(event.target instanceof Element && event.target.closest('input, .select-text')))
    event.preventDefault()
}
