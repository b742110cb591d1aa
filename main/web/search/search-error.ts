/*
 * Names the reasons for which a search can fail, each with a Chinese and an English message. The
 * codes are the keys of the table, so a new entry is a valid code at once and can't go without its
 * texts.
 */
import { DocumentError } from '../../assistant/calls/index.ts'

/** In Chinese and in English. */
const MESSAGES = {
  aborted: ['搜索已停止。', 'The search was stopped.'],
  policy_refused: ['搜索请求被网络安全策略阻止。', 'The address of the search service is not to be reached.'],
  provider_rejected: ['搜索服务拒绝了这次请求。', 'The search service has refused this search.'],
  cleanup_failed: ['搜索资源未能安全关闭。', 'The search did not end as it should.'],
  provider_unavailable: ['搜索服务暂不可用。', "The search service doesn't answer now. Try again later."],
  transport_unavailable: ['搜索连接暂不可用。', 'The search service could not be reached.'],
  timeout: ['搜索服务响应超时。', 'The search took too long.'],
  protocol_unavailable: ['搜索协议暂不可用。', 'The search service speaks otherwise than it should.'],
  tool_unavailable: ['搜索工具暂不可用。', 'The search service has no search now.'],
  malformed_content: [
    '搜索服务返回了无法识别的内容。',
    'The search service has answered what nobody can read.',
  ],
} as const satisfies Record<string, readonly [string, string]>
export type WebSearchCode = keyof typeof MESSAGES

/** The model reads it as the answer to its call. */
export class WebSearchError extends DocumentError {
  override name = 'WebSearchError'
  /**
   * Narrows the type and creates no field, which could otherwise overwrite with undefined what the
   * base class has set.
   */
  declare readonly code: WebSearchCode

  constructor(code: WebSearchCode, message: string = MESSAGES[code][0]) {
    super(code, message)
  }

  /**
   * Goes by the code alone: a message that was given to the constructor is replaced by the one in
   * the table.
   */
  inEnglish(): WebSearchError {
    return new WebSearchError(this.code, MESSAGES[this.code][1])
  }
}
