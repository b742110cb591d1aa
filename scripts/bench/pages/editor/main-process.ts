import { standIn } from '../../stand-in.ts'

export const state = { update: new Uint8Array() as Uint8Array }

standIn({
  connectChapterYjs: async () => ({ connectionToken: 'token', stateUpdate: state.update }),
  stageChapterYjsUpdate: async ({ clientUpdateId }) => ({ clientUpdateId }),
  commitChapterYjsUpdate: async () => ({ bodyRevision: 1, journaledAt: Date.now() }),
})
