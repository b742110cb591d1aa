/*
 * Puts the question of a second style in a small dialog and hands the answer on. It holds no state
 * of its own: the styles and the busy flag come in as props, and each answer leaves through one of
 * three callbacks, so the caller is the one to close it.
 */
import { Button } from '../../../kit/index.ts'
import { TaskDialog, useTranslation } from '../../../shell/index.ts'
import type { StyleChoice } from './use-novel-skills.ts'

interface StyleQuestionProps {
  choice: StyleChoice
  isBusy: boolean
  onReplace: () => void
  onAdd: () => void
  onCancel: () => void
}

/** Two ways of writing at once seldom go together, so the author says whether the new one takes the place of the old. */
export function StyleQuestion({
  choice: { wanted, followed },
  isBusy,
  onReplace,
  onAdd,
  onCancel,
}: StyleQuestionProps) {
  const { t } = useTranslation()
  // A followed style that is quarantined is quoted with a message of its own; a row whose `skill`
  // is null gets the plain one.
  const names = followed
    .map(({ label: name, skill }) =>
      t(skill?.quarantined ? 'novel.settings.skills.quotedTakenDown' : 'novel.settings.skills.quoted', {
        name,
      }),
    )
    .join(' ')
  // However the dialog is closed, it counts as cancelling.
  return (
    <TaskDialog
      isOpen
      size="sm"
      purpose={isBusy ? 'required' : 'form'}
      onOpenChange={onCancel}
      title={t('novel.settings.skills.styleQuestion', { name: wanted.label })}
      description={t('novel.settings.skills.styleFollowed', { names })}
      footer={
        <div className="flex flex-wrap justify-end gap-2">
          <Button variant="ghost" label={t('common.cancel')} isDisabled={isBusy} onClick={onCancel} />
          <Button label={t('novel.settings.skills.styleAdd')} isDisabled={isBusy} onClick={onAdd} />
          <Button
            variant="primary"
            label={t('novel.settings.skills.styleReplace')}
            isDisabled={isBusy}
            onClick={onReplace}
          />
        </div>
      }
    />
  )
}
