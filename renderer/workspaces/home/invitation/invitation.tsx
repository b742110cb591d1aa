import { BookOpen, FileInput, Plus } from 'lucide-react'
import { Button, Heading, Text } from '../../../kit/index.ts'
import { LostSessionNotice, useTranslation } from '../../../shell/index.ts'
import { BookshelfComposer, type IdeaDraft } from './bookshelf-composer.tsx'

interface InvitationProps {
  idea: IdeaDraft
  onCreateProjectClick: () => void
  onImportProjectClick: () => void
  onSampleProjectClick: () => void
}

/** In place of an empty shelf. */
export function Invitation({
  idea,
  onCreateProjectClick,
  onImportProjectClick,
  onSampleProjectClick,
}: InvitationProps) {
  const { t } = useTranslation()
  return (
    <section className="flex min-h-full flex-col justify-center px-8 pb-10">
      <div className="mx-auto w-full max-w-160">
        <LostSessionNotice className="mb-8" />
        <Heading level={1}>{t('dashboard.invitation.title')}</Heading>
        <Text as="p" color="secondary" className="mt-1">
          {t('dashboard.invitation.subtitle')}
        </Text>
        <BookshelfComposer draft={idea} onSend={onCreateProjectClick} />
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
