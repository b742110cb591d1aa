/*
 * Offers three actions on the novel as a whole: editing its details, exporting it and deleting it.
 * The buttons call the handlers that useNovelActions returns; the component itself takes no props
 * and keeps no state. An automatic margin pushes the button for deletion to the far end of the
 * row, away from the other two.
 */
import { FileOutput, Pencil, Trash2 } from 'lucide-react'
import { Button } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { useNovelActions } from '../novel-actions.ts'
import { SectionHeader } from './section-header.tsx'

/** What the shelf says of the novel, and what becomes of it as a whole. */
export function NovelInfo() {
  const { t } = useTranslation()
  const actions = useNovelActions()
  return (
    <section aria-labelledby="novel-info" className="flex flex-col gap-6">
      <SectionHeader
        id="novel-info"
        title={t('novel.settings.nav.info')}
        description={t('novel.settings.infoDescription')}
      />
      <div className="flex flex-wrap gap-2">
        <Button icon={Pencil} label={t('novel.hero.editInfo')} onClick={actions.edit} />
        <Button icon={FileOutput} label={t('novel.export.sectionTitle')} onClick={actions.export} />
        <Button
          variant="ghost"
          icon={Trash2}
          label={t('novel.hero.deleteNovel')}
          className="ms-auto text-(--color-text-error)"
          onClick={actions.delete}
        />
      </div>
    </section>
  )
}
