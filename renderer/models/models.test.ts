/*
 * Checks the plain calculations behind the menu of models: the choices a provider yields for
 * thinking, the brand found for a model, and the sorting by name. The small builders each make a
 * part of a provider record, and the cases spread these parts together before model lays them over
 * a gateway base. Nothing is rendered and no backend is called.
 */
import { expect, test } from 'vitest'
import type { ModelProvider, ReasoningEffort } from '../../shared/models/records.ts'
import { findBrand } from './brand-icon.tsx'
import { composerReasoningOptions } from './reasoning-options.ts'
import { sortModelsByName } from './use-composer-model-controls.ts'

/**
 * The cast lets a case name only the fields that matter to it; a case may also replace the base,
 * as the local one does with source.
 */
const model = (more: Partial<ModelProvider>) =>
  ({ source: 'gateway', supportsReasoningEffort: true, parameters: {}, ...more }) as ModelProvider
const efforts = (...reasoningEfforts: ReasoningEffort[]) => ({ reasoningEfforts })
const thinking = (defaultEnabled: boolean, ...disabledEfforts: ReasoningEffort[]) => ({
  thinking: { enabledMode: 'enabled' as const, defaultEnabled, disabledEfforts },
})
const chosen = (reasoningEffort: ReasoningEffort, thinkingEnabled?: boolean) => ({
  parameters: { reasoningEffort, thinkingEnabled },
})

// Each row holds a title, the changes to the provider, the expected values in order, the default
// and the selection. In the last row the saved thinkingEnabled is false, so the selection is
// "none", while the default stays null because none is declared.
test.each([
  ['an undeclared default is none', efforts('low', 'high'), 'low high', null, null],
  [
    'of an own server it is the middle',
    { source: 'local', ...efforts('low', 'high') },
    'low high',
    'low',
    'low',
  ],
  ['a choice that is gone', { ...efforts('low'), ...chosen('max') }, 'low', null, null],
  ['only on or off', { ...efforts(), ...thinking(true) }, 'none enabled', 'enabled', 'enabled'],
  [
    'never off',
    { ...efforts('low', 'high'), ...thinking(true), ...chosen('high', true) },
    'low high',
    null,
    'high',
  ],
  [
    'off with one effort',
    { ...efforts('none', 'low'), ...thinking(true, 'none'), ...chosen('none', false) },
    'none low',
    null,
    'none',
  ],
] as [string, Partial<ModelProvider>, string, string | null, string | null][])(
  'how a model can think: %s',
  (_, more, values, defaultEffort, selectedEffort) => {
    const options = composerReasoningOptions(model(more))
    expect(options.choices.map(({ value }) => value).join(' ')).toBe(values)
    expect(options).toMatchObject({ defaultEffort, selectedEffort })
  },
)

// The brand may come from the name (DeepSeek over gpt-oss), from the model name (qwen3) or from
// the type (deepseek for a model called chat). Undefined means that no brand is found.
test.each([
  ['Mine', 'qwen3-235b', undefined, 'Qwen'],
  ['DeepSeek', 'gpt-oss', undefined, 'DeepSeek'],
  ['Xiaomi', 'gpt-4o', undefined, 'OpenAI'],
  ['Mine', 'xiaomi/mimo-7b', undefined, 'Xiaomi MiMo'],
  ['Mine', 'chat', 'deepseek', 'DeepSeek'],
  ['Home', 'gemma-3', undefined, undefined],
])('%s with %s is drawn as %s %s', (name, modelName, type, brand) => {
  expect(findBrand(name, modelName, type)?.name).toBe(brand)
})

test('models of the same name keep their order', () => {
  const models = ['b Beta', 'c Alpha', 'a Beta'].map((text) => {
    const [id = '', name = ''] = text.split(' ')
    return { id, name }
  })
  // Alpha sorts first. The two Betas tie on name, so the id decides and a comes before b, although
  // b stands first in the input.
  expect(sortModelsByName(models).map(({ id }) => id)).toEqual(['c', 'a', 'b'])
})
