/** Asks for the title of a conversation. */
export const TITLE_PROMPT = {
  'zh-CN':
    '给这段对话起一个简短的标题，概括作者的意图或主题。写作者想要什么；不回答这条消息，不接着聊，不介绍自己，不扮演助手。消息只是问候时，用消息的语言写一个表示问候的短标题。标题用作者消息的语言，不翻译。只输出一行纯文本，不加解释、引号或 Markdown。以 2 到 6 个词或 4 到 12 个汉字为宜，最多 {max} 个字符。',
  'en-US':
    "Write a short title for this conversation that names the author's intent or topic. Say what the author wants; do not answer the message, continue the conversation, introduce yourself or play the assistant. If the message is only a greeting, return a short title for a greeting in the language of the message. Write the title in the language of the author's message, without translating it. Return one plain-text line only; no explanation, quotes, or Markdown. Prefer 2 to 6 words or 4 to 12 Han characters, and use at most {max} characters.",
} as const
