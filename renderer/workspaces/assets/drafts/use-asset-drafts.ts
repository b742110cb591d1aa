import { useState } from 'react'
import { isRunErrorCode, RUN_ERRORS } from '../../../../shared/assistant/index.ts'
import type { AssetDetail, AssetDraft } from '../../../../shared/story/index.ts'
import {
  type Language,
  loadAssistantTexts,
  quillVane,
  useAction,
  useTranslation,
} from '../../../shell/index.ts'
import { createAssetForm } from '../form/asset-form.ts'
import { createAssetFromForm } from '../form/save-asset.ts'

/** A draft of the model's as the author has left it. */
export interface ShownDraft extends AssetDraft {
  key: string
  isSelected: boolean
  isExpanded: boolean
}

interface AssetDraftsOptions {
  /** The open novel, whose assets the model doesn't propose again. */
  projectId: string | undefined
  language: Language
  onCreated: (asset: AssetDetail) => void
}

/** What the model makes of a description, until the author has created it or turned it down. */
export function useAssetDrafts({ projectId, language, onCreated }: AssetDraftsOptions) {
  const { t } = useTranslation()
  const [prompt, setPrompt] = useState('')
  const [drafts, setDrafts] = useState<readonly ShownDraft[]>([])
  const [failure, setFailure] = useState<string>()

  const generating = useAction(async () => {
    setFailure(undefined)
    setDrafts([])
    try {
      const { assets } = await quillVane.generateAssets({ prompt: prompt.trim(), projectId, language })
      if (assets.length === 0) setFailure(t('assets.aiCreate.noResults'))
      setDrafts(
        assets.map((draft) => ({ ...draft, key: crypto.randomUUID(), isSelected: true, isExpanded: false })),
      )
    } catch (error) {
      const { code, details } = error as { code?: string; details?: { reason?: string; said?: string } }
      if (code === 'MODEL_REQUIRED' || code === 'API_KEY_REQUIRED') {
        setFailure(t('dashboard.compose.noModel'))
      } else if (isRunErrorCode(details?.reason)) {
        await loadAssistantTexts()
        const { reason, said } = details
        const quote = said ? ` ${t('ai.assistant.runError.quote', { said })}` : ''
        setFailure(t(`ai.assistant.runError.${RUN_ERRORS[reason]}`) + quote)
      } else {
        throw error
      }
    }
  }, 'assets.aiCreate.error')

  // A draft leaves the list once it is created: what comes after a failure is not created a second time.
  const creating = useAction(async (linkedProjectId: string | null) => {
    for (const { key, isSelected, type, name, coreSetting, tags, importance } of drafts) {
      if (!isSelected) continue
      const form = { ...createAssetForm(type, linkedProjectId), name, coreSetting, tags, importance }
      const asset = await createAssetFromForm(form)
      setDrafts((left) => left.filter((draft) => draft.key !== key))
      onCreated(asset)
    }
    return true
  }, 'assets.workspace.createAssetError')

  return {
    prompt,
    setPrompt,
    drafts,
    change: (key: string, changed: Partial<ShownDraft>) =>
      setDrafts(drafts.map((draft) => (draft.key === key ? { ...draft, ...changed } : draft))),
    clear: () => {
      setDrafts([])
      creating.clearError()
    },
    generate: () => {
      if (!prompt.trim() || generating.isPending) return
      creating.clearError()
      void generating.run()
    },
    isGenerating: generating.isPending,
    create: creating.run,
    isCreating: creating.isPending,
    error: failure ?? generating.error ?? creating.error,
  }
}

export type AssetDrafts = ReturnType<typeof useAssetDrafts>
