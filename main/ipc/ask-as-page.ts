import type { RequestInput, RequestKey, RequestResult } from '../../shared/requests/index.ts'
import { accountRuntime } from '../runtime/index.ts'
import { answerRequest } from './gateway.ts'
import type { Page } from './page.ts'

const ORIGIN = 'https://pages.invalid'
const page: Page = { id: 'p', windowId: 'w', push: () => {}, onGone: () => () => {} }

/** Where tests of requests start from: a page of the account that is open asks, and gets what the handler answers. */
export async function askAsPage<K extends RequestKey>(
  channel: K,
  input?: RequestInput<K>,
): Promise<RequestResult<K>> {
  const args = [{ accountGeneration: accountRuntime.generation }, input]
  return (await answerRequest({ channel, args, url: `${ORIGIN}/`, page }, ORIGIN)) as RequestResult<K>
}
