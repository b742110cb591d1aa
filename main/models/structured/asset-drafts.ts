/*
 * Turns an author's words into drafts of story assets, either several from a description or one
 * from a passage. Both ways trim the input and refuse it when blank, read a credential from the
 * database, ask a model for an object that fits a zod schema, and pass the result through
 * `shapeDraft`. The schemas refuse what cannot be mended, such as a blank name, while `shapeDraft`
 * only shortens and tidies. The database is read before the model is asked, and nothing here
 * writes to it.
 */
import { z } from 'zod'
import {
  ASSET_IMPORTANCES,
  ASSET_TYPE_LABELS as CHINESE_TYPE_LABELS,
  ASSET_TYPES,
  type AssetDraft,
  type AssetType,
} from '../../../shared/story/index.ts'
import { cutText } from '../../../shared/text/index.ts'
import { AuthorIpcError } from '../../ipc/index.ts'
import {
  ASSET_DRAFTS,
  ASSET_TYPE_LABELS,
  DRAFT_FROM_PASSAGE,
  EXISTING_ASSETS,
  fillCopy,
} from '../../prompts/index.ts'
import { assistantRuntimeLanguage, type LocalDatabase } from '../../runtime/index.ts'
import { listImportantAssets } from '../../story/index.ts'
import { requireUsableCredential } from '../providers/repository.ts'
import { resolveWorkloadCredential } from '../providers/selection.ts'
import { generateStructuredNovelOutput } from './structured-output.ts'

/**
 * These lengths are not in the schemas, so a model that writes too much has its text cut instead
 * of its whole answer refused: a name of 100 letters becomes one of 80.
 */
const MAX_NAME = 80
const MAX_SETTING = 1000
const MAX_TAG = 24
const MAX_PASSAGE = 3000
/** Of what the novel has already; more would cost more than a repetition. */
const NAMED_ASSETS = 300

/** Whatever passes here can be created as it is: blank names and other importances are refused there. */
const draftFields = {
  name: z.string().regex(/\S/),
  coreSetting: z.string(),
  tags: z.array(z.string()).default([]),
  importance: z.literal(ASSET_IMPORTANCES),
}
/**
 * Has no type, since the caller has already chosen it; `generationSchema` wants one from the model
 * for each asset.
 */
export const extractionSchema = z.object(draftFields)
const generationSchema = z.object({
  assets: z.array(z.object({ type: z.enum(ASSET_TYPES), ...draftFields })),
})

/** Proposes what the author has described. Nothing is stored: the page lets the author choose and change. */
export async function generateAssetDrafts(
  database: LocalDatabase,
  input: { prompt: string; projectId?: string; language: string },
): Promise<{ assets: AssetDraft[] }> {
  const prompt = input.prompt.trim()
  if (!prompt) throw new AuthorIpcError('VALIDATION_FAILED', '提示词不能为空。')
  const language = assistantRuntimeLanguage(input.language)
  const { credential, known } = database.read((db) => ({
    credential: requireUsableCredential(resolveWorkloadCredential(db, 'daily_driver')),
    known: input.projectId ? listImportantAssets(db, input.projectId, { limit: NAMED_ASSETS }) : [],
  }))
  const copy = EXISTING_ASSETS[language]
  const labels = language === 'zh-CN' ? CHINESE_TYPE_LABELS : ASSET_TYPE_LABELS
  const names = known.map(({ name, type }) => fillCopy(copy.item, { name, type: labels[type] }))
  // Stays empty when no assets are known, so that the prompt does not announce a list with nothing
  // in it.
  const existing = names.length > 0 ? fillCopy(copy.list, { assets: names.join(copy.separator) }) : ''
  const { assets } = await generateStructuredNovelOutput({
    credential,
    messages: [
      { role: 'system', content: ASSET_DRAFTS[language] + existing },
      { role: 'user', content: prompt },
    ],
    outputSchema: generationSchema,
  })
  return { assets: assets.map(shapeDraft) }
}

/** Makes one draft of what a passage says. */
export async function extractAssetDraftFromText(
  database: LocalDatabase,
  input: { text: string; assetType: AssetType; userInstruction?: string },
): Promise<AssetDraft> {
  const text = input.text.trim()
  if (!text) throw new Error('Selected text is required.')
  const credential = database.read((db) => requireUsableCredential(resolveWorkloadCredential(db, 'easy')))
  const { system, task, rule, instruction, passage } = DRAFT_FROM_PASSAGE
  // An instruction of nothing but spaces becomes an empty string, which `filter(Boolean)` drops
  // below just as it drops a missing one.
  const wish = input.userInstruction?.trim()
  const asked = [
    fillCopy(task, { type: ASSET_TYPE_LABELS[input.assetType] }),
    rule,
    wish && fillCopy(instruction, { instruction: wish }),
    fillCopy(passage, { text: cutText(text, MAX_PASSAGE) }),
  ]
  const draft = await generateStructuredNovelOutput({
    credential,
    messages: [
      { role: 'system', content: system },
      { role: 'user', content: asked.filter(Boolean).join('\n\n') },
    ],
    outputSchema: extractionSchema,
  })
  // `shapeDraft` lets up to 12 tags through; a draft from a passage keeps the first 8 of them.
  const { tags, ...shaped } = shapeDraft({ ...draft, type: input.assetType })
  return { ...shaped, tags: tags.slice(0, 8) }
}

const shapeDraft = ({ type, name, coreSetting, tags, importance }: AssetDraft): AssetDraft => ({
  type,
  name: cutText(name.trim(), MAX_NAME),
  coreSetting: cutText(coreSetting, MAX_SETTING),
  tags: normalizeDraftTags(tags),
  importance,
})

/** Of tags that differ in their case only, the first one stays. */
export function normalizeDraftTags(tags: readonly string[]): string[] {
  // A map keeps the order of insertion, so the tags stay in the order they came in. Each is cut
  // before its key is made: two long tags that are the same once cut count as one. Of ' Sea ',
  // 'sea' and '' only 'Sea' is left.
  const shown = new Map<string, string>()
  for (const tag of tags) {
    const text = cutText(tag.trim(), MAX_TAG)
    const key = text.toLowerCase()
    if (text && !shown.has(key)) shown.set(key, text)
  }
  return [...shown.values()].slice(0, 12)
}
