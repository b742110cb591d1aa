/*
 * Stores what a model has marked in a chapter and works out where it stands. Proposed beats are
 * first matched against the paragraphs, so that only quotes that were found get recorded. They are
 * read back by chapter, prose hash and prompt version, and their position in the chapter is worked
 * out anew from the paragraphs each time instead of being stored.
 */
import { isRecord, parsedList } from '../../../shared/json.ts'
import { BEAT_TYPES, type ChapterBeat, type PlacedBeat } from '../../../shared/review/index.ts'
import { cutText } from '../../../shared/text/index.ts'
import { BEAT_PROMPT_VERSION } from '../../prompts/index.ts'
import { type Connection, type Env, noteChange, statement, systemEnv } from '../../runtime/index.ts'
import { AnchorText, findPassage } from '../../tools/index.ts'

// What a model has said of the passages of a chapter. It belongs to one text and never changes.

const MAX_BEATS_PER_CHAPTER = 12
const MAX_BEAT_NOTE_CHARS = 120
const KEEP_BEAT_ANNOTATIONS_PER_CHAPTER = 5

/**
 * A reader that leaves out promptVersion gets BEAT_PROMPT_VERSION; whoever records must name it.
 */
export interface BeatKey {
  chapterId: string
  proseHash: string
  promptVersion?: string
}

interface BeatAnnotation {
  beats: ChapterBeat[]
  model: { providerId: string; modelId: string } | null
}

export function readBeatAnnotation(
  connection: Connection,
  { chapterId, proseHash, promptVersion = BEAT_PROMPT_VERSION }: BeatKey,
): BeatAnnotation | null {
  const row = statement(
    connection,
    `SELECT beats_json AS beats, provider_id AS providerId, model_id AS modelId
     FROM chapter_beat_annotations WHERE chapter_id = ? AND prose_hash = ? AND prompt_version = ?`,
  ).get(chapterId, proseHash, promptVersion) as
    | { beats: string; providerId: string | null; modelId: string | null }
    | undefined
  if (!row) return null
  const { providerId, modelId } = row
  // Stored entries with an unknown type or without a quote are dropped one by one, and the rest
  // stay. The paragraph index is not looked at here; placeBeatsInChapter copes with one that fits
  // no paragraph.
  const beats = parsedList(row.beats).filter(
    (beat): beat is ChapterBeat =>
      isRecord(beat) && BEAT_TYPES.includes(beat.type as never) && typeof beat.quote === 'string',
  )
  return { beats, model: providerId && modelId ? { providerId, modelId } : null }
}

/** Whether there are beats of an earlier text. */
export const hasOtherBeatAnnotation = (
  connection: Connection,
  { chapterId, proseHash, promptVersion = BEAT_PROMPT_VERSION }: BeatKey,
): boolean =>
  statement(
    connection,
    `SELECT 1 FROM chapter_beat_annotations
     WHERE chapter_id = ? AND (prose_hash <> ? OR prompt_version <> ?) LIMIT 1`,
  ).get(chapterId, proseHash, promptVersion) !== undefined

/** The first annotation of a text stays. */
export function recordBeatAnnotation(
  connection: Connection,
  {
    projectId,
    chapterId,
    proseHash,
    promptVersion,
    beats,
    model,
    estimatedPromptTokens,
  }: Required<BeatKey> & {
    projectId: string
    beats: readonly ChapterBeat[]
    model: { providerId: string; modelId: string }
    estimatedPromptTokens: number
  },
  env: Env = systemEnv,
): void {
  // An insert that collides with a row already there is skipped without an error, and the pruning
  // and the note below still run.
  statement(
    connection,
    `INSERT INTO chapter_beat_annotations (
       id, chapter_id, prose_hash, prompt_version, beats_json, provider_id, model_id, estimated_prompt_tokens,
       created_at
     ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`,
  ).run(
    env.uuid(),
    chapterId,
    proseHash,
    promptVersion,
    JSON.stringify(beats),
    model.providerId,
    model.modelId,
    estimatedPromptTokens,
    env.now(),
  )
  // The limit of five holds for the chapter as a whole, over all its texts and prompt versions,
  // and rowid decides between equal times. A sixth annotation pushes out the oldest; if the author
  // goes back to that text, it has to be annotated again.
  statement(
    connection,
    `DELETE FROM chapter_beat_annotations WHERE chapter_id = @chapterId AND id NOT IN (
       SELECT id FROM chapter_beat_annotations WHERE chapter_id = @chapterId
       ORDER BY created_at DESC, rowid DESC LIMIT ${KEEP_BEAT_ANNOTATIONS_PER_CHAPTER}
     )`,
  ).run({ chapterId })
  noteChange(connection, projectId, 'findings')
}

/** Those that stand in the paragraph that they name, in its own words. */
export function placeProposedBeats(
  beats: readonly ChapterBeat[],
  paragraphs: readonly string[],
): ChapterBeat[] {
  const placed = new Map<string, ChapterBeat>()
  for (const { type, paragraphIndex, quote: given, note } of beats) {
    // Only beats that were placed count towards the twelve; a quote that was not found uses up no
    // room.
    if (placed.size === MAX_BEATS_PER_CHAPTER) break
    // The index comes from the model: -1 or one past the end finds no paragraph, and the beat is
    // skipped.
    const paragraph = paragraphs[paragraphIndex]
    const found = paragraph && findPassage(new AnchorText(paragraph), given.trim())
    if (!found) continue
    // Cut from the paragraph and not copied from the model, so the kept quote is a piece of the
    // text letter by letter.
    const quote = paragraph.slice(found.start, found.end)
    const key = [type, paragraphIndex, quote].join('\0')
    // Of a beat that is named again the first note holds.
    if (placed.has(key)) continue
    placed.set(key, { type, paragraphIndex, quote, note: cutText(note.trim(), MAX_BEAT_NOTE_CHARS) })
  }
  // A map keeps the order of insertion, so the beats come out as the model named them, not by
  // their place in the chapter.
  return [...placed.values()]
}

/** Where each beat stands in the chapter: at the middle of its paragraph. */
export function placeBeatsInChapter(
  beats: readonly ChapterBeat[],
  paragraphs: readonly string[],
): PlacedBeat[] {
  // Running sums of the paragraph lengths, without the line breaks. Lengths of 100, 300 and 100
  // give 100, 400 and 500, and a beat in the second paragraph stands at (400 - 150) / 500 = 0.5.
  const ends: number[] = []
  for (const { length } of paragraphs) ends.push((ends.at(-1) ?? 0) + length)
  const total = ends.at(-1) ?? 0
  return beats.map((beat) => {
    const paragraph = paragraphs[beat.paragraphIndex]
    // A beat whose paragraph is missing or empty is kept, with null for its position.
    const positionRatio =
      paragraph && total > 0 ? (ends[beat.paragraphIndex]! - paragraph.length / 2) / total : null
    return { ...beat, positionRatio }
  })
}
