import { create } from 'zustand'
import type { AccountSummary, LinkedIdentity } from '../../../shared/account/requests.ts'
import { quillVane } from '../quill-vane.ts'
import { useAuthStore } from './auth-store.ts'

export type AccountView =
  | { status: 'signed_out' }
  | { status: 'loading' }
  | { status: 'error'; kind: 'summary_failed' | 'unknown' }
  /** Without identities their request failed. */
  | { status: 'ready'; summary: AccountSummary; identities: LinkedIdentity[] | null }

interface AccountState {
  view: AccountView
  identitiesFailed: boolean
  /** A summary that is on screen stays there until the new one has come. */
  refresh: (options?: { showLoading?: boolean }) => Promise<void>
  reloadIdentities: () => Promise<void>
  clear: () => void
}

/** What the account's own service says about it, once for every place that shows it. */
export const useAccountStore = create<AccountState>()((set, get) => {
  /** An answer of an older generation is dropped. */
  let generation = 0

  return {
    view: { status: 'signed_out' },
    identitiesFailed: false,

    async refresh({ showLoading = true } = {}) {
      if (!useAuthStore.getState().isAuthenticated) {
        get().clear()
        return
      }
      const asked = ++generation
      if (showLoading && get().view.status !== 'ready') set({ view: { status: 'loading' } })
      const [summary, identities] = await Promise.allSettled([
        quillVane.accountGetSummary(),
        quillVane.listLinkedIdentities(),
      ])
      if (asked !== generation) return
      if (summary.status === 'rejected' || summary.value === null) {
        const kind = summary.status === 'rejected' ? 'summary_failed' : 'unknown'
        set({ view: { status: 'error', kind }, identitiesFailed: false })
        return
      }
      const hasFailed = identities.status === 'rejected'
      set({
        view: { status: 'ready', summary: summary.value, identities: hasFailed ? null : identities.value },
        identitiesFailed: hasFailed,
      })
    },

    async reloadIdentities() {
      // What is loading brings the identities with it.
      if (get().view.status !== 'ready') return
      const asked = ++generation
      const identities = await quillVane.listLinkedIdentities().catch(() => null)
      const { view } = get()
      if (asked !== generation || view.status !== 'ready') return
      set({ view: { ...view, identities: identities ?? view.identities }, identitiesFailed: !identities })
    },

    clear() {
      generation += 1
      set({ view: { status: 'signed_out' }, identitiesFailed: false })
    },
  }
})
