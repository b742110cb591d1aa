/*
 * Follows which model a conversation sends to while providers are added, changed and deleted
 * around it. The tests share one running program and one scripted model server, and run in their
 * written order: each of the later ones starts from the providers and conversations that earlier
 * ones left behind. Changes go in through the program's API, messages through the page, and the
 * proof is the model name in the latest request.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Conversation, log, openAssistant } from '../conversation.ts'

const talk = new Conversation()
beforeAll(async () => {
  await talk.begin()
  await openAssistant(talk.page)
  await talk.send('Hello', { text: ['The first answer.'] })
  await log(talk.page).getByText('The first answer.').waitFor()
  // Both providers end at the same server, so only the model name in a request, 'm' or 'other',
  // tells which of them was used.
  await talk.program.ask((api, baseUrl) => {
    const provider = { type: 'custom', name: 'Elsewhere', apiKey: 'any', defaultModel: 'other' } as const
    return api.createModelProvider({ ...provider, baseUrl })
  }, talk.server.url)
})
afterAll(() => talk.end())

/**
 * Call this only after the answer has been seen in the log; before that, the latest request may
 * still be the previous one.
 */
const lastModel = () => talk.server.requests.at(-1)!.body.model

test('a model that was only added answers nothing', async () => {
  await talk.page.getByRole('button', { name: 'New conversation' }).click()
  await talk.send('And now?', { text: ['The second answer.'] })
  await log(talk.page).getByText('The second answer.').waitFor()
  expect(lastModel()).toBe('m')
})

test('a conversation goes on with its own model, whatever was chosen for others since', async () => {
  const first = await talk.program.ask(async (api) => {
    const { id: providerId } = (await api.listModelProviders()).find(({ name }) => name === 'Elsewhere')!
    // Two things change that could draw the old conversation away: the override points to
    // 'Elsewhere', and the default of 'Scripted' becomes 'later'.
    await api.setWorkloadModelOverride({ profile: 'daily_driver', providerId })
    const { id } = (await api.listModelProviders()).find(({ name }) => name === 'Scripted')!
    await api.updateModelProvider({ id, defaultModel: 'later' })
    const sessions = (await api.listAiAssistantSessionGroups()).flatMap((group) => group.sessions)
    // Ascending by creation time, so the first entry is the conversation that was begun in the
    // setup.
    return sessions.toSorted((one, other) => one.createdAt - other.createdAt)[0]!.id
  })
  await talk.page.evaluate(`location.hash = '#/ai-assistant?session=${first}'`)
  await log(talk.page).getByText('The first answer.').waitFor()
  await talk.send('Go on', { text: ['The third answer.'] })
  await log(talk.page).getByText('The third answer.').waitFor()
  expect(lastModel()).toBe('m')

  await talk.page.getByRole('button', { name: 'Scripted · m' }).click()
  // The lookahead passes over the entry 'Scripted · m' and takes the one that follows the
  // provider's present default, which is 'later' by now.
  await talk.page.getByRole('menuitem', { name: /^Scripted(?! ·)/ }).click()
  // Without an exact match 'Scripted · m' would fit too, and the message could go out before the
  // choice has taken effect.
  await talk.page.getByRole('button', { name: 'Scripted', exact: true }).waitFor()
  await talk.send('And then?', { text: ['A later answer.'] })
  await log(talk.page).getByText('A later answer.').waitFor()
  expect(lastModel()).toBe('later')
})

test('a conversation whose model is gone says so, and goes on with another one that its author chooses', async () => {
  await talk.program.ask(async (api) => {
    const { id } = (await api.listModelProviders()).find(({ name }) => name === 'Scripted')!
    // The conversation stays open meanwhile, so the notice has to appear without a reload.
    await api.deleteModelProvider({ id })
  })
  await talk.page.getByText('The model that this conversation was held with is no longer there.').waitFor()
  await talk.page.getByRole('button', { name: 'Choose a model' }).click()
  await talk.page.getByRole('menuitem', { name: 'Elsewhere' }).click()
  await talk.send('And now?', { text: ['The fourth answer.'] })
  await log(talk.page).getByText('The fourth answer.').waitFor()
  expect(lastModel()).toBe('other')
})

test('a mistyped model is mended in the settings, and asked again from there', async () => {
  const { page } = talk
  const enter = (defaultModel: string) =>
    talk.program.ask(async (api, name) => {
      const { id } = (await api.listModelProviders()).find((provider) => provider.name === 'Elsewhere')!
      await api.updateModelProvider({ id, defaultModel: name })
    }, defaultModel)
  await enter('ohter')
  await page.getByRole('button', { name: 'New conversation' }).click()
  await talk.send('Who rows?', { status: 404, body: { error: { message: 'No such model.' } } })
  await log(page).getByText('No such model.').waitFor()
  expect(lastModel()).toBe('ohter')
  await enter('other')
  // Retry sends without any typing, so its answer is laid ready before the click.
  talk.answers = [{ text: ['Mei rows.'] }]
  await log(page).getByRole('button', { name: 'Retry', exact: true }).click()
  await log(page).getByText('Mei rows.').waitFor()
  expect(lastModel()).toBe('other')
})

test('what has failed is asked again in its place, and what had begun goes on', async () => {
  const { page } = talk
  const refuse = (status: number, message: string) => ({ status, body: { error: { message } } })
  const last = (name: string) => log(page).getByRole('button', { name, exact: true })
  await talk.send('Who is Mei?', refuse(401, 'Verify your organization.'))
  await log(page).getByText('Verify your organization.').waitFor()
  expect(await last('Settings').count()).toBe(1)
  // The first attempt breaks off after it has begun; nine refusals stand behind it, so further
  // attempts find no good answer.
  talk.answers = [{ text: ['Mei is'], cutAfter: 1 }, ...Array(9).fill(refuse(400, 'Bad request.'))]
  await last('Retry').click()
  await log(page).getByText('Bad request.').waitFor()
  expect(await log(page).getByText('Who is Mei?').count()).toBe(1)
  talk.answers = [{ text: ['the ferrywoman.'] }]
  await last('Continue').click()
  await log(page).getByText('the ferrywoman.').waitFor()
  // JSON escapes line breaks, so the dot can span the whole list: the begun text has to come
  // before the request to continue.
  expect(JSON.stringify(talk.server.requests.at(-1)!.messages)).toMatch(/Mei is.*Continue/)
})
