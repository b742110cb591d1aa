// Stands in for the bridge, which is there before any of the page's own code: it answers at once, so that only
// the page's work is measured.
export const state = { update: new Uint8Array() as Uint8Array }

const stop = () => {}
const answers: Record<string, (input: never) => unknown> = {
  connectChapterYjs: () => ({ connectionToken: 'token', stateUpdate: state.update }),
  stageChapterYjsUpdate: ({ clientUpdateId }: { clientUpdateId: string }) => ({ clientUpdateId }),
  commitChapterYjsUpdate: () => ({ bodyRevision: 1, journaledAt: Date.now() }),
}
Object.assign(window, {
  quillVane: new Proxy(
    {},
    {
      get: (_, member: string) =>
        member.startsWith('on') ? () => stop : async (input: never) => answers[member]?.(input) ?? null,
    },
  ),
})
