/*
 * Keeps the account summary and the linked identities together as one view that moves between
 * signed out, loading, error and ready. A full refresh asks for both at once, while a reload asks
 * for the identities alone and merges them into a view that is already ready. Each of the two
 * first invalidates the other's reader, and clearing invalidates both.
 */
import { create } from 'zustand'
import type { AccountSummary, LinkedIdentity } from '../../../shared/account/requests.ts'
import { createLatestOnlyFetcher } from '../data/latest-only.ts'
import { quillVane } from '../quill-vane.ts'
import { useAuthStore } from './auth-store.ts'

type AccountView =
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
  // allSettled keeps the two outcomes apart, so a failed identities request does not cost the
  // summary.
  const readAccount = createLatestOnlyFetcher(
    () => Promise.allSettled([quillVane.accountGetSummary(), quillVane.listLinkedIdentities()]),
    ([summary, identities]) => {
      // Without a summary there is no ready view, even if the identities came: a rejected request
      // gives 'summary_failed', a null answer 'unknown'.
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
  )
  const readIdentities = createLatestOnlyFetcher(
    () => quillVane.listLinkedIdentities(),
    (identities) => showIdentities(identities),
    () => showIdentities(null),
  )
  // Null stands for a failed reload: two identities on screen stay there and identitiesFailed
  // turns true. An empty list is a success and replaces them.
  function showIdentities(identities: LinkedIdentity[] | null) {
    const { view } = get()
    // The view may have changed while the request ran, and only a ready one has a summary to keep.
    if (view.status !== 'ready') return
    set({ view: { ...view, identities: identities ?? view.identities }, identitiesFailed: !identities })
  }

  return {
    view: { status: 'signed_out' },
    identitiesFailed: false,

    async refresh({ showLoading = true } = {}) {
      if (!useAuthStore.getState().isAuthenticated) {
        get().clear()
        return
      }
      readIdentities.invalidate()
      if (showLoading && get().view.status !== 'ready') set({ view: { status: 'loading' } })
      await readAccount()
    },

    async reloadIdentities() {
      // What is loading brings the identities with it.
      if (get().view.status !== 'ready') return
      readAccount.invalidate()
      await readIdentities()
    },

    clear() {
      readAccount.invalidate()
      readIdentities.invalidate()
      set({ view: { status: 'signed_out' }, identitiesFailed: false })
    },
  }
})
