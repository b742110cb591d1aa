import { definePorts } from '../../runtime/index.ts'

interface UpdatePorts {
  /** The chapter that a model reads right now. One that only waits for its review holds nobody up. */
  chapterUnderReview(): { projectId: string; chapterId: string } | undefined
}

export const { ports: updatePorts, connect: connectUpdatePorts } = definePorts<UpdatePorts>({
  chapterUnderReview: () => undefined,
})
