import type { ModelProvider } from '../../../shared/models/records.ts'
import { type ChangeSignal, type Read, useRead } from '../data/use-read.ts'
import { quillVane } from '../quill-vane.ts'

const CHANGES: readonly ChangeSignal[] = [(listener) => quillVane.onModelProvidersChanged(listener)]

/** The model providers of the author, the one changed last first. */
export const useModelProviders = (): Read<ModelProvider[]> =>
  useRead('model-providers', () => quillVane.listModelProviders(), { refetchOn: CHANGES })
