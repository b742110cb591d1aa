import { APIError } from 'openai'
import { isRecord } from '../../../shared/json.ts'
import type { RequestWatch } from '../transport/exchange.ts'
import { refusalNamed } from '../transport/refusal.ts'

/** Notes why a server breaks off an answer that has begun: the framework passes on a code at most. */
export async function* notingFailure<Event>(
  stream: AsyncIterable<Event>,
  watch: RequestWatch,
): AsyncGenerator<Event> {
  try {
    for await (const event of stream) {
      const failure = failureIn(event)
      if (failure) watch.refusal = refusalNamed(failure)
      yield event
    }
  } catch (error) {
    if (error instanceof APIError && isRecord(error.error)) watch.refusal = refusalNamed(error.error)
    throw error
  }
}

/** With Responses it is an event like any other. */
function failureIn(event: unknown): Record<string, unknown> | undefined {
  if (!isRecord(event)) return undefined
  if (event.type === 'error') return { code: event.code, message: event.message }
  const { response } = event
  return event.type === 'response.failed' && isRecord(response) && isRecord(response.error)
    ? response.error
    : undefined
}
