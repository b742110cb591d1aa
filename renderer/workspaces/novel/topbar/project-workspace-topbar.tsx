/*
 * Draws the bar above an open novel: the way back, its cover and title, the switch between
 * destinations, the assistant's button and a menu of actions. The width of the main content
 * settles `isCompact`, which goes to the back button, the switch and the assistant's button, so
 * that they shrink together. Moving about goes out through the callbacks, while the menu takes its
 * actions from `useNovelActions`.
 */
import { ArrowLeft, Ellipsis, FileOutput, Pencil, Trash2 } from 'lucide-react'
import type { ProjectRecord, WorkspaceDestination } from '../../../../shared/novel/index.ts'
import { AiAssistantEntryButton } from '../../../assistant/index.ts'
import { Button, DropdownMenu, Text } from '../../../kit/index.ts'
import { BookCover, useMainContentWidth, useTranslation } from '../../../shell/index.ts'
import type { Destination } from '../destinations.ts'
import { useNovelActions } from '../novel-actions.ts'
import { DestinationSwitch } from './destination-switch.tsx'

interface ProjectWorkspaceTopbarProps {
  project: ProjectRecord
  destination: Destination
  onBack: () => void
  onSelectDestination: (id: WorkspaceDestination) => void
}

/**
 * Measured on the main content and not on the window. The comparison is strict: 899 is compact,
 * 900 is not.
 */
const COMPACT_BELOW_PX = 900

export function ProjectWorkspaceTopbar({
  project,
  destination,
  onBack,
  onSelectDestination,
}: ProjectWorkspaceTopbarProps) {
  const { t } = useTranslation()
  // Takes no project, so the hook settles which novel these act on, not the `project` prop.
  const actions = useNovelActions()
  const isCompact = useMainContentWidth((width) => width < COMPACT_BELOW_PX)
  // The language is that of the manuscript and may differ from that of the interface. It goes into
  // `lang` beside the title, since fonts and screen readers go by it.
  const { title, genre, coverUrl, language } = project
  return (
    <header className="flex h-12 shrink-0 items-center gap-3 ps-2 pe-3">
      <Button
        variant="ghost"
        icon={ArrowLeft}
        isIconOnly={isCompact}
        label={t('novel.workspace.backToLibrary')}
        onClick={onBack}
      />
      <div className="flex min-w-0 flex-1 items-center gap-2">
        <span aria-hidden="true">
          <BookCover title={title} genre={genre} coverUrl={coverUrl} lang={language} size="modal" />
        </span>
        <Text maxLines={1} weight="semibold" lang={language} className="manuscript">
          {title}
        </Text>
      </div>
      <DestinationSwitch
        label={title}
        destination={destination}
        isCompact={isCompact}
        onSelect={onSelectDestination}
      />
      <div className="flex flex-1 justify-end gap-1">
        <AiAssistantEntryButton iconOnly={isCompact} />
        <DropdownMenu
          hasChevron={false}
          alignment="end"
          button={{
            variant: 'ghost',
            isIconOnly: true,
            icon: Ellipsis,
            label: t('novel.hero.moreActions'),
          }}
          items={[
            { label: t('novel.hero.editInfo'), icon: Pencil, onClick: actions.edit },
            { label: t('novel.export.sectionTitle'), icon: FileOutput, onClick: actions.export },
            {
              label: t('novel.hero.deleteNovel'),
              icon: Trash2,
              variant: 'destructive',
              onClick: actions.delete,
            },
          ]}
        />
      </div>
    </header>
  )
}
