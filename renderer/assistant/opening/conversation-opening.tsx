/*
 * Fills the place of a conversation without messages, either with a way to get a model or with a
 * few things to ask. The providers decide between the two. After that the scope picks the wording,
 * and the suggestions are worked out from the tools, novels and chapters that have been read. A
 * press on a suggestion sends nothing from here: its longer text goes to the store's
 * prefillComposer, addressed to this session.
 */
import { useNavigate } from '@tanstack/react-router'
import type { AssistantScope } from '../../../shared/assistant/index.ts'
import { Button, Heading } from '../../kit/index.ts'
import { useModelProviders } from '../../models/index.ts'
import {
  cn,
  quillVane,
  TextAroundName,
  useAppModalsStore,
  useAppStore,
  useAuthStore,
  useRead,
  useTranslation,
} from '../../shell/index.ts'
import { useAiAssistantStore } from '../assistant-store.ts'
import { resolveAssistantSuggestions, type Suggestion } from './suggestions.ts'

interface ConversationOpeningProps {
  sessionId: string
  scope: AssistantScope
  /**
   * True where the pane is a page of its own: the column then stays in the middle and at most 860
   * pixels wide.
   */
  centered: boolean
}

/** In the place of a conversation that has not begun. */
export function AssistantConversationOpening({ sessionId, scope, centered }: ConversationOpeningProps) {
  const { value: providers } = useModelProviders()
  // Has three states: undefined while the providers are not read, false where none will do, true
  // where one will. Key and default model must belong to the same provider, so one with just a key
  // and another with just a model still give false, as does an empty list.
  const hasModel = providers?.some(({ hasApiKey, defaultModel }) => hasApiKey && defaultModel !== '')
  return (
    <div className="flex min-h-0 grow flex-col overflow-y-auto">
      {/* Beside the field in which it goes on. */}
      <div
        className={cn(
          'mt-auto flex flex-col gap-3 px-6 pt-4 pb-3',
          centered && 'mx-auto w-full max-w-[860px] px-[clamp(24px,10%,80px)]',
        )}
      >
        {/* Nothing until it is known: a page must not speak of a missing model for a moment. */}
        {hasModel === false && <NoModelGuestCallout />}
        {hasModel && <AssistantEmptyState sessionId={sessionId} scope={scope} />}
      </div>
    </div>
  )
}

/**
 * Serves guests and signed-in authors alike. The same flag picks title, body, label and action, so
 * what the button says fits what it does: settings for those who are signed in, the sign-in dialog
 * for the others.
 */
function NoModelGuestCallout() {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const isAuthenticated = useAuthStore((auth) => auth.isAuthenticated)
  const openAuthModal = useAppModalsStore((modals) => modals.openAuthModal)
  return (
    <>
      <Words
        title={t(isAuthenticated ? 'ai.assistant.noModel.configureTitle' : 'ai.assistant.noModel.guestTitle')}
        body={t(isAuthenticated ? 'ai.assistant.noModel.configureBody' : 'ai.assistant.noModel.guestBody')}
      />
      <Button
        variant="primary"
        className="self-start"
        label={t(
          isAuthenticated ? 'ai.assistant.noModel.configureAction' : 'ai.assistant.noModel.guestAction',
        )}
        onClick={() =>
          isAuthenticated ? void navigate({ to: '/settings', search: { tab: 'ai' } }) : openAuthModal()
        }
      />
    </>
  )
}

/**
 * The suggestions arrive with the best first, which is why the first place gets the stronger
 * button. While they are still being read the list is empty, and the group with its label is left
 * out.
 */
function AssistantEmptyState({ sessionId, scope }: Omit<ConversationOpeningProps, 'centered'>) {
  const { t } = useTranslation()
  const isInNovel = scope.scopeType === 'project'
  const suggestions = useSuggestions(scope)
  return (
    <>
      <Words
        title={t(isInNovel ? 'ai.assistant.projectOpener' : 'ai.assistant.globalOpener')}
        body={t(isInNovel ? 'ai.assistant.projectDescription' : 'ai.assistant.globalDescription')}
      />
      {suggestions.length > 0 && (
        <div role="group" aria-label={t('ai.assistant.suggestionsLabel')} className="-mx-3 flex flex-col">
          {suggestions.map(({ id, values, language }, place) => {
            // A suggestion names one thing at most: a rule gives a chapter, a novel or an empty
            // object. For planNext and fromIdea the name is therefore undefined, and the text is
            // shown as it is.
            const [name] = Object.values(values)
            // Asked for without the values, because TextAroundName sets the name in as an element
            // with its own language. The label is a plain string and gets the values directly.
            const text = t(`ai.assistant.suggestion.${id}`)
            return (
              <Button
                key={id}
                variant={place === 0 ? 'secondary' : 'ghost'}
                data-suggestion-id={id}
                label={t(`ai.assistant.suggestion.${id}`, values)}
                onClick={() =>
                  useAiAssistantStore
                    .getState()
                    .prefillComposer(t(`ai.assistant.suggestion.${id}.text`, values), {
                      sessionId,
                      mode: 'replace',
                    })
                }
                className="justify-start font-normal text-(--color-text-primary)"
              >
                <span className="truncate">
                  {name === undefined ? (
                    text
                  ) : (
                    <TextAroundName text={text} lang={language}>
                      {name}
                    </TextAroundName>
                  )}
                </span>
              </Button>
            )
          })}
        </div>
      )}
    </>
  )
}

/**
 * The heading has the look of level 3 but counts as level 2 for assistive technology.
 */
function Words({ title, body }: { title: string; body: string }) {
  return (
    <div className="flex flex-col gap-1">
      <Heading level={3} accessibilityLevel={2}>
        {title}
      </Heading>
      <p className="text-(--color-text-secondary)">{body}</p>
    </div>
  )
}

/** Each with the language of the novel from which its title is. */
function useSuggestions(scope: AssistantScope): readonly (Suggestion & { language?: string })[] {
  const projectId = scope.scopeType === 'project' ? scope.projectId : undefined
  // The key holds the type of the scope and no project id, so it stays the same from one novel to
  // another.
  const tools = useRead(`assistant-tools:${scope.scopeType}`, () => quillVane.listAiAssistantTools(scope))
  const projects = useRead('projects', () => quillVane.listProjects(), { shows: ['novels'] })
  // Hooks must run on every render, so outside of novels this one still runs and gives an empty
  // list without asking for chapters.
  const chapters = useRead(
    `chapters:${projectId}`,
    async () => (projectId === undefined ? [] : quillVane.listChapters({ projectId })),
    { shows: ['outline', 'prose'], projectId },
  )
  const openChapterId = useAppStore(({ selectedChapterId }) => selectedChapterId)
  // Waits for all three, so that no suggestion appears and is then replaced. Empty lists are
  // truthy and pass: an author without novels still gets fromIdea. The return has to stay below
  // the hooks.
  if (!tools.value || !projects.value || !chapters.value) return []
  const { value: novels } = projects
  // In a novel the language is found by its id and is the same for each suggestion. Outside, a
  // suggestion carries a title and no id, so the title finds it, and fromIdea is left without one.
  return resolveAssistantSuggestions(scope.scopeType, {
    tools: tools.value,
    projects: novels,
    chapters: chapters.value,
    openChapterId,
  }).map((suggestion) => ({
    ...suggestion,
    language: novels.find(({ id, title }) =>
      projectId === undefined ? title === suggestion.values.novel : id === projectId,
    )?.language,
  }))
}
