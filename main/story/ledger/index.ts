// The story ledger: what each chapter made so, and what holds at any of them.
export { inferPresentCharacters, listMentionedIds } from './present-characters.ts'
export {
  countEventAwareness,
  findAwarenessRecord,
  listChapterAwarenessRecords,
  listEventLinkAwareness,
  readEventAwarenessAtOrder,
  recordEventAwareness,
  retractEventAwareness,
} from './awareness.ts'
export { type Claim, getClaim, readVisibleClaimsAtOrder, upsertClaim } from './claims.ts'
export { registerAssetLedgerHandlers, registerKnowledgeHandlers } from './handlers.ts'
export {
  listCurrentRelationSummaries,
  listCurrentRelationSummariesForAsset,
  readBondsAtOrder,
  readInvolvementAtOrder,
  readRelationsAtOrder,
  readRelationsForAssetAtOrder,
  rebuildRelationProjection,
} from './relation-reads.ts'
export {
  recordRelationChange,
  retractRelationRef,
  reviseRelationByRef,
  reviseRelationChange,
} from './relations.ts'
export {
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
  readAssetStatesAtChapterEntry,
  readAssetStatesWithEnded,
  readCurrentAssetStates,
  rebuildStateProjection,
} from './state-reads.ts'
export {
  facetEverSet,
  listChapterStateDeltaRows,
  readProjectFacetVocabulary,
  recordStateDelta,
  retractStateDelta,
  reviseStateDelta,
} from './states.ts'
