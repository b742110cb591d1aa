import { useNavigate } from '@tanstack/react-router'
import { useAiAssistantStore } from '../../../assistant/index.ts'
import { useTranslation } from '../../../shell/index.ts'

/** The way of a template to the assistant: to plan a novel with it, or to have it changed. */
export function useTemplateChatEntry() {
  const { t } = useTranslation()
  const navigate = useNavigate()
  return (templateId: string, title: string, action: 'create' | 'edit') => {
    const assistant = useAiAssistantStore.getState()
    assistant.requestNewDraft({ scopeType: 'global' })
    assistant.openAssistantWithComposerPrefill(
      action === 'create' ? '/create-novel-from-template ' : t('templates.edit.prompt'),
      { references: [{ type: 'template', templateId, label: title }] },
    )
    void navigate({ to: '/ai-assistant' })
  }
}
