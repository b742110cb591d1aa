import { useEffect } from 'react'
import { lateView, requireSignedInAccount, useAppModalsStore, useHomeSnapshot } from '../../shell/index.ts'
import { HomeDashboard } from './home-dashboard.tsx'
import { takeOverFirstIdea, useHomeDrafts } from './invitation/home-drafts.ts'

const CreateNovelModal = lateView(async () => (await import('../new-novel/index.ts')).CreateNovelModal)

/** The page at "/", with the dialog that it opens. */
export function HomeDashboardRoute() {
  const { createNovelModalOpen, openCreateNovelModal, closeCreateNovelModal } = useAppModalsStore()
  const home = useHomeSnapshot()
  const { idea, setIdea } = useHomeDrafts()
  useEffect(takeOverFirstIdea, [])
  // The way back in the window's history leads out of the dialog too.
  useEffect(() => closeCreateNovelModal, [closeCreateNovelModal])

  const startNovel = () => {
    if (requireSignedInAccount()) openCreateNovelModal()
  }
  const close = () => {
    closeCreateNovelModal()
    // Also for a novel that was made before something went wrong.
    void home.refresh()
  }
  return (
    <>
      <HomeDashboard home={home} onCreateProjectClick={startNovel} />
      {createNovelModalOpen && (
        <CreateNovelModal isOpen idea={idea.trim()} onClose={close} onProjectCreated={() => setIdea('')} />
      )}
    </>
  )
}
