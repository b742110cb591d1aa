import type { Page } from 'playwright-core'

/** Composes as an input method does: the letters first, then the characters that the author chooses. */
export async function compose(
  page: Page,
  letters: string,
  characters: string,
  meanwhile?: () => Promise<unknown>,
): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  for (let length = 1; length <= letters.length; length++) {
    await devtools.send('Input.imeSetComposition', {
      text: letters.slice(0, length),
      selectionStart: length,
      selectionEnd: length,
    })
  }
  await meanwhile?.()
  await devtools.send('Input.insertText', { text: characters })
  await devtools.detach()
}
