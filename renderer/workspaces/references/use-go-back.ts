import { useRouter } from '@tanstack/react-router'
import type { ReferencesSearch } from './search.ts'

/** The list comes back as it was left. Whoever has come by another way finds it, too. */
export function useGoBack() {
  const router = useRouter()
  return (list: ReferencesSearch) => {
    if (router.state.location.state.cameFromList) router.history.back()
    else void router.navigate({ to: '/references', search: list })
  }
}
