/*
 * Asks the page, for several document languages and font roles, whether some declared font face
 * covers each sample letter. `missing` runs wholly in the page and returns a line for each gap,
 * such as `en-US code ก`, so a failed poll names what is lacking.
 */
import { afterAll, expect, test } from 'vitest'
import { Computer } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
afterAll(() => computer.dispose())

test('whatever language a text is in, the program brings the letters of every other one that it quotes', async () => {
  const { page } = await computer.start()
  const missing = () =>
    page.evaluate(async () => {
      const lacking: string[] = []
      const sample = document.body.appendChild(document.createElement('p'))
      // The loop assigns straight to the element's `lang`, so the font variable is resolved anew
      // for that language.
      for (sample.lang of ['en-US', 'zh-CN', 'ja-JP', 'ko-KR', 'th-TH', 'vi-VN'])
        for (const role of ['body', 'manuscript', 'code']) {
          sample.style.fontFamily = `var(--font-family-${role})`
          const font = `14px ${getComputedStyle(sample).fontFamily}`
          for (const letter of '这渡あ한ก') {
            const faces = await document.fonts.load(font, letter)
            if (!faces.length) lacking.push(`${sample.lang} ${role} ${letter}`)
          }
        }
      sample.remove()
      return lacking
    })
  // Some of the faces come only when the page rests.
  await expect.poll(missing).toEqual([])
})
