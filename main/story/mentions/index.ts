// Where chapters speak of the story's assets: what a text names, and what is linked to it.
export { listAssetNames } from './asset-names.ts'
export { registerMentionHandlers } from './handlers.ts'
export { matchAssetsForText } from './match-text.ts'
export {
  createAssetMention,
  listMentionedAssetsForChapter,
  reconcileChapterAssetMentions,
  resolveMentionableAssets,
} from './mentions.ts'
