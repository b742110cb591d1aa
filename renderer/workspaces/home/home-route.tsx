/*
 * Joins the home page to its data, the draft of the first idea and the dialogs for a new, an
 * imported and a sample novel. The dashboard only reports clicks, and each of them has to pass
 * requireSignedInAccount before a dialog opens. Whether the create dialog is open is kept in the
 * store of the app's modals, and the other two share one local state. The idea goes to the
 * dashboard and to the create dialog alike, so a text begun in one goes on in the other.
 */
import { useEffect, useState } from 'react'
import {
  lateView,
  requireSignedInAccount,
  useAppModalsStore,
  useCloudSyncNudge,
  useHomeSnapshot,
  useProjectNavigation,
} from '../../shell/index.ts'
import { HomeDashboard } from './home-dashboard.tsx'
import { takeOverHomeDrafts, useHomeDraft } from './home-drafts.ts'

const CreateNovelModal = lateView(async () => (await import('../new-novel/index.ts')).CreateNovelModal)
const ImportNovelDialog = lateView(async () => (await import('../import-novel/index.ts')).ImportNovelDialog)
const SampleProjectDialog = lateView(
  async () => (await import('./invitation/sample-project-dialog.tsx')).SampleProjectDialog,
)

/** The page at "/", with the dialogs that it opens. */
export function HomeDashboardRoute() {
  const { createNovelModalOpen, openCreateNovelModal, closeCreateNovelModal } = useAppModalsStore()
  const home = useHomeSnapshot(['novels', 'outline', 'prose'])
  const idea = useHomeDraft('quillVane_firstIdea')
  useEffect(takeOverHomeDrafts, [])
  // The way back in the window's history leads out of the dialog too.
  useEffect(() => closeCreateNovelModal, [closeCreateNovelModal])

  // Above the shelf, which the first novel from the cloud brings in the place of the invitation.
  const nudge = useCloudSyncNudge()
  const { openProject } = useProjectNavigation()
  // One value for both dialogs, so import and sample can't be open together. Undefined means that
  // neither is.
  const [dialog, setDialog] = useState<'import' | 'sample'>()
  const startNovel = () => {
    // Without a signed-in account nothing opens here, and the click is not remembered for later.
    if (requireSignedInAccount()) openCreateNovelModal()
  }
  const open = (wanted: 'import' | 'sample') => {
    if (requireSignedInAccount()) setDialog(wanted)
  }
  return (
    <>
      <HomeDashboard
        home={home}
        nudge={nudge}
        idea={idea}
        onCreateProjectClick={startNovel}
        onImportProjectClick={() => open('import')}
        onSampleProjectClick={() => open('sample')}
      />
      {createNovelModalOpen && (
        <CreateNovelModal
          isOpen
          idea={idea.text}
          onIdeaChange={idea.onChange}
          onIdeaTaken={idea.end}
          onClose={closeCreateNovelModal}
        />
      )}
      {dialog === 'import' && (
        <ImportNovelDialog
          onClose={() => setDialog(undefined)}
          onImported={(projectId) => {
            // The dialog is closed first, so it doesn't depend on the navigation to go away.
            setDialog(undefined)
            openProject({ projectId })
          }}
        />
      )}
      {dialog === 'sample' && (
        <SampleProjectDialog
          onClose={() => setDialog(undefined)}
          onCreated={(projectId) => {
            setDialog(undefined)
            // The sample names the writing view as its destination, while an imported novel leaves
            // the choice to openProject.
            openProject({ projectId, destination: 'writing' })
          }}
        />
      )}
    </>
  )
}
