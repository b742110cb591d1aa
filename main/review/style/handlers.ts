/*
 * Answers the four requests about an author's style decisions: list, mute, take back and record a
 * model pick. Each input passes a schema first and then goes to the matching function, inside a
 * read or a write on the database. The time is left to those functions, which use the system's
 * clock by default.
 */
import { z } from 'zod'
import { type LintRequests, STYLE_GENERATION_SURFACES } from '../../../shared/lint/index.ts'
import { answer } from '../../ipc/index.ts'
import { accessTo, type DatabaseAccessor } from '../../runtime/index.ts'
import {
  listStyleProfileEntries,
  recordModelPreference,
  revokeStyleProfileEntry,
  upsertSuppression,
} from './style-profile.ts'

/**
 * Used with satisfies, this makes the compiler reject a schema whose result no longer fits the
 * request, while the schema keeps its own exact type.
 */
type InputOf<K extends keyof LintRequests> = z.ZodType<LintRequests[K]['input']>

/**
 * Limits only the length. Blank values pass here and are refused, where they matter, after
 * trimming in the functions called.
 */
const id = z.string().max(200)
const scope = z.enum(['project', 'global'])
/**
 * Muting accepts just these two; a model pick has its own request, and only the list can ask for
 * all three kinds.
 */
const suppressionKinds = ['category_suppression', 'term_suppression'] as const

const listInput = z.object({
  scope,
  projectId: id.nullish(),
  kinds: z.array(z.enum([...suppressionKinds, 'model_preference'])).optional(),
  includeRevoked: z.boolean().optional(),
}) satisfies InputOf<'styleProfileList'>

const suppressInput = z.object({
  scope,
  projectId: id.nullish(),
  kind: z.enum(suppressionKinds),
  category: id,
  /** Some hints are about whole sentences. */
  term: z.string().max(500).nullish(),
  label: id.nullish(),
  source: z
    .object({
      chapterId: id,
      chapterTitle: z.string().max(1000),
      ruleId: id,
      quote: z.string().max(500),
      occurredAt: z.number(),
    })
    .nullish(),
}) satisfies InputOf<'styleProfileSuppress'>

/**
 * The time may be left out, and recordModelPreference then fills in its own.
 */
const pickInput = z.object({
  scope,
  projectId: id.nullish(),
  surface: z.enum(STYLE_GENERATION_SURFACES),
  providerId: id,
  modelId: z.string().max(500),
  pickedAt: z.number().optional(),
}) satisfies InputOf<'styleProfileRecordModelPick'>

export function registerStyleProfileHandlers(getDatabase: DatabaseAccessor): void {
  const { read, write } = accessTo(getDatabase)
  answer('styleProfileList', listInput, (query) => read((db) => listStyleProfileEntries(db, query)))
  answer('styleProfileSuppress', suppressInput, (input) => write((db) => upsertSuppression(db, input)))
  answer('styleProfileRevoke', z.object({ id }), (input) =>
    write((db) => revokeStyleProfileEntry(db, input.id)),
  )
  answer('styleProfileRecordModelPick', pickInput, (pick) => write((db) => recordModelPreference(db, pick)))
}
