import type { ProjectRecord } from '../../../shared/novel/index.ts'
import { type Read, useRead } from '../data/use-read.ts'
import { quillVane } from '../quill-vane.ts'

/** The novel's own record, the same for everybody who shows any of it. Null: it is gone, or lies in the trash. */
export const useNovel = (projectId: string | undefined): Read<ProjectRecord | null> =>
  useRead(`novel:${projectId}`, () => quillVane.getProject({ id: projectId! }), {
    shows: ['novels'],
    projectId,
    isEnabled: projectId !== undefined,
  })
