/*
 * Ties the commands of an open novel to what they do. Creating goes through `useWritingCreate`,
 * moving through the one helper `go`, and exporting is left to the caller's callback.
 */
import type { WorkspaceDestination } from '../../../shared/novel/index.ts'
import { useAppStore, useCommandHandler, useProjectNavigation } from '../../shell/index.ts'
import { useWritingCreate } from './use-writing-create.ts'

/** What the author can ask of an open novel from anywhere in it. */
export function useProjectPaletteCommands(projectId: string, openExport: () => void): void {
  const { selectProjectDestination } = useProjectNavigation()
  const create = useWritingCreate(projectId)
  useCommandHandler('writing.newChapter', () => create('chapter'))
  useCommandHandler('writing.newVolume', () => create('volume'))
  useCommandHandler('project.exportNovel', openExport)
  const go = (destination: WorkspaceDestination) => selectProjectDestination({ projectId, destination })
  useCommandHandler('project.goToWorkHome', () => go('work_home'))
  useCommandHandler('project.goToWriting', () => go('writing'))
  useCommandHandler('project.goToOutline', () => go('outline'))
  useCommandHandler('project.goToProjectSettings', () => go('settings'))
  useCommandHandler('project.openReferenceLibrary', () => go('reference_library'))
  useCommandHandler('project.searchLibrary', () => {
    // The search is put into the store before the move, so that the request already lies there
    // when the library is drawn. The other way round, the library could appear without it.
    useAppStore.getState().requestLibrarySearch({ projectId })
    go('reference_library')
  })
}
