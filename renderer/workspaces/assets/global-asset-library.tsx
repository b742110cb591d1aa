/*
 * Shows the assets of all novels as a table and leads from a mention of an asset to the chapter
 * where it stands. The workspace hands a mention back to the page, which goes to the route of that
 * novel, notes the mention and opens the writing view, each step after the one before.
 */
import { useNavigate } from '@tanstack/react-router'
import type { AssetMention } from '../../../shared/story/index.ts'
import { AiAssistantEntryButton } from '../../assistant/index.ts'
import { TourHelpButton } from '../../guide/index.ts'
import { noteMention, PageHead, PROJECT_PATH, useAppStore, useTranslation } from '../../shell/index.ts'
import { AssetManagementWorkspace } from './asset-management-workspace.tsx'
import { useNovels } from './library/use-novels.ts'

/** The page at "/assets": the assets of all novels. */
export function GlobalAssetLibrary() {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const novels = useNovels()
  const openMention = async (mention: AssetMention) => {
    const { projectId, chapterId } = mention
    await navigate({ to: PROJECT_PATH, params: { projectId } })
    // Only now: a novel that can't be opened must leave no note behind.
    noteMention(mention)
    // Read from the store at the moment of the press: the page doesn't subscribe, so changes there
    // don't draw it again.
    useAppStore.getState().enterProjectWorkspace(projectId, { destination: 'writing', chapterId })
  }
  return (
    <AssetManagementWorkspace
      header={
        <PageHead
          title={t('assets.globalLibrary.title')}
          note={t('assets.globalLibrary.description')}
          actions={
            <>
              <TourHelpButton tourId="assets" />
              <AiAssistantEntryButton iconOnly />
            </>
          }
          className="pb-5"
        />
      }
      defaultViewMode="table"
      novels={novels}
      onOpenMention={(mention) => void openMention(mention)}
    />
  )
}
