import { lazy, Suspense, useState } from 'react'
import { requireSignedInAccount, useAppModalsStore, useHomeSnapshot } from '../../shell/index.ts'
import { HomeDashboard } from './home-dashboard.tsx'
import { useHomeDrafts } from './invitation/home-drafts.ts'

const CreateNovelModal = lazy(() =>
  import('../new-novel/index.ts').then((module) => ({ default: module.CreateNovelModal })),
)

/** The page at "/", with the dialog that it opens. */
export function HomeDashboardRoute() {
  const { createNovelModalOpen, openCreateNovelModal, closeCreateNovelModal } = useAppModalsStore()
  const home = useHomeSnapshot()
  const [idea, setIdea] = useState('')

  const startNovel = (firstIdea = '') => {
    if (!requireSignedInAccount()) return
    setIdea(firstIdea)
    openCreateNovelModal()
  }
  const close = () => {
    closeCreateNovelModal()
    setIdea('')
  }
  const finish = () => {
    if (idea) useHomeDrafts.getState().setIdea('')
    void home.refresh()
  }
  return (
    <>
      <HomeDashboard home={home} onCreateProjectClick={() => startNovel()} onIdea={startNovel} />
      <Suspense fallback={null}>
        {createNovelModalOpen && (
          <CreateNovelModal isOpen idea={idea} onClose={close} onProjectCreated={finish} />
        )}
      </Suspense>
    </>
  )
}
