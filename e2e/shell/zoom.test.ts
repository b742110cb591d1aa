/*
 * Enlarges the page by keyboard and expects the next start on the same computer to show it equally
 * large. The measure is window.innerWidth, which counts CSS pixels and so shrinks as the letters
 * grow.
 */
import { afterAll, expect, test } from 'vitest'
import { Computer } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
afterAll(() => computer.dispose())

test('who needs larger letters finds them again at the next start', async () => {
  const first = await computer.startWithWindows()
  const widthOf = ({ page }: typeof first) => page.evaluate(() => window.innerWidth)
  const before = await widthOf(first)
  await first.page.keyboard.press('Control+Equal')
  await expect.poll(() => widthOf(first)).toBeLessThan(before)
  const larger = await widthOf(first)
  await first.quit()
  const next = await computer.startWithWindows()
  await expect.poll(() => widthOf(next)).toBe(larger)
})
