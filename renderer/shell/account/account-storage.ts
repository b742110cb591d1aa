interface AccountStorage {
  readonly owner: string | null
  keys(): string[]
  getItem(key: string): string | null
  setItem(key: string, value: string): void
  removeItem(key: string): void
}

let selectedOwner: string | null = null

/** Every account has keys of its own; signed out there is nothing to read and nowhere to write. */
function storageOf(owner: string | null): AccountStorage {
  const named = (key: string) => `account:${encodeURIComponent(owner ?? '')}:${key}`
  return {
    owner,
    keys: () =>
      owner === null
        ? []
        : Object.keys(localStorage).flatMap((key) =>
            key.startsWith(named('')) ? key.slice(named('').length) : [],
          ),
    getItem: (key) => (owner === null ? null : localStorage.getItem(named(key))),
    setItem: (key, value) => {
      if (owner !== null) localStorage.setItem(named(key), value)
    },
    removeItem: (key) => {
      if (owner !== null) localStorage.removeItem(named(key))
    },
  }
}

export function selectAccountStorage(userId: string | null): void {
  selectedOwner = userId
}

/** The storage of whoever is selected now, for work that must not move on to the next account. */
export function captureAccountStorage(): AccountStorage {
  return storageOf(selectedOwner)
}

/** The storage of whoever is selected at the moment of each call. */
export const accountStorage: Omit<AccountStorage, 'owner'> = {
  keys: () => storageOf(selectedOwner).keys(),
  getItem: (key) => storageOf(selectedOwner).getItem(key),
  setItem: (key, value) => storageOf(selectedOwner).setItem(key, value),
  removeItem: (key) => storageOf(selectedOwner).removeItem(key),
}
