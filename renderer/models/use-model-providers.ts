import type { ModelProvider } from '../../shared/models/records.ts'
import { type ChangeSignal, quillVane, type Read, useRead } from '../shell/index.ts'

const heardFrom =
  (event: 'focus' | 'online'): ChangeSignal =>
  (listener) => {
    window.addEventListener(event, listener)
    return () => window.removeEventListener(event, listener)
  }

/** The backend may offer other models by the time an author or the network comes back. */
export const MODEL_CHANGES: readonly ChangeSignal[] = [
  (listener) => quillVane.onModelProvidersChanged(listener),
  heardFrom('focus'),
  heardFrom('online'),
]

/** The author's own servers, the one changed last first, then the models that the backend offers. */
export const useModelProviders = (): Read<ModelProvider[]> =>
  useRead('model-providers', () => quillVane.listModelProviders(), { refetchOn: MODEL_CHANGES })
