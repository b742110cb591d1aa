/** What XML cannot hold at all, such as a form feed: one of them would make the whole book unreadable. */
const UNSPEAKABLE = /[^\t\n\r\u{20}-\u{d7ff}\u{e000}-\u{fffd}\u{10000}-\u{10ffff}]/gu

export const speakable = (text: string): string => text.replace(UNSPEAKABLE, '')

const ESCAPES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&apos;',
}

export const escapeXml = (text: string): string =>
  speakable(text).replace(/[&<>"']/g, (mark) => ESCAPES[mark] ?? mark)
