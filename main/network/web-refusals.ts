/*
 * Holds the sentences for every reason a page was not read and picks one by key and language. Each
 * entry is a pair, Chinese first and English second, and the function relies on that order.
 * WebFetchError keeps the key and the status instead of a finished sentence: its constructor asks
 * here for the Chinese message, and told() asks again in whichever language is wanted.
 */
import type { NarrativeLanguage } from '../runtime/index.ts'

/** Why a page was not read, in the words that a model gets. Cards go by the code. */
const WORDS = {
  addressTooLong: ['网页链接过长。', 'The address is too long.'],
  noAddress: ['该链接不是有效的 http/https 网址。', 'This is no http or https address.'],
  otherScheme: ['仅支持公开的 http/https 网页链接。', 'Only public http and https pages can be read.'],
  credentials: ['网页链接不能包含用户名或密码凭据。', 'The address must not hold a user name or a password.'],
  privateAddress: ['不能读取本机或内网地址。', "Addresses of this computer or its network can't be read."],
  unknownHost: ['无法解析该链接的域名。', 'Nobody knows the name of this server.'],
  networkFailed: ['网页请求失败，请检查网络后重试。', 'The request failed on its way.'],
  stopped: ['网页读取已停止。', 'The reading was stopped.'],
  timeout: ['网页请求超时，请稍后重试。', 'The page took too long to answer.'],
  batchTimeout: [
    '网页批量任务已达到等待时限；已完成结果予以保留。',
    'The time for all pages together is over. What was read is here.',
  ],
  noBrowser: [
    '此处没有可用的浏览器，无法读取需要脚本的网页。',
    'There is no browser for pages that need scripts.',
  ],
  tooLarge: ['网页内容过大，已停止读取。', 'The page is too large to be read.'],
  tooManyRequests: [
    '网页请求过多，已停止读取。',
    'The page asks for too many others; the reading was stopped.',
  ],
  privatePart: ['不能读取本机、内网或非公开网页地址。', "The page leads to an address that isn't public."],
  noTextRendered: ['未能从渲染后的页面提取有效正文。', 'Even in a browser the page has no text.'],
  noText: [
    '未能从该页面提取有效正文，页面可能需要脚本或登录。',
    'The page has no text. It may need scripts or a sign-in.',
  ],
  verification: [
    '网页返回验证页面，尚未取得所请求内容。',
    'The site asks whether a person is reading, and shows nothing else.',
  ],
  tooComplex: ['网页结构过于复杂，已停止解析。', 'The page is too complex to be read.'],
  unreadable: ['网页内容无法解析。', "The page can't be read."],
  unsupportedType: [
    '不支持读取该内容类型（仅支持网页与文本）。',
    "This is neither a page nor a text, and can't be read.",
  ],
  redirects: ['网页重定向次数过多。', 'The page leads on too many times.'],
  redirectNowhere: ['网页重定向缺少目标地址。', 'The page leads on without saying where.'],
  redirectInvalid: ['网页重定向目标地址无效。', 'The page leads on to what is no address.'],
  status: ['网页请求失败（HTTP {status}）。', 'The server answered with HTTP {status}.'],
  searchRedirects: ['搜索服务重定向次数过多。', 'The search service leads on too many times.'],
  searchRedirectNowhere: [
    '搜索服务重定向缺少目标地址。',
    'The search service leads on without saying where.',
  ],
  searchUnencrypted: ['搜索服务只能通过 https 访问。', 'The search service is asked over https only.'],
  staleCursor: [
    'Continuation no longer matches this page. Read it again from offset 0.',
    'Continuation no longer matches this page. Read it again from offset 0.',
  ],
} as const satisfies Record<string, readonly [chinese: string, english: string]>

/**
 * Taken from the table itself, so a new entry widens this type at once, and a removed one stops
 * callers that still name it from compiling. That works because the table is `as const satisfies`:
 * the keys stay literal while each entry is checked to be a pair.
 */
export type WebRefusal = keyof typeof WORDS

export function tellWebRefusal(refusal: WebRefusal, language: NarrativeLanguage, status?: number): string {
  const [chinese, english] = WORDS[refusal]
  // Every language but zh-CN gets the English sentence. Only the `status` entry has the
  // placeholder, so other refusals may leave the status out; for that one 404 gives "The server
  // answered with HTTP 404.", and a missing status would be spelled out as "undefined".
  return (language === 'zh-CN' ? chinese : english).replace('{status}', String(status))
}
