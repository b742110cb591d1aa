import { useState } from 'react'
import type { AssetDetail, AssetDraft } from '../../../../shared/story/index.ts'
import {
  describeModelFailure,
  type Language,
  quillVane,
  useAction,
  useTranslation,
  useUnsavedForm,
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
  /** For which form they are made: each has its own. */
  formKey: string
  /** The open novel, whose assets the model doesn't propose again. */
  projectId: string | undefined
  language: Language
  onCreated: (asset: AssetDetail) => void
}

/** What the model makes of a description, until the author has created it or turned it down. */
export function useAssetDrafts({ formKey, projectId, language, onCreated }: AssetDraftsOptions) {
  const { t } = useTranslation()
  const form = useUnsavedForm<{ prompt: string; drafts: readonly ShownDraft[] }>(
    `quillVane_assetDrafts:${formKey}`,
    { prompt: '', drafts: [] },
  )
  const { prompt, drafts } = form.fields
  const setDrafts = (changed: readonly ShownDraft[]) => form.change({ drafts: changed })
  const [failure, setFailure] = useState<string>()

  const generating = useAction(async () => {
    setFailure(undefined)
    try {
      const { assets } = await quillVane.generateAssets({ prompt: prompt.trim(), projectId, language })
      // The author may have worked on the drafts before: only new ones take their place.
      if (assets.length === 0) return setFailure(t('assets.aiCreate.noResults'))
      setDrafts(
        assets.map((draft) => ({ ...draft, key: crypto.randomUUID(), isSelected: true, isExpanded: false })),
      )
    } catch (error) {
      const said = await describeModelFailure(error)
      if (said === undefined) throw error
      setFailure(said)
    }
  }, 'assets.aiCreate.error')

  // A draft leaves the list once it is created: what comes after a failure is not created a second time.
  const creating = useAction(async (linkedProjectId: string | null) => {
    let left = drafts
    for (const { key, isSelected, type, name, coreSetting, tags, importance } of drafts) {
      if (!isSelected) continue
      const filledIn = { ...createAssetForm(type, linkedProjectId), name, coreSetting, tags, importance }
      const asset = await createAssetFromForm(filledIn)
      left = left.filter((draft) => draft.key !== key)
      setDrafts(left)
      onCreated(asset)
    }
    return true
  }, 'assets.workspace.createAssetError')

  const { keptAt, startOver, end } = form
  return {
    /** They outlive the program, as the rest of the dialog does. */
    keptAt,
    startOver,
    end,
    prompt,
    setPrompt: (changed: string) => form.change({ prompt: changed }),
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
