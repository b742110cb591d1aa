/*
 * Draws the versions of one chapter with a pager, the text of the active one and a footer to stop
 * or accept. It reads two things from the fork store: the batch, which holds the candidates and
 * the one on view, and the state, which tells of a refusal, a landing under way and the version
 * that landed. Buttons only call the store, and what comes of it returns through these two. While
 * several models are at work unrevealed, their names stay hidden, and closing reveals them first.
 */
import { Square } from 'lucide-react'
import { useSyncExternalStore } from 'react'
import type { VariationHint } from '../../../shared/rewriting/index.ts'
import { localWordCount } from '../../../shared/text/index.ts'
import { Button } from '../../kit/index.ts'
import { hasWords, StatusMessage, useTranslation, VersionPager } from '../../shell/index.ts'
import type { ArtifactViewerProps } from '../artifact-kinds.ts'
import { useNovelLanguage } from '../cards/novel-language.tsx'
import { useChapterLength } from '../dock/chapter-length.ts'
import { ArtifactPage } from '../dock/viewers/artifact-page.tsx'
import { Prose } from '../dock/viewers/prose.tsx'
import { forkOf, selectFork, useForkState } from './turn-fork-store.ts'

/** The versions of a chapter, one at a time. Who wrote which is told once one of them is taken, or on being asked. */
export function TurnForkPanel({ artifact: { id, title }, onClose }: ArtifactViewerProps) {
  const { t } = useTranslation()
  const language = useNovelLanguage()
  const lengthOf = useChapterLength()
  // The artifact's id is the fork's anchor key, so the panel can be drawn before any batch is
  // there.
  const fork = forkOf(id)
  const batch = useSyncExternalStore(fork.subscribe, fork.getSnapshot)
  const { refusal, isLanding, landedId } = useForkState(id) ?? {}
  // These defaults cover the time before the first batch: no candidates, no active one, nothing to
  // hide.
  const { candidates = [], activeIndex = 0, multiModel = false, revealed = false } = batch ?? {}
  const active = candidates[activeIndex]
  // Looks at all candidates, so the button to stop stays while the reader is on a version that is
  // finished but another is still coming.
  const isWriting = candidates.some(({ status }) => status === 'streaming')
  // With a single model there is nothing to guess, so its name shows from the start.
  const isHidden = multiModel && !revealed
  // A version without a hint yields nothing to draw, rather than a translation key that ends in
  // undefined.
  const hintOf = ({ variationHint }: { variationHint?: string }) =>
    variationHint && t(`editor.gacha.${variationHint as VariationHint}`)
  const close = () => {
    // Whoever has compared them is told whose they were before they go.
    if (!isHidden || candidates.length === 0) return onClose()
    // This close leaves the panel open. Once the batch is revealed, isHidden is false and the next
    // close gets through to onClose.
    fork.stop()
    fork.reveal()
  }
  // The body has three cases: the text as soon as the active version has words; a working message
  // while it streams without any, or while there is neither a version nor a refusal; otherwise
  // nothing, and the footer tells of the refusal. In the footer, landedId is compared with
  // undefined first, because without an active version both sides of the second comparison would
  // be undefined and a success would show. The button to accept goes once any version has landed,
  // while the success message stands only beside the one that did.
  return (
    <ArtifactPage title={title} label={t('ai.assistant.fork.title')} language={language} onClose={close}>
      {isHidden && (
        <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
          {t('editor.gacha.multiModelHint')}
        </p>
      )}
      {batch && candidates.length > 0 && (
        <div className="sticky -top-5 z-1 mt-3 flex min-h-10 flex-wrap items-center gap-2 border-y border-(--color-border) bg-(--color-background-surface) py-1 text-(length:--text-supporting-size) text-(--color-text-secondary)">
          <VersionPager batch={batch} describe={hintOf} onSelect={(index) => fork.setActiveIndex(index)} />
          {active && hintOf(active)}
          <span className="grow" />
          {isHidden ? (
            <Button
              variant="ghost"
              size="sm"
              label={t('editor.gacha.reveal')}
              onClick={() => fork.reveal()}
            />
          ) : (
            <span>{active?.model?.modelId}</span>
          )}
        </div>
      )}
      {active?.error && (
        <StatusMessage tone="error" className="mt-5">
          {active.error}
        </StatusMessage>
      )}
      {active && hasWords(active) ? (
        <Prose text={active.text} language={language} />
      ) : (
        (active?.status === 'streaming' || (!active && !refusal)) && (
          <StatusMessage tone="working" className="mt-5">
            {t('editor.rewrite.buildingContext')}
          </StatusMessage>
        )
      )}
      <footer className="sticky -bottom-8 mt-5 -mb-8 flex flex-wrap items-center gap-2 border-t border-(--color-border) bg-(--color-background-surface) py-3">
        {refusal && (
          <StatusMessage tone="warning" className="basis-full">
            {t(`ai.assistant.fork.refused.${refusal}`)}
          </StatusMessage>
        )}
        {landedId !== undefined && landedId === active?.sessionId && (
          <StatusMessage tone="success" className="basis-full">
            {t('ai.assistant.fork.landed')}
          </StatusMessage>
        )}
        <span className="grow text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums">
          {active && hasWords(active) && lengthOf(localWordCount(active.text), language)}
        </span>
        {isWriting && (
          <Button
            variant="ghost"
            size="sm"
            icon={<Square className="size-3.5 fill-current" />}
            label={t('editor.rewrite.stop')}
            onClick={() => fork.stop()}
          />
        )}
        {active && landedId === undefined && (
          <Button
            variant="primary"
            label={t('editor.rewrite.accept')}
            // Half a chapter is none.
            isDisabled={active.status !== 'done' || active.isCutShort === true || isLanding}
            onClick={() => void selectFork(id)}
          />
        )}
      </footer>
    </ArtifactPage>
  )
}
