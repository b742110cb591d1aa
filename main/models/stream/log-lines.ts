/*
 * Turns a caller and its RequestWatch into the ids and numbers of a log entry, through logAnswer
 * for an answer and logFailure for an error.
 */
import { describeErrorMetadata, logErrorMetadata, logMetadata } from '../../runtime/index.ts'
import type { RequestWatch } from '../transport/exchange.ts'
import type { NovelTextStreamInput, NovelTextUsage } from './types.ts'

// Each request to a model leaves one line in the log: whose it was, what it took, and how it ended.

type Caller = Pick<NovelTextStreamInput, 'credential' | 'gatewayContext' | 'isRepeatedByCaller'>

const idsOf = ({ credential, gatewayContext }: Caller) => ({
  run: gatewayContext?.operationId,
  provider: credential.provider.id,
  model: credential.modelId,
})

/**
 * While leftAt is unset, that empty value is passed on instead of a duration.
 */
const msOf = ({ leftAt }: RequestWatch) => leftAt && Date.now() - leftAt

export function logAnswer(
  caller: Caller,
  watch: RequestWatch,
  { calls, ...usage }: Partial<NovelTextUsage> & { calls: number },
): void {
  logMetadata('[models] A model has answered', {
    ids: { ...idsOf(caller), finish: watch.finishReason },
    numbers: { ms: msOf(watch), calls, ...usage },
  })
}

export function logFailure(caller: Caller, watch: RequestWatch, error: unknown, attempt: number): void {
  // A cause nested in watch.cause goes before its wrapper. Without watch.cause the code is
  // undefined, and the entry names no cause.
  const { code } = watch.cause ? describeErrorMetadata(watch.cause.cause ?? watch.cause) : {}
  logErrorMetadata('[models] A request has failed', error, {
    ids: { ...idsOf(caller), cause: code?.toString() },
    numbers: {
      httpStatus: watch.status,
      attempt: caller.isRepeatedByCaller ? null : attempt,
      ms: msOf(watch),
    },
  })
}
