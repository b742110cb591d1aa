/** The author's browser, as far as tests need one: it fills in the sign-in page that an address leads to. */
export async function answerInBrowser(authUrl: string, fields: Record<string, string>): Promise<string> {
  const question = await (await fetch(authUrl)).text()
  const token = /name="token" value="([^"]+)"/.exec(question)?.[1] ?? ''
  const answer = await sendForm(authUrl, { token, ...fields })
  const page = await answer.text()
  const link = /href="(larkspindle:[^"]+)"/.exec(page)?.[1]
  if (!link) throw new Error(`The page has no way back (status ${answer.status}): ${page}`)
  return link.replaceAll('&#38;', '&')
}

export function sendForm(url: string, fields: Record<string, string>, origin = new URL(url).origin) {
  return fetch(url, { method: 'POST', headers: { origin }, body: new URLSearchParams(fields) })
}
