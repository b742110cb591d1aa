// Models: the author's own providers and their keys, and the one way in which a model is asked.

import type { NovelTextStreamInput } from './stream/types.ts'

export { gatewayModelIdOf } from './gateway/providers.ts'
export { resolveModelCapabilities } from './providers/capabilities.ts'
export { sealKeysWith } from './providers/keys.ts'
export {
  getModelProviderCredential,
  listModelProviders,
  type ModelProviderCredential,
  rememberModelSize,
  requireUsableCredential,
} from './providers/repository.ts'
export {
  resolveAsideCredential,
  resolveAsideModel,
  resolveWorkloadCredential,
} from './providers/selection.ts'
export * from './estimate.ts'
export { modelFailureForPages } from './failure-for-pages.ts'
export { cancelGenerationStream, startGenerationStream } from './generation-streams.ts'
export { DEFAULT_STREAM_ADMISSION, MAX_REQUEST_PICTURE_BYTES, MAX_REQUEST_PICTURES } from './limits.ts'
export type { DeclaredCall, ModelMessage, NovelTextStreamInput, NovelTextUsage } from './stream/types.ts'
export { withoutThoughts } from './stream/thoughts.ts'
export { modelsSubsystem } from './subsystem.ts'
export { waitForNetwork } from './transport/line.ts'
export { retryBackoffDelay } from './transport/backoff.ts'
export { fieldsOf } from './transport/long-body.ts'
export { ModelRunError, StreamAdmissionError } from './transport/failure.ts'

/** Loads the agent framework and the client with the first call: no start should pay for them. */
export async function streamNovelText(input: NovelTextStreamInput): Promise<string> {
  const runtime = await import('./stream/stream-text.ts')
  return runtime.streamNovelText(input)
}
export { generateStructuredNovelOutput } from './structured/structured-output.ts'
