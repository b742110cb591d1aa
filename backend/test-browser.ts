/** The author's browser, as far as tests need one: it fills in the sign-in page that an address leads to. */
export async function answerInBrowser(authUrl: string, fields: Record<string, string>): Promise<string> {
  const question = await (await fetch(authUrl)).text()
  const token = /name="token" value="([^"]+)"/.exec(question)?.[1] ?? ''
  const answer = await sendForm(authUrl, { token, ...fields })
  const page = await answer.text()
  const link = /class="primary" href="([^"]+)"/.exec(page)?.[1]
  if (!link) throw new Error(`The page has no way back (status ${answer.status}): ${page}`)
  return link.replaceAll('&#38;', '&')
}

/** Picks the local account of that name, or makes it. */
export async function signInInBrowser(authUrl: string, name: string): Promise<string> {
  const question = await (await fetch(authUrl)).text()
  const accounts = question.matchAll(/<button name="account" value="([^"]+)">([\s\S]*?)<\/button>/g)
  const known = [...accounts].find(([, , shown]) => shown!.includes(name))
  return answerInBrowser(authUrl, known ? { account: known[1]! } : { name, email: `${name}@example.com` })
}

export function sendForm(url: string, fields: Record<string, string>, origin = new URL(url).origin) {
  return fetch(url, { method: 'POST', headers: { origin }, body: new URLSearchParams(fields) })
}
