/*
 * Takes the writing pet through one shared conversation: it is switched on and dragged, cheers a
 * goal, suggests a break and reports an answer. The order matters, because the later tests watch
 * the pet that the first one switches on, and go on in the writing room that the second one opens.
 * The locators read `talk.page` when they are called.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Conversation, log, openAssistant } from '../conversation.ts'
import { openWritingRoom } from '../writing-room.ts'

const talk = new Conversation()
beforeAll(async () => {
  await talk.begin()
  await talk.program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    // The target of five words is low enough for the second test to pass it by typing one
    // sentence.
    await api.createChapter({ projectId, title: 'One', estimatedWordCount: 5 })
  })
  // The novel was made through the API, so the page is loaded again to start with it in place.
  await talk.page.reload()
})
afterAll(() => talk.end())

const pet = () => talk.page.locator('[data-writing-pet]')
const bubble = () => talk.page.locator('[data-pet-bubble]')
const prose = () => talk.page.getByRole('textbox', { name: 'Chapter prose' })

/**
 * Counts the visible links, buttons and inputs whose boxes overlap that of the pet, leaving out
 * the pet itself. Boxes that only touch do not count: with the pet's right edge at 200, a control
 * that begins at 200 fails `box.left < right`.
 */
const CONTROLS_BENEATH = `(() => {
  const pet = document.querySelector('[data-writing-pet]')
  const { left, top, right, bottom } = pet.getBoundingClientRect()
  return [...document.querySelectorAll('a, button, input')].filter((control) => {
    const box = control.getBoundingClientRect()
    return control !== pet && box.width > 0 && box.left < right && box.right > left && box.top < bottom && box.bottom > top
  }).length
})()`

test('the author chooses a rabbit, which lies on nothing, and stays where they drag it', async () => {
  const { page } = talk
  expect(await pet().count()).toBe(0)
  await page.evaluate("location.hash = '#/settings?tab=general'")
  await page.getByRole('switch', { name: 'Show the pet' }).click()
  await page.getByText('Lop rabbit').click()
  await page.getByRole('textbox', { name: 'Name' }).fill('Biscuit')
  const rabbit = page.getByRole('button', { name: 'Biscuit' })
  // Not on the switches that would silence it, nor on any other control.
  await expect.poll(() => page.evaluate(CONTROLS_BENEATH)).toBe(0)
  const before = (await rabbit.boundingBox())!
  await page.mouse.move(before.x + 40, before.y + 40)
  await page.mouse.down()
  // The pointer goes from +40 to +140 across and from +40 to -40 down, so the pet should move 100
  // to the right and 80 up. As y grows downwards, the check subtracts the later y from the earlier
  // one.
  await page.mouse.move(before.x + 140, before.y - 40, { steps: 4 })
  await page.mouse.up()
  await page.reload()
  const after = (await rabbit.boundingBox())!
  expect([after.x - before.x, before.y - after.y].map(Math.round)).toEqual([100, 80])
})

test('it cheers a goal that is reached, and the next words land in the chapter', async () => {
  const { page } = talk
  await page.evaluate("location.hash = '#/'")
  await openWritingRoom(page)
  await expect.poll(() => prose().getAttribute('contenteditable')).toBe('true')
  await prose().click()
  await page.keyboard.type('The tide came')
  await page.keyboard.type(' back at night')
  // 'The tide came back at night' has six words, one more than the target.
  await expect.poll(() => bubble().textContent()).toContain('6 / 5 words')
  await page.locator('[data-writing-pet] [data-action="completed"]').waitFor()
  expect(await accessibilityFaultsOf(page)).toEqual([])
  await pet().click()
  // The keys go to whatever has the focus, so the chapter gets this word only if the click on the
  // pet left the focus in the editor.
  await page.keyboard.type(' again')
  await expect.poll(() => prose().textContent()).toBe('The tide came back at night again')
})

test('after fifty minutes it suggests a break', async () => {
  const { page } = talk
  await page.mouse.move(10, 300)
  for (let minute = 4; minute <= 52; minute += 4) {
    // `??=` saves the real clock in the first round only, so the shifts do not add up: the rounds
    // run at 4, 8 and so on up to 52 minutes ahead. The key press after each shift gives the page
    // a sign of activity at that time.
    await page.evaluate(`window.realNow ??= Date.now; Date.now = () => realNow() + ${minute * 60_000}`)
    await page.keyboard.press('Shift')
  }
  await bubble().getByRole('button', { name: 'Take a break' }).click()
  await expect.poll(() => bubble().textContent()).toContain('resting')
})

test('it tells of a finished answer, and opens it', async () => {
  const { page } = talk
  await openAssistant(page)
  await talk.send('Is it good?', { text: ['It is **very** good.'] })
  await page.keyboard.press('Control+i')
  // The bubble shows plain text: the asterisks of the scripted answer must be gone.
  await expect.poll(() => bubble().textContent()).toContain('It is very good.')
  await bubble().getByRole('button', { name: 'Open' }).click()
  await log(page).getByText('It is very good.').waitFor()
})
