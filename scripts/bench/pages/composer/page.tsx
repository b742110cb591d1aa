// First, because the pages' code looks for the bridge while it is loaded.
import '../assistant-pane/main-process.ts'
import { createRoot } from 'react-dom/client'
import '../../../../renderer/kit/page.css'
import { useAiAssistantStore } from '../../../../renderer/assistant/assistant-store.ts'
import { Composer } from '../../../../renderer/assistant/composer/index.ts'
import { AgentRunRegistryContext, agentRunRegistry } from '../../../../renderer/assistant/runs/index.ts'
import { loadAssistantTexts, selectAccountStorage } from '../../../../renderer/shell/index.ts'

selectAccountStorage('mei')
// The draft belongs to the session that the composer below is given.
agentRunRegistry.beginDraft('s')
// The texts are loaded before the first drawing, so the composer never renders without them.
await loadAssistantTexts()
createRoot(document.querySelector('#root')!).render(
  <div className="w-[400px]">
    <AgentRunRegistryContext value={agentRunRegistry}>
      <Composer
        sessionId="s"
        scope={{ scopeType: 'project', projectId: 'p' }}
        centered={false}
        persistDraft={async () => {}}
      />
    </AgentRunRegistryContext>
    <textarea className="h-[180px] w-full" />
  </div>,
)

Object.assign(window, {
  page: {
    // Gives both fields the same message. The composer takes it through its store, while the text
    // area isn't controlled by React and so keeps a value that is set on it directly.
    write(text: string): void {
      useAiAssistantStore.getState().prefillComposer(text)
      document.querySelector('textarea')!.value = text
    },
  },
})
