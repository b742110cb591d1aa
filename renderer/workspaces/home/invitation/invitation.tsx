/*
 * Welcomes an author who has no novels yet, with a sheet for the first idea and buttons to create,
 * import or try a sample. The idea goes into useHomeConversation, which gives back what the sheet
 * shows and does, and also the trouble that is shown below it. The notices about a lost session
 * and cloud sync stand above the title.
 */
import { BookOpen, FileInput, Plus } from 'lucide-react'
import { Button, Heading, Text } from '../../../kit/index.ts'
import {
  CloudSyncCard,
  type CloudSyncNudge,
  LostSessionNotice,
  TOUR_TARGETS,
  useTranslation,
} from '../../../shell/index.ts'
import { ConversationTrouble } from '../conversation/conversation-trouble.tsx'
import { useHomeConversation } from '../conversation/use-home-conversation.ts'
import type { HomeDraft } from '../home-drafts.ts'
import { BookshelfComposer } from './bookshelf-composer.tsx'

interface InvitationProps {
  nudge: CloudSyncNudge
  /**
   * It reaches the sheet only by way of the conversation hook, never directly.
   */
  idea: HomeDraft
  /**
   * These three only report the click. Whether a dialog may open is decided by the caller.
   */
  onCreateProjectClick: () => void
  onImportProjectClick: () => void
  onSampleProjectClick: () => void
}

/** In place of an empty shelf. */
export function Invitation({
  nudge,
  idea,
  onCreateProjectClick,
  onImportProjectClick,
  onSampleProjectClick,
}: InvitationProps) {
  const { t } = useTranslation()
  // Whatever is left beside trouble and send is spread into the composer, so it has to supply
  // text, onChange and isPending. A field renamed in the hook has to be renamed there as well.
  const { trouble, send, ...composer } = useHomeConversation(idea, '/create-novel')
  return (
    <section className="flex min-h-full flex-col justify-center px-8 pb-10">
      <div className="mx-auto w-full max-w-160">
        <LostSessionNotice className="mb-8" />
        <CloudSyncCard nudge={nudge} className="mb-8" />
        <Heading level={1}>{t('dashboard.invitation.title')}</Heading>
        <Text as="p" color="secondary" className="mt-1">
          {t('dashboard.invitation.subtitle')}
        </Text>
        <div data-tour={TOUR_TARGETS.shelf}>
          <BookshelfComposer {...composer} onSend={send} />
        </div>
        {trouble !== undefined && <ConversationTrouble trouble={trouble} className="mt-3" />}
        <div className="-ms-3 mt-5 flex flex-wrap gap-2">
          <Button
            variant="ghost"
            icon={Plus}
            label={t('dashboard.createNovel.title')}
            onClick={onCreateProjectClick}
          />
          <Button
            variant="ghost"
            icon={FileInput}
            label={t('import.dialog.title')}
            onClick={onImportProjectClick}
          />
          <Button
            variant="ghost"
            icon={BookOpen}
            label={t('product.sample.title')}
            onClick={onSampleProjectClick}
          />
        </div>
      </div>
    </section>
  )
}
