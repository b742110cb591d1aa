/*
 * Builds the author's system prompt for two languages, two scopes and two tool sets, and compares
 * the eight texts, joined into one, with a stored snapshot file. A changed word in one of them
 * fails the test.
 */
import { expect, test } from 'vitest'
import { TOOLS } from '../../../shared/assistant/index.ts'
import { buildAssistantSystemPrompt } from './system-prompt.ts'

const ALL = new Set(Object.keys(TOOLS))
/**
 * Without `ask` and `manage_memory`, which the builder looks for by name.
 */
const FEW = new Set(['search_product_guide', 'read_product_guide', 'read_document', 'edit_document'])

test('the model is told what it can do, and nothing of tools that it lacks', async () => {
  const prompts = (['zh-CN', 'en-US'] as const).flatMap((language) =>
    (['project', 'global'] as const).flatMap((scopeType) =>
      [ALL, FEW].map((tools) => {
        const prompt = buildAssistantSystemPrompt({
          role: 'author',
          scopeType,
          language,
          tools,
          hasGlobalMemory: true,
        })
        return `# ${language}, ${scopeType}, ${tools === ALL ? 'all tools' : 'few tools'}\n\n${prompt}\n`
      }),
    ),
  )
  await expect(prompts.join('\n')).toMatchFileSnapshot('golden-system-prompts.txt')
})
