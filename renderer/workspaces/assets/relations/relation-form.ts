/** What the author says of one relation. Its ends stay what they are once it is recorded. */
export interface RelationForm {
  sourceAssetId: string
  targetAssetId: string
  relationType: string
  /** The relation's name as the author reads it. */
  label: string
  description: string
  /** From which chapter on it holds; null since before the story. */
  anchorChapterId: string | null
  /** Whether the record was wrong or the relation has changed. */
  verb: 'revise' | 'record'
}
