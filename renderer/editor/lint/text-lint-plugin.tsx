/*
 * Joins the prose check to the editor: it starts a session for each chapter, feeds it the
 * configuration read for the project, and shows a card for the hint under the pointer. The session
 * lives in a ref, which the pointer lookup reads at the moment it is needed.
 */
import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { useEffect, useRef } from 'react'
import { quillVane, useLintLensStore, useRead } from '../../shell/index.ts'
import { MarkCard } from '../place/mark-card.tsx'
import { useMarkData } from '../place/use-mark-data.ts'
import { HintCard, hintLabel } from './hint-card.tsx'
import { beginLintSession, type LintSession } from './lint-session.ts'
import { useHoveredHint } from './use-hovered-hint.ts'

interface TextLintPluginProps {
  projectId: string
  chapterId: string
  chapterTitle: string
}

/** Marks worn phrases and risky words while the author writes, and says more about those on which the pointer rests. */
export function TextLintPlugin({ projectId, chapterId, chapterTitle }: TextLintPluginProps) {
  const [editor] = useLexicalComposerContext()
  const session = useRef<LintSession>(undefined)
  const { hovered, close, setOnCard } = useHoveredHint(editor, (point) => session.current?.hintUnder(point))
  const read = useRead(`prose check:${projectId}`, () => quillVane.getLintConfigSnapshot({ projectId }), {
    shows: ['style', 'novels'],
    projectId,
  })
  const snapshot = useMarkData('what prose is checked by', read)
  // A failed read counts only while there is no snapshot; with one at hand, checking goes on by
  // it.
  const isUnread = !snapshot && read.error !== undefined
  useEffect(() => {
    const begun = beginLintSession(editor, chapterId)
    session.current = begun
    return () => begun.end()
  }, [editor, chapterId])
  // Has to stand after the effect that begins the session, since effects run in order. It shares
  // `editor` and `chapterId` with it, so a new session gets the snapshot even when that has not
  // changed.
  useEffect(() => {
    if (snapshot) session.current?.setConfig(snapshot)
  }, [editor, chapterId, snapshot])

  useEffect(() => {
    if (!isUnread) return undefined
    // Reads the store at each call, so the flag is laid over the current status and not over an
    // old one. Without a status, nothing is reported.
    const tell = (lexiconUnavailable: boolean) => {
      const { status, reportHostStatus } = useLintLensStore.getState()
      if (status) reportHostStatus({ ...status, lexiconUnavailable })
    }
    tell(true)
    return () => tell(false)
  }, [isUnread])

  if (!hovered) return null
  const { hint, box } = hovered
  return (
    <MarkCard
      // Another hint is another card, without what was done on the one before.
      key={`${hint.ruleId} ${hint.start} ${box.x} ${box.y}`}
      label={hintLabel(hint)}
      box={box}
      onClose={close}
      onHoverChange={setOnCard}
    >
      <HintCard hint={hint} projectId={projectId} chapterId={chapterId} chapterTitle={chapterTitle} />
    </MarkCard>
  )
}
