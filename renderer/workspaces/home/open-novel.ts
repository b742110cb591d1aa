import { useRouter } from '@tanstack/react-router'
import { PROJECT_PATH, useProjectNavigation } from '../../shell/index.ts'

/** Opens a novel's workspace; undefined while the program has no page for it. */
export function useOpenNovel(): ReturnType<typeof useProjectNavigation>['openProject'] | undefined {
  const { openProject } = useProjectNavigation()
  return PROJECT_PATH in useRouter().routesByPath ? openProject : undefined
}
