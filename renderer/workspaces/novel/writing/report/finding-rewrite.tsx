/*
 * Has the sentences around an issue written anew and puts the result into the chapter once the
 * author accepts it. `sentencesAround` widens the quote to whole sentences, `useFindingRewrite`
 * starts, discards and applies the rewrite, and `RewrittenFinding` shows its progress and text.
 * The batch lives in a store keyed by the issue, and the prose is read from the editor anew at
 * both start and acceptance, as it may change in between.
 */
import { Check, X } from 'lucide-react'
import { useState, useSyncExternalStore } from 'react'
import { placeIn, proseOf, type ProsePlace } from '../../../../../shared/document/index.ts'
import type { ConsistencyFinding } from '../../../../../shared/review/index.ts'
import { splitSentences } from '../../../../../shared/text/index.ts'
import {
  acceptRewrite,
  buildContextWindow,
  findPassage,
  findPassageAgain,
  fitVersion,
  type ProsePassage,
  rewriteOf,
  startRewrite,
} from '../../../../editor/index.ts'
import { Button } from '../../../../kit/index.ts'
import { hasWords, StatusMessage, useTranslation } from '../../../../shell/index.ts'
import type { ChapterIssues } from './chapter-issues.ts'

/** Whole sentences, so that the new ones read well; undefined when the author has changed the words. */
export function sentencesAround(prose: string, quote: string, place?: ProsePlace): ProsePassage | undefined {
  const start = findPassage(prose, quote, place)
  if (start < 0) return undefined
  const end = start + quote.length
  // Without an earlier line break `lastIndexOf` gives -1, and adding 1 yields the start of the
  // prose.
  const lineStart = prose.lastIndexOf('\n', start) + 1
  // Searched from the end of the quote, so a quote that runs over a line break gets its last line
  // in full.
  const lineEnd = prose.indexOf('\n', end)
  const line = prose.slice(lineStart, lineEnd < 0 ? undefined : lineEnd)
  // `lineStart` shifts the sentence positions to those of the whole prose, in which `start` and
  // `end` are counted. Sentences that merely touch the quote's edge do not count: in `Rain.
  // “Later,” said Wren.` the words `said Wren` cover 15 to 24, so `Rain.` is left out and the
  // sentence after it is taken.
  const touched = splitSentences(line, lineStart).filter((one) => one.start < end && one.end > start)
  // The result covers at least the quote itself, even if no sentence was found around it.
  const from = Math.min(start, touched[0]?.start ?? start)
  const to = Math.max(end, touched.at(-1)?.end ?? end)
  return { text: prose.slice(from, to), place: placeIn(prose, from, to) }
}

/** The sentences of an issue, written anew on its card. Both cards of an issue show the same. */
export function useFindingRewrite(
  finding: ConsistencyFinding,
  { editorRef }: ChapterIssues,
  place?: ProsePlace,
) {
  const { id, projectId, chapterId, quote, evidence, suggestion } = finding
  const rewrite = rewriteOf(`issue ${id}`)
  const batch = useSyncExternalStore(rewrite.subscribe, rewrite.getSnapshot)
  // Kept by the card that tried, unlike the batch, which comes from the shared store.
  const [isLost, setLost] = useState(false)
  return {
    batch,
    isLost,
    start: () => {
      const prose = proseOf(editorRef.current?.getPlainText() ?? '')
      const passage = sentencesAround(prose, quote, place)
      // Set on both outcomes, so a warning from an earlier attempt goes away once the words are
      // found.
      setLost(!passage)
      if (!passage) return
      // A missing note or suggestion is left out, without an empty line in its place.
      const instruction = [evidence?.note, suggestion].filter(Boolean).join('\n')
      const around = buildContextWindow(prose, passage.text, passage.place)
      const source = { passage, text: passage.text, operation: 'custom', instruction, ...around } as const
      // The promise is not awaited because progress reaches the card through the store's `batch`.
      void startRewrite({ projectId, chapterId }, source, { rewrite, isSingle: true })
    },
    cancel: () => rewrite.discard(),
    apply: async (): Promise<boolean> => {
      // The passage is looked up again, since the author may have written on while the model
      // worked. If it cannot be found or the editor does not accept the change, `land` returns
      // false.
      const hasLanded = await rewrite.acceptActive({
        land({ text }, { source }) {
          const prose = proseOf(editorRef.current?.getPlainText() ?? '')
          const passage = findPassageAgain(prose, source.passage, source)
          if (!passage) return false
          // `selectionText` holds the words found now, not those from the start, so that it
          // matches the place in the token.
          const replaced = { text: fitVersion(text, source), selectionText: passage.text }
          const token = { ...passage, chapterId }
          return acceptRewrite(editorRef.current, chapterId, { ...replaced, token }) === 'accepted'
        },
      })
      // The batch is dropped after success alone. Otherwise the new text stays on the card beside
      // the warning, and the author can try once more.
      if (hasLanded) rewrite.discard()
      setLost(!hasLanded)
      return hasLanded
    },
  }
}

interface RewrittenFindingProps {
  rewrite: ReturnType<typeof useFindingRewrite>
  language: string
  /** The new sentences stand in the chapter. */
  onApplied: () => void
}

/** What a model makes of the sentences, until the author takes it or does without. */
export function RewrittenFinding({ rewrite, language, onApplied }: RewrittenFindingProps) {
  const { t } = useTranslation()
  const { batch, isLost } = rewrite
  const version = batch?.candidates[0]
  // `||` rather than `??`, so an empty error on the version still lets the preflight error
  // through.
  const error = version?.error || batch?.preflightError
  // Empty until a first version exists, which, without an error, shows the working message instead
  // of a paragraph.
  const text = batch && version ? fitVersion(version.text, batch.source) : ''
  // Accepting waits for a version that is done and has words, so half-finished text cannot enter
  // the chapter. `onApplied` runs just when the text has landed; a failed attempt leaves the
  // issue's status as it was.
  return (
    <div className="mt-1 flex flex-col gap-2 rounded-(--radius-inner) bg-(--color-background-muted) p-3">
      {text && (
        <p
          lang={language}
          // It scrolls with the arrow keys.
          tabIndex={0}
          className="manuscript max-h-48 overflow-y-auto text-[15px] leading-6 wrap-anywhere whitespace-pre-wrap select-text"
        >
          {text}
        </p>
      )}
      {error ? (
        <StatusMessage tone="error">{error}</StatusMessage>
      ) : (
        !text && <StatusMessage tone="working">{t('editor.rewrite.buildingContext')}</StatusMessage>
      )}
      {isLost && <StatusMessage tone="warning">{t('editor.findings.gone')}</StatusMessage>}
      <div className="flex justify-end gap-1">
        <Button
          variant="ghost"
          size="sm"
          icon={X}
          label={t('editor.rewrite.discard')}
          onClick={rewrite.cancel}
        />
        <Button
          variant="primary"
          size="sm"
          icon={Check}
          label={t('editor.rewrite.accept')}
          isDisabled={version?.status !== 'done' || !hasWords(version)}
          onClick={() => void rewrite.apply().then((hasLanded) => hasLanded && onApplied())}
        />
      </div>
    </div>
  )
}
