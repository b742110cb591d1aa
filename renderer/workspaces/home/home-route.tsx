import { lazy, Suspense, useEffect } from 'react'
import { requireSignedInAccount, useAppModalsStore, useHomeSnapshot } from '../../shell/index.ts'
import { HomeDashboard } from './home-dashboard.tsx'
import { takeOverFirstIdea, useHomeDrafts } from './invitation/home-drafts.ts'

const CreateNovelModal = lazy(() =>
  import('../new-novel/index.ts').then((module) => ({ default: module.CreateNovelModal })),
)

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
      <Suspense fallback={null}>
        {createNovelModalOpen && (
          <CreateNovelModal isOpen idea={idea.trim()} onClose={close} onProjectCreated={() => setIdea('')} />
        )}
      </Suspense>
    </>
  )
}
