import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { $getRoot, $getSelection, $isElementNode, $isRangeSelection, type LexicalEditor } from 'lexical'
import { useEffect, useLayoutEffect, useRef } from 'react'
import { $mentionBlockIndex, locateMentionText } from '../../../../editor/index.ts'
import { type MentionJumpHint, registerEditorSave, useTranslation } from '../../../../shell/index.ts'
import { findPlace, keepPlace } from '../../chapter-places.ts'
import { catchKeysForChapter, type EarlyKeys, keepEarlyText, takeEarlyText } from '../../early-keys.ts'

interface PlacePluginProps {
  projectId: string
  chapterId: string
}

/** How long the caret rests in a paragraph before it is worth remembering. */
const REST_MS = 1000

/** Puts the caret where the author left the chapter, and remembers where they leave it next. */
export function PlacePlugin({ projectId, chapterId }: PlacePluginProps) {
  const [editor] = useLexicalComposerContext()
  const { t } = useTranslation()
  const label = t('common.loading')
  const earlyKeys = useRef<EarlyKeys>(undefined)
  // Together with the paper: what is typed a moment later must find it.
  useLayoutEffect(() => {
    const keys = catchKeysForChapter(label)
    earlyKeys.current = keys
    return () => keepEarlyText(chapterId, keys.stop())
    // oxlint-disable-next-line react-hooks/exhaustive-deps
  }, [chapterId])
  useEffect(() => {
    let isOpen = false
    let resting: ReturnType<typeof setTimeout> | undefined
    const keep = async () => {
      clearTimeout(resting)
      const paragraphIndex = isOpen ? readParagraphIndex(editor) : undefined
      if (paragraphIndex !== undefined) await keepPlace(projectId, chapterId, paragraphIndex)
    }
    // Without it an author loses their place, never a word: nothing waits for it or fails with it.
    const keepQuietly = () => keep().catch(() => {})
    // A page that reloads gives nobody the time to rest.
    const onPageEnd = () => void keepQuietly()
    window.addEventListener('pagehide', onPageEnd)
    const stops = [
      // The chapter's text is there as soon as it may be written in.
      editor.registerEditableListener((isEditable) => {
        if (!isEditable || isOpen) return
        isOpen = true
        goTo(editor, findPlace(chapterId), () => void writeOn(editor, chapterId, earlyKeys.current))
      }),
      editor.registerUpdateListener(() => {
        clearTimeout(resting)
        resting = setTimeout(() => void keepQuietly(), REST_MS)
      }),
      registerEditorSave(async () => {
        if (earlyKeys.current?.hasText()) throw new Error('EDITOR_SAVE_FAILED')
        await keepQuietly()
      }),
    ]
    return () => {
      void keepQuietly()
      window.removeEventListener('pagehide', onPageEnd)
      for (const stop of stops) stop()
    }
  }, [editor, projectId, chapterId])
  return null
}

function readParagraphIndex(editor: LexicalEditor): number | undefined {
  return editor.getEditorState().read(() => {
    const selection = $getSelection()
    if (!$isRangeSelection(selection)) return undefined
    return selection.anchor.getNode().getTopLevelElement()?.getIndexWithinParent()
  })
}

/** Without a place the author starts at the beginning. */
function goTo(
  editor: LexicalEditor,
  place: number | MentionJumpHint | undefined,
  onArrival: () => void,
): void {
  const mention = typeof place === 'object' ? place : undefined
  let paragraphIndex = typeof place === 'object' ? undefined : place
  editor.update(
    () => {
      const root = $getRoot()
      if (mention) paragraphIndex = $mentionBlockIndex(mention.text, mention.start)
      if (paragraphIndex === undefined) return void root.selectStart()
      const block = root.getChildAtIndex(paragraphIndex) ?? root.getLastChild()
      if ($isElementNode(block)) block.selectEnd()
    },
    {
      onUpdate: () => {
        const root = editor.getRootElement()
        if (!root) return
        // The editor says so itself a moment later, and the whole text would be laid out a second time.
        root.contentEditable = 'true'
        if (paragraphIndex) root.children[paragraphIndex]?.scrollIntoView({ block: 'center' })
        onArrival()
        if (mention) locateMentionText(editor, mention.text, mention.start)
      },
    },
  )
}

/** Hands the keyboard to the chapter, with all that was typed before it was there. */
async function writeOn(editor: LexicalEditor, chapterId: string, keys: EarlyKeys | undefined): Promise<void> {
  if (!keys) return
  const { text: typed, isWritingOn } = await keys.end()
  const text = takeEarlyText(chapterId) + typed
  if (text !== '') editor.update(() => $type(text))
  if (isWritingOn) editor.focus(() => editor.getRootElement()?.focus({ preventScroll: true }))
}

function $type(text: string): void {
  const selection = $getSelection()
  if (!$isRangeSelection(selection)) return
  for (const [index, line] of text.split('\n').entries()) {
    if (index > 0) selection.insertParagraph()
    selection.insertText(line)
  }
}
