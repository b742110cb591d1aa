import { create } from 'zustand'
import type { InstallAnswer, UpdateState } from '../../../shared/updates/index.ts'
import { requireSignedInAccount } from '../account/auth-store.ts'
import { quillVane } from '../quill-vane.ts'

interface UpdateStore {
  /** Null until the main process has told it. */
  state: UpdateState | null
  installing: boolean
  /** What became of the last wish to install; null while that is being found out. */
  installResult: InstallAnswer | null
  /** This window takes no input any more, because the program is about to end. */
  isPreparing: boolean
  /** Reads how updates stand, and hears of every change from then on. */
  follow: () => void
  check: () => Promise<void>
  download: () => Promise<void>
  install: () => Promise<void>
  skip: () => Promise<void>
}

/** Whoever is not signed in is asked to be. What fails here, the state says. */
const whenSignedIn = async (act: () => Promise<unknown>): Promise<void> => {
  if (requireSignedInAccount()) await act().catch(() => {})
}

/** How the program's own updates stand, as the main process sees it. */
export const useUpdateStore = create<UpdateStore>()((set, get) => {
  let isFollowing = false
  return {
    state: null,
    installing: false,
    installResult: null,
    isPreparing: false,

    follow() {
      if (isFollowing) return
      isFollowing = true
      quillVane.onUpdateEvent(({ state }) => set({ state: state as UpdateState }))
      quillVane.getUpdateState().then(
        (state) => set({ state: get().state ?? state }),
        () => (isFollowing = false),
      )
    },
    check: () => whenSignedIn(() => quillVane.checkForUpdates()),
    download: () => whenSignedIn(() => quillVane.downloadUpdate()),
    skip: () =>
      whenSignedIn(async () => {
        const version = get().state?.info?.version
        if (version) set({ state: await quillVane.skipUpdateVersion({ version }) })
      }),
    install: () =>
      whenSignedIn(async () => {
        if (get().installing) return
        set({ installing: true, installResult: null })
        const installResult = await quillVane
          .installUpdate()
          .catch((): InstallAnswer => ({ status: 'failed', code: 'INSTALL_FAILED' }))
        set({ installing: false, installResult })
      }),
  }
})
