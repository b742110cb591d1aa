import { createContext, type ReactNode, useContext } from 'react'
import { quillVane, useRead } from '../../shell/index.ts'

const NovelLanguageContext = createContext<string | undefined>(undefined)

/** For the cards of a conversation: its author's words are set and read aloud in the language of their novel. */
export function NovelLanguage({ projectId, children }: { projectId?: string; children: ReactNode }) {
  const { value } = useRead(
    `novel-language:${projectId}`,
    async () => (await quillVane.getProject({ id: projectId! }))?.language ?? null,
    { shows: ['novels'], projectId, isEnabled: projectId !== undefined },
  )
  return <NovelLanguageContext value={value ?? undefined}>{children}</NovelLanguageContext>
}

export const useNovelLanguage = () => useContext(NovelLanguageContext)
