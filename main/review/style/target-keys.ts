import { createHash } from 'node:crypto'
import { normalizeSuppressedTerm } from '../../../shared/lint/engine/index.ts'
import type { StyleGenerationSurface, StyleScope, SuppressionInput } from '../../../shared/lint/index.ts'

// What an entry is about decides its id, so that two devices which mute the same phrase write the same row. These rules can
// never change.

/** Stands in the column that names the category of a hint. */
export const MODEL_PREFERENCE_CATEGORY = 'model.preference'

/** Of a muted term everything behind the last "|" is the term, which has none itself. */
export const styleProfileTargetKey = (
  input: Pick<SuppressionInput, 'scope' | 'projectId' | 'kind' | 'category' | 'term'>,
): string =>
  [
    input.scope,
    input.projectId ?? '',
    input.kind,
    input.category,
    input.kind === 'term_suppression' ? normalizeSuppressedTerm(input.term ?? '') : '',
  ].join('|')

export const modelPreferenceTargetKey = (
  scope: StyleScope,
  projectId: string | null,
  surface: StyleGenerationSurface,
): string => [scope, projectId ?? '', 'model_preference', surface].join('|')

export const styleProfileEntryId = (targetKey: string): string =>
  createHash('sha256').update(`style_profile_entries\n${targetKey}`).digest('hex').slice(0, 32)
