/*
 * Starts the signed-in program on a scripted catalogue of two models and follows one choice from
 * the menu into the stored provider parameters. The script goes into a JSON file whose path
 * reaches the program through its environment, so the file has to be written before the start. The
 * test then asks twice, once through the page and once through the program's API with the other
 * model, and waits for both runs to complete.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { GatewayScript } from '../../backend/models/gateway.ts'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Computer, type Program } from '../program.ts'

/**
 * Loosens the type of `answers` to unknown; the rest is still checked against `GatewayScript`.
 */
const SCRIPT: Omit<GatewayScript, 'answers'> & { answers: unknown } = {
  catalog: {
    models: [
      {
        id: 'deep',
        displayName: 'Deep Qwen',
        supportVisual: true,
        supportsReasoningEffort: true,
        reasoningEfforts: ['low', 'medium', 'high'],
        defaultReasoningEffort: 'medium',
        maxContextTokens: 128_000,
      },
      { id: 'quick', displayName: 'Quick', apiMode: 'responses' },
    ],
  },
  answers: [{ text: ['The tide ', 'turns.'], pauseMs: 300 }, { text: ['So does the wind.'] }],
  asides: [{ text: ['Tides'] }, { text: ['Winds'] }],
}

let computer: Computer
let program: Program

beforeAll(async () => {
  computer = new Computer({ isSignedIn: true })
  const script = join(computer.folder, 'models.json')
  writeFileSync(script, JSON.stringify(SCRIPT))
  program = await computer.startWithWindows({
    LARKSPINDLE_BACKEND_MODELS: script,
    // Each token has ended by the time the author has written a sentence, but serves a busy machine.
    LARKSPINDLE_BACKEND_TOKEN_SECONDS: '4',
  })
})
// `computer` is still undefined if `beforeAll` failed before its first assignment.
afterAll(() => computer?.dispose())

test('an offered model is chosen with its effort, and answers one conversation after another', async () => {
  const { page } = program
  await page.getByRole('link', { name: 'Assistant' }).click()
  const menu = page.getByRole('button', { name: 'Deep Qwen' })
  await menu.click()
  await page.getByRole('menuitem', { name: /Deep Qwen/ }).click()
  expect(await accessibilityFaultsOf(page, '[role=menu]')).toEqual([])
  await page.getByRole('menuitemradio', { name: 'High' }).click()
  // Polled, because the click returns before the choice need be stored.
  await expect
    .poll(() => program.ask(async (api) => (await api.listModelProviders())[0]?.parameters))
    .toEqual({ reasoningEffort: 'high' })

  // Just over the 4 seconds that a token lasts here, so the questions below are asked after the
  // first token has ended.
  await new Promise((resolve) => setTimeout(resolve, 4100))
  const field = page.getByRole('textbox', { name: /assistant/i })
  await field.fill('What does the tide do?')
  await page.keyboard.press('Enter')
  // Begun without waiting for the first answer, so two conversations can be under way together.
  await program.ask(async (api) => {
    const { id } = await api.createAiAssistantSession({ scopeType: 'global', language: 'en-US' })
    const model = { providerId: 'gateway:quick', modelId: 'quick' }
    const turn = { userMessageId: crypto.randomUUID(), content: 'And the wind?', language: 'en-US' }
    await api.createAiAssistantRun({ sessionId: id, ...turn, model })
  })
  // Takes either sentence, so it doesn't matter which run is given which answer.
  await page.getByText(/^(The tide turns|So does the wind)\.$/).waitFor()
  const statuses = () =>
    program.ask(async (api) => (await api.listAiAssistantRunSummaries()).map(({ status }) => status))
  await expect.poll(statuses).toEqual(['completed', 'completed'])

  // Whoever has no provider of their own is not told that nobody answers.
  await page.evaluate("location.hash = '#/settings?tab=ai'")
  await page.getByText('The AI assistant answers with the models offered').waitFor()
})
