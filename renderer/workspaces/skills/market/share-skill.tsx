/*
 * Puts a share button beside a skill and, behind it, a dialog that either shares the skill for the
 * first time or updates the listing it already has. Which of the two applies hangs on
 * `sharedListingOf`: with an id the dialog offers update and withdrawal, without one it asks for
 * language and anonymity. The dialog is mounted only while it is open, so its choices and its
 * success message start afresh each time. Button and dialog both read the author's listings
 * through `useSharedSkills`.
 */
import { Share2 } from 'lucide-react'
import { useState } from 'react'
import type { SkillDetail } from '../../../../shared/skills/index.ts'
import { Button, CheckboxInput } from '../../../kit/index.ts'
import {
  LANGUAGES,
  PROJECT_LANGUAGE_OPTIONS,
  quillVane,
  requireSignedInAccount,
  Selector,
  StatusMessage,
  TaskDialog,
  toContentLocale,
  useAction,
  useTranslation,
} from '../../../shell/index.ts'
import { sharedListingOf, useSharedSkills } from './use-market.ts'
import { WithdrawDialog } from './withdraw-dialog.tsx'

/** Offers one of the author's own skills to others, and keeps in step what they see. */
export function ShareSkill({ skill }: { skill: SkillDetail }) {
  const { t } = useTranslation()
  const [isOpen, setOpen] = useState(false)
  // Reviews end while the author does something else.
  useSharedSkills(sharedListingOf(skill) !== undefined)
  return (
    <>
      <Button
        variant="ghost"
        isIconOnly
        icon={Share2}
        label={t('settings.skills.share.action')}
        onClick={() => {
          // Without a signed-in account the dialog stays shut.
          if (requireSignedInAccount()) setOpen(true)
        }}
      />
      {isOpen && <ShareDialog skill={skill} onClose={() => setOpen(false)} />}
    </>
  )
}

function ShareDialog({ skill, onClose }: { skill: SkillDetail; onClose: () => void }) {
  const { t, lang } = useTranslation()
  const locale = toContentLocale(lang)
  const { id, shareStatus, containsUserProse } = skill
  // A removed listing counts as none, even if the skill still carries its id: with id 12 and
  // status `removed` this is undefined, and the dialog offers a first share again.
  const listingId = sharedListingOf(skill)
  const isShared = listingId !== undefined
  // Needed for the reason of a rejection, which the skill itself isn't asked for here. It is
  // undefined until the list has been read, or if the listing isn't in it.
  const share = useSharedSkills(isShared).value?.find((known) => known.skill.id === listingId)
  const [language, setLanguage] = useState(lang)
  const [isAnonymous, setAnonymous] = useState(false)
  const [isOwnText, setOwnText] = useState(false)
  const [isSent, setSent] = useState(false)
  const [isWithdrawing, setWithdrawing] = useState(false)
  const sending = useAction(async () => {
    // Takes away the success message of an earlier run, so that it can't stand beside the error of
    // this one.
    setSent(false)
    // Comes first and is awaited: if the mark can't be cleared, nothing is shared or updated. With
    // the box left unticked the mark stays as it is and sharing goes on.
    if (containsUserProse && isOwnText) await quillVane.updateAgentSkill({ id, containsUserProse: false })
    // An update sends neither language nor anonymity, since both are chosen only at the first
    // share.
    if (isShared) await quillVane.updateSharedSkill({ sharedMarketplaceId: listingId, locale })
    else await quillVane.shareSkill({ id, language, anonymous: isAnonymous, locale })
    setSent(true)
  }, 'settings.skills.share.failed')
  return (
    <TaskDialog
      isOpen
      purpose={sending.isPending ? 'required' : 'form'}
      title={t('settings.skills.share.action')}
      description={t('settings.skills.share.description', { name: skill.displayName || skill.name })}
      closeLabel={t('common.close')}
      onOpenChange={() => {
        // A request under way can't be closed away, so its outcome is still shown here.
        if (!sending.isPending) onClose()
      }}
      footer={
        <div className="flex items-center justify-end gap-2">
          {isShared && (
            <Button
              variant="ghost"
              label={t('settings.skills.share.withdraw')}
              isDisabled={sending.isPending}
              onClick={() => setWithdrawing(true)}
            />
          )}
          <Button
            variant="primary"
            label={t(isShared ? 'settings.skills.share.update' : 'settings.skills.share.confirm')}
            isLoading={sending.isPending}
            onClick={() => void sending.run()}
          />
        </div>
      }
    >
      <div className="flex flex-col gap-4">
        {isShared && shareStatus && shareStatus !== 'removed' && (
          <div>
            <p>{t(`settings.skills.share.${shareStatus}`)}</p>
            {share?.rejectReason && (
              <p className="text-(--color-text-secondary)">
                {t('settings.skills.share.reason', { reason: share.rejectReason })}
              </p>
            )}
          </div>
        )}
        {!isShared && (
          <>
            <Selector
              label={t('settings.skills.share.language')}
              width="100%"
              value={language}
              options={PROJECT_LANGUAGE_OPTIONS}
              onChange={(value) => setLanguage(LANGUAGES.find((known) => known === value) ?? language)}
            />
            <CheckboxInput
              label={t('settings.skills.share.anonymous')}
              value={isAnonymous}
              onChange={setAnonymous}
            />
          </>
        )}
        {containsUserProse && (
          <CheckboxInput
            label={t('settings.skills.share.isOwnText')}
            value={isOwnText}
            onChange={setOwnText}
          />
        )}
        {sending.error && <StatusMessage tone="error">{sending.error}</StatusMessage>}
        {isSent && <StatusMessage tone="success">{t('settings.skills.share.updated')}</StatusMessage>}
      </div>
      {isWithdrawing && isShared && (
        <WithdrawDialog listingId={listingId} onDone={onClose} onCancel={() => setWithdrawing(false)} />
      )}
    </TaskDialog>
  )
}
