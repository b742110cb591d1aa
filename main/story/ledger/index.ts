// The story ledger: what each chapter made so, and what holds at any of them.
export { inferPresentCharacters, listMentionedIds, type PresentCharacter } from './present-characters.ts'
export {
  type AwarenessFilter,
  countEventAwareness,
  type EventAwarenessChange,
  findAwarenessRecord,
  type FoldedEventAwareness,
  listChapterAwarenessRecords,
  listEventLinkAwareness,
  readEventAwarenessAtOrder,
  recordEventAwareness,
  retractEventAwareness,
} from './awareness.ts'
export { type Claim, getClaim, isClaimStance, readVisibleClaimsAtOrder, upsertClaim } from './claims.ts'
export { registerAssetLedgerHandlers, registerKnowledgeHandlers } from './handlers.ts'
export {
  type HoldingRelation,
  listCurrentRelationSummaries,
  listCurrentRelationSummariesForAsset,
  readInvolvementAtOrder,
  readRelationsAtOrder,
  readRelationsForAssetAtOrder,
  rebuildRelationProjection,
} from './relation-reads.ts'
export {
  recordRelationChange,
  type RecordRelationChange,
  retractRelationRef,
  reviseRelationByRef,
  reviseRelationChange,
} from './relations.ts'
export {
  type ClaimFilter,
  type ClaimStanceChange,
  foldCharacterClaims,
  type FoldedClaimStance,
  listChapterClaimStances,
  readCharacterClaimsAtOrder,
  recordClaimStance,
  retractClaimStance,
} from './stances.ts'
export {
  applyAuthorAssetStateEdits,
  readAssetStateProjection,
  reviseStateDeltaByFacet,
} from './state-edits.ts'
export {
  type AssetState,
  readAssetStatesAtChapterEntry,
  readCurrentAssetStates,
  rebuildStateProjection,
  type StateKey,
} from './state-reads.ts'
export {
  facetEverSet,
  listChapterStateDeltaRows,
  readProjectFacetVocabulary,
  recordStateDelta,
  retractStateDelta,
  reviseStateDelta,
  type StateDelta,
} from './states.ts'
