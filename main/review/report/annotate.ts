/*
 * Has a model mark the beats of a chapter and keeps the answer. A chapter that is long enough is
 * first looked up under its prose hash and prompt version; only if nothing is stored is the model
 * asked, its quotes placed in the paragraphs and the result recorded. Failures of the model or of
 * storing come back as refusals, not as exceptions. A map of running requests and one abort
 * controller are shared by all calls.
 */
import { z } from 'zod'
import { splitParagraphs } from '../../../shared/lint/index.ts'
import { BEAT_TYPES, type BeatAnnotationOutcome, type BeatRefusal } from '../../../shared/review/index.ts'
import {
  estimateTokensFromText,
  generateStructuredNovelOutput,
  ModelRunError,
  resolveAsideCredential,
} from '../../models/index.ts'
import { hashChapterContent } from '../../novel/index.ts'
import {
  BEAT_PROMPT,
  beatPromptVersionForLanguage,
  beatSystemPromptForLanguage,
  fillCopy,
} from '../../prompts/index.ts'
import { type LocalDatabase, logErrorMetadata } from '../../runtime/index.ts'
import { failureCodeOf } from '../consistency/index.ts'
import { placeProposedBeats, readBeatAnnotation, recordBeatAnnotation } from './beats.ts'
import { readChapterProse, type ReportedChapter } from './prose.ts'

/** Less holds no beats that its author would not see at once. */
export const MIN_ANNOTATABLE_CHARS = 300

/** One bad entry would otherwise cost the whole answer. */
const rawBeat = z
  .object({
    type: z.enum(BEAT_TYPES),
    paragraphIndex: z.int(),
    quote: z.string(),
    note: z.string().catch(''),
  })
  .nullable()
  .catch(null)
/**
 * The list itself must be there, or the answer fails as a whole. A bad entry in it turns into null
 * and is filtered out later, while a bad note only becomes empty and does not cost the beat.
 */
const chapterBeatPayloadSchema = z.object({ beats: z.array(rawBeat) })

/** What a model reads to find the beats of a chapter, and how much that is. */
export function buildBeatAnnotationRequest({
  title,
  text,
  language,
}: Pick<ReportedChapter, 'title' | 'text' | 'language'>) {
  const paragraphs = splitParagraphs(text).map((paragraph) => paragraph.text)
  // The number in front counts from 0 and comes back from the model as paragraphIndex. That is why
  // the same paragraphs array is returned as well: the beats must be placed in exactly the list
  // that was numbered here.
  const body = paragraphs.map((paragraph, index) => `[${index}] ${paragraph}`).join('\n')
  const systemPrompt = beatSystemPromptForLanguage(language)
  const userPrompt = fillCopy(BEAT_PROMPT[language], { title, body })
  const estimatedTokens = estimateTokensFromText(systemPrompt) + estimateTokensFromText(userPrompt)
  return { paragraphs, systemPrompt, userPrompt, estimatedTokens }
}

/**
 * An edit of the prose or another prompt version gives another key, so an annotation is not taken
 * for one of a different text.
 */
export const beatKeyOf = ({ chapterId, text, language }: ReportedChapter) => ({
  chapterId,
  proseHash: hashChapterContent(text),
  promptVersion: beatPromptVersionForLanguage(language),
})

const refused = (reason: BeatRefusal, failureReason: string | null = null): BeatAnnotationOutcome => ({
  status: 'refused',
  reason,
  failureReason,
})

/** By text: whoever asks twice gets one answer. */
const running = new Map<string, Promise<BeatAnnotationOutcome>>()
let ending = new AbortController()

/** The account is about to be left. */
export function abortBeatAnnotations(): void {
  ending.abort()
  // An aborted signal stays aborted, so without a new controller each later request would end at
  // once.
  ending = new AbortController()
}

/** Lets a model mark the beats of a chapter, unless that was done for this very text. */
export async function annotateChapterBeats(
  database: LocalDatabase,
  chapterId: string,
): Promise<BeatAnnotationOutcome> {
  const chapter = await readChapterProse(database, chapterId)
  if (chapter.text.trim().length < MIN_ANNOTATABLE_CHARS) return refused('too_short')
  const key = beatKeyOf(chapter)
  const known = database.read((db) => readBeatAnnotation(db, key))
  const { proseHash } = key
  if (known) return { status: 'ok', fromCache: true, beatCount: known.beats.length, proseHash }
  const name = Object.values(key).join(' ')
  // Nothing is awaited between the look into the map and the entry below, so two callers with the
  // same text cannot both start a run. The entry goes when the run settles, however it ends; a
  // later call then finds the stored beats or tries again.
  const outcome =
    running.get(name) ?? runAnnotation(database, chapter, key).finally(() => running.delete(name))
  running.set(name, outcome)
  return outcome
}

async function runAnnotation(
  database: LocalDatabase,
  chapter: ReportedChapter,
  key: ReturnType<typeof beatKeyOf>,
): Promise<BeatAnnotationOutcome> {
  const { paragraphs, systemPrompt, userPrompt, estimatedTokens } = buildBeatAnnotationRequest(chapter)
  const credential = database.read((db) => resolveAsideCredential(db, null))
  if (!credential) return refused('no_model_provider')
  const { apiKey, provider, modelId } = credential
  if (!apiKey) return refused('missing_credential')
  // Taken before the wait, since abortBeatAnnotations puts a new controller in place. The catch
  // below must ask the signal that this run began with.
  const { signal } = ending
  let beats
  try {
    const answer = await generateStructuredNovelOutput({
      credential: { ...credential, apiKey },
      messages: [
        { role: 'system', content: systemPrompt },
        { role: 'user', content: userPrompt },
      ],
      outputSchema: chapterBeatPayloadSchema,
      abortController: { signal },
    })
    const proposed = answer.beats.filter((beat) => beat !== null)
    beats = placeProposedBeats(proposed, paragraphs)
    // An empty list is a valid answer and is stored with 0 beats. If the model named three and
    // none could be placed, that is a failure and must not be kept as a chapter without beats. If
    // one of the three fits, the other two are dropped in silence.
    if (answer.beats.length > 0 && beats.length === 0)
      throw new ModelRunError('unusable_answer', 'Nothing of what the model quotes stands in the chapter.')
  } catch (error) {
    // Whoever leaves in the meantime reads no answer.
    return refused('model_failed', signal.aborted ? null : failureCodeOf(error))
  }
  // Storing has a try of its own, so that its failure is told as persist_failed and not blamed on
  // the model. The beats are then lost, and the next request asks the model again.
  try {
    const model = { providerId: provider.id, modelId }
    const annotation = {
      ...key,
      projectId: chapter.projectId,
      beats,
      model,
      estimatedPromptTokens: estimatedTokens,
    }
    await database.writeTransaction((db) => recordBeatAnnotation(db, annotation))
  } catch (error) {
    logErrorMetadata('[review] The beats of a chapter could not be kept', error, {
      ids: { chapter: chapter.chapterId },
    })
    return refused('persist_failed')
  }
  return { status: 'ok', fromCache: false, beatCount: beats.length, proseHash: key.proseHash }
}
