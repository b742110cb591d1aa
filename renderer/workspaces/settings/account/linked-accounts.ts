import type { LinkedIdentity, SignInProvider } from '../../../../shared/account/requests.ts'

export const LINK_PROVIDERS = [
  { id: 'google', label: 'Google' },
  { id: 'apple', label: 'Apple' },
] as const satisfies readonly { id: SignInProvider; label: string }[]

export interface LinkedAccount {
  provider: SignInProvider
  label: string
  email: string | undefined
  linked: boolean
}

/** The ways to sign in, with those that lead to this account; undefined when nobody could say which do. */
export function resolveLinkedAccounts(
  identities: readonly LinkedIdentity[] | null,
): LinkedAccount[] | undefined {
  return identities
    ? LINK_PROVIDERS.map(({ id, label }) => {
        const identity = identities.find(({ provider }) => provider === id)
        return { provider: id, label, email: identity?.email || undefined, linked: identity !== undefined }
      })
    : undefined
}

/** With whom an author can prove who they are. Somebody must always be able to. */
export function resolveReauthMethods(identities: readonly LinkedIdentity[] | null): readonly LinkedAccount[] {
  const all = resolveLinkedAccounts(identities ?? []) ?? []
  const linked = all.filter((account) => account.linked)
  return linked.length > 0 ? linked : all
}
