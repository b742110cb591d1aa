/**
 * The contracts with the backend. A service has a folder named after its package; `npm run gen` writes its
 * code to `gen/`. Field numbers are given once and never used for anything else.
 */
export { ErrorInfoSchema } from './gen/google/rpc/error_details_pb.ts'
export { IdentityService, type Session, type User } from './gen/identity/v1/identity_pb.ts'
export { LLMGatewayService, ListModelsResponseSchema } from './gen/llm/v1/llm_pb.ts'
export {
  type MarketplaceSkill as MarketplaceSkillMessage,
  type MarketplaceSkillDetail as MarketplaceSkillDetailMessage,
  MarketplaceService,
  SkillTakedownReason,
} from './gen/marketplace/v1/marketplace_pb.ts'
export {
  MetadataFenceViolation_Kind,
  MetadataFenceViolationSchema,
  type MetadataOperation,
  MetadataOperationOutcome,
  MetadataService,
  type PushMetadataOperationsRequest,
  PushMetadataOperationsRequestSchema,
} from './gen/metadata/v1/metadata_pb.ts'
export {
  type BookCover as BookCoverMessage,
  type OfficialBook as OfficialBookMessage,
  type OfficialDesign as OfficialDesignMessage,
  OfficialDesignSchema,
  type OfficialPair as OfficialPairMessage,
  OfficialPairSchema,
  type PublishedRanking as PublishedRankingMessage,
  PublishedRankingSchema,
  RankingsService,
} from './gen/rankings/v1/rankings_pb.ts'
export {
  type CompactedSnapshotHeader,
  type PushCompactedSnapshotRequest,
  SyncFenceViolationSchema,
  SyncService,
} from './gen/sync/v1/sync_pb.ts'

/** Whose word the `reason` of an `ErrorInfo` is. */
export const BACKEND_ERROR_DOMAIN = 'larkspindle.backend'
/** Begins the message of a refusal, marked by an `ErrorInfo` of that domain, that was written for the author. */
export const AUTHOR_MESSAGE_PREFIX = 'QUILLVANE_AUTHOR_MESSAGE:'
