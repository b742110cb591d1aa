/**
 * The contracts with the backend. A service has a folder named after its package; `npm run gen` writes its
 * code to `gen/`. Field numbers are given once and never used for anything else.
 */
export {
  IdentityService,
  type AccountSummary,
  type LinkedIdentity,
  type Session,
  type User,
} from './gen/identity/v1/identity_pb.ts'
export { LLMGatewayService, type ListModelsResponse, ListModelsResponseSchema } from './gen/llm/v1/llm_pb.ts'
