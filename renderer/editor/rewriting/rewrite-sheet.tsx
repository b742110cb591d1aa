/*
 * Draws one rewrite from the batch snapshot that its controller publishes: the active version as
 * text, then errors and the caller's notice, then pager and model, then the buttons. Paging,
 * revealing and stopping go straight to the `rewrite` controller, while accepting, discarding,
 * iterating, regenerating and leaving the preferred model are handed to callbacks of the parent.
 * What is on offer hangs on two separate questions: whether the shown version has ended, and
 * whether the batch still writes. The wish being typed is the one piece of state kept here, in
 * `Iteration`.
 */
import { RotateCw, Square } from 'lucide-react'
import { type KeyboardEvent, memo, type ReactNode, useState, useSyncExternalStore } from 'react'
import type { VariationHint } from '../../../shared/rewriting/index.ts'
import { Button, isImeKeyEvent, Kbd, TextInput } from '../../kit/index.ts'
import {
  type CandidateBatch,
  cn,
  CopyButton,
  formatChord,
  hasWords,
  StatusMessage,
  useTranslation,
  VersionPager,
} from '../../shell/index.ts'
import { editorTypography } from '../prose/typography.ts'
import type { Rewrite } from './rewrites.ts'
import { fitVersion } from './version-text.ts'

export interface ProseLook {
  language: string
  fontFamily: string
  fontSize: string
}

interface RewriteSheetProps {
  rewrite: Rewrite
  look: ProseLook
  /** Something that the author has to know before they can go on. */
  notice: ReactNode
  /**
   * Declared without a text: whoever handles it has to take the active version from the rewrite.
   */
  onAccept: () => void
  onDiscard: () => void
  /**
   * Gets the wish trimmed; a blank one never arrives here.
   */
  onIterate: (instruction: string) => void
  onRegenerate: () => void
  onUseDefaultModel: () => void
}

/** Somebody still writes, or is about to. */
export const isBeingWritten = ({ candidates, preflightError }: CandidateBatch): boolean =>
  candidates.length === 0 ? !preflightError : candidates.some(({ status }) => status === 'streaming')

/** The versions of a passage, one at a time, in the measure of the prose. */
export function RewriteSheet({ rewrite, look, notice, ...actions }: RewriteSheetProps) {
  const { t } = useTranslation()
  // Both are handed over as bare functions, so they must work without `this`, and the snapshot has
  // to stay the same object until something changes.
  const batch = useSyncExternalStore(rewrite.subscribe, rewrite.getSnapshot)
  if (!batch) return null
  const { candidates, activeIndex, multiModel, revealed, modelSource, source } = batch
  // Undefined between `beginBatch`, which starts with no candidates, and `launch`, so everything
  // below has to bear a missing version.
  const active = candidates[activeIndex]
  const isWriting = isBeingWritten(batch)
  // About the shown version alone, where `isWriting` asks about the whole batch. With the first of
  // two versions done and the second streaming both are true: the first can be accepted while the
  // stop button is still there.
  const isWritten = active !== undefined && active.status !== 'streaming'
  // Fitted before it is shown, so the copy button hands out the same indents and breaks that the
  // author sees.
  const text = active ? fitVersion(active.text, source) : ''
  const error = active?.error || batch.preflightError
  // A single failed version is told by its own error. When three of three fail, the count of 3
  // stands above the error of the active one.
  const hasNone = candidates.length > 1 && candidates.every(({ status }) => status === 'error')
  const hintOf = ({ variationHint }: { variationHint?: string }) =>
    variationHint && t(`editor.gacha.${variationHint as VariationHint}`)
  const hint = active && hintOf(active)
  // While a mixed batch is unrevealed its model stays unnamed, so versions are compared without
  // knowing who wrote them.
  const model = !multiModel || revealed ? active?.model?.modelId : undefined
  const isPicked = modelSource === 'preference'
  return (
    <>
      <VersionText text={text} look={look} isGrowing={!isWritten && isWriting} />
      {(error || hasNone) && (
        <StatusMessage tone="error">
          {hasNone && (
            <span className="block">{t('editor.gacha.allFailed', { count: candidates.length })}</span>
          )}
          {error}
        </StatusMessage>
      )}
      {notice}
      <div className="flex min-h-7 flex-wrap items-center gap-2 text-(length:--text-supporting-size) text-(--color-text-secondary)">
        {candidates.length > 1 && (
          <VersionPager batch={batch} describe={hintOf} onSelect={(index) => rewrite.setActiveIndex(index)} />
        )}
        {hint}
        <span className="grow" />
        {multiModel && !revealed && !isWriting && (
          <Button
            variant="ghost"
            size="sm"
            label={t('editor.gacha.reveal')}
            onClick={() => rewrite.reveal()}
          />
        )}
        {model && (isPicked ? t('editor.gacha.modelFromPreference', { model }) : model)}
        {isPicked && !isWriting && (
          <Button
            variant="ghost"
            size="sm"
            label={t('editor.gacha.switchToDefault')}
            onClick={actions.onUseDefaultModel}
          />
        )}
      </div>
      <footer className="flex items-center gap-0.5">
        {isWritten ? <Iteration onIterate={actions.onIterate} /> : <span className="grow" />}
        {isWriting && (
          <Button
            variant="ghost"
            size="sm"
            icon={<Square className="size-3.5 fill-current" />}
            isIconOnly
            label={t('editor.rewrite.stop')}
            onClick={() => rewrite.stop()}
          />
        )}
        {isWritten && (candidates.length > 1 || error) && (
          <Button
            variant="ghost"
            size="sm"
            icon={RotateCw}
            isIconOnly
            label={t('editor.gacha.regenerate')}
            onClick={actions.onRegenerate}
          />
        )}
        {isWritten && <CopyButton text={text} isIconOnly />}
        <Button
          variant="ghost"
          size="sm"
          label={t('editor.rewrite.discard')}
          endContent={!isWriting && <Kbd keys="Escape" />}
          onClick={actions.onDiscard}
        />
        {active?.status === 'done' && (
          <Button
            variant="primary"
            size="sm"
            label={t('editor.rewrite.accept')}
            endContent={<span className="font-normal opacity-80">{formatChord('Mod+Enter')}</span>}
            isDisabled={!hasWords(active)}
            className="ms-1"
            onClick={actions.onAccept}
          />
        )}
      </footer>
    </>
  )
}

interface VersionTextProps {
  text: string
  look: ProseLook
  isGrowing: boolean
}

function VersionText({ text, look: { language, fontFamily, fontSize }, isGrowing }: VersionTextProps) {
  const { t } = useTranslation()
  // Without text there is either a wait to explain or, once nothing more is coming, nothing to
  // draw: the error message beneath speaks for itself.
  if (text === '') {
    return isGrowing ? (
      <p className="text-(--color-text-secondary)">{t('editor.rewrite.buildingContext')}</p>
    ) : null
  }
  const { style, className } = editorTypography(fontFamily, fontSize)
  return (
    <div
      lang={language}
      style={style}
      className={cn('max-h-[40vh] overflow-y-auto select-text [text-spacing-trim:normal]', className)}
    >
      {text.split('\n').map((line, index) => (
        <Line key={index} text={line} />
      ))}
    </div>
  )
}

/** While a long text grows, only its last line is set anew. */
const Line = memo(function Line({ text }: { text: string }) {
  // An empty line would collapse without the minimum height of one line, and `pre-wrap` keeps the
  // indent that `fitVersion` puts after each break.
  return (
    <p className="min-h-[1lh] [font-size:inherit] [line-height:inherit] wrap-anywhere whitespace-pre-wrap">
      {text}
    </p>
  )
})

function Iteration({ onIterate }: { onIterate: (instruction: string) => void }) {
  const { t } = useTranslation()
  // Lives as long as the field is mounted: when the shown version is one that still streams, the
  // field gives way to a spacer and the wish is gone.
  const [wish, setWish] = useState('')
  const handleKeyDown = (event: KeyboardEvent) => {
    // Enter with Ctrl or Meta travels on, because Mod+Enter is the chord shown for accepting, and
    // an Enter that belongs to an input method must not send a half-composed wish.
    if (event.key !== 'Enter' || event.ctrlKey || event.metaKey || isImeKeyEvent(event)) return
    event.preventDefault()
    event.stopPropagation()
    // A blank wish sends nothing, though its Enter has been consumed by now.
    if (wish.trim()) onIterate(wish.trim())
  }
  return (
    <TextInput
      size="sm"
      label={t('editor.rewrite.iterate')}
      isLabelHidden
      placeholder={t('editor.rewrite.iterate')}
      value={wish}
      onChange={setWish}
      onKeyDown={handleKeyDown}
      className="me-1 min-w-0 grow"
    />
  )
}
