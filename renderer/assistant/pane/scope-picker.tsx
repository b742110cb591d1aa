/*
 * Offers the global scope and one entry for each project, and turns the choice back into a scope.
 * It keeps no selection of its own: the shown value follows from the scope prop, and a choice goes
 * out through onChange. Until the project list has been read, the global entry is the sole option.
 */
import { Globe } from 'lucide-react'
import type { AssistantScope } from '../../../shared/assistant/index.ts'
import type { ProjectRecord } from '../../../shared/novel/index.ts'
import { BookCover, quillVane, Selector, useRead, useTranslation } from '../../shell/index.ts'

interface AiAssistantScopePickerProps {
  scope: AssistantScope
  onChange: (scope: AssistantScope) => void
}

/**
 * Shares one value space with the project ids, so no project may have this id: onChange tells the
 * global scope from a project by this value alone.
 */
const GLOBAL = '__global__'

/** Says what the conversation is about, and leads to those about something else. */
export function AiAssistantScopePicker({ scope, onChange }: AiAssistantScopePickerProps) {
  const { t } = useTranslation()
  const { value: projects } = useRead('projects', () => quillVane.listProjects(), { shows: ['novels'] })
  // A novel that is not there, or not yet, has no title to show.
  const isKnown = scope.scopeType === 'project' && projects?.some(({ id }) => id === scope.projectId)
  return (
    <Selector
      variant="ghost"
      label={t('ai.assistant.scopePicker')}
      isLabelHidden
      placeholder={projects && t('ai.assistant.scopePicker')}
      value={scope.scopeType === 'global' ? GLOBAL : isKnown ? scope.projectId : null}
      options={[
        { value: GLOBAL, label: t('ai.assistant.scopeGlobal'), icon: Globe },
        ...(projects ?? []).map((project) => ({
          value: project.id,
          label: (
            <span lang={project.language} className="manuscript text-(--color-text-primary)">
              {project.title}
            </span>
          ),
          icon: <Cover project={project} />,
        })),
      ]}
      onChange={(value) => {
        // An empty value is dropped, so the caller never gets a project scope without an id.
        if (value)
          onChange(value === GLOBAL ? { scopeType: 'global' } : { scopeType: 'project', projectId: value })
      }}
    />
  )
}

const Cover = ({ project: { title, genre, coverUrl, language } }: { project: ProjectRecord }) => (
  <BookCover title={title} genre={genre} coverUrl={coverUrl} lang={language} size="modal" />
)
