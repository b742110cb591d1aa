/*
 * Shows the settings rows that tell the author about the application and lead to its makers. The
 * section holds the state for both dialogs: a button sets which one is open, and the dialog's
 * onClose clears it again. The links come from constants that are undefined when a build gives no
 * well-formed address, so a row or link that lacks its address is left out instead of leading
 * nowhere. The version is fetched here and handed down to the dialog that prints it.
 */
import { Info, MessageSquare } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Button, Heading } from '../../../kit/index.ts'
import { Modal, quillVane, useTranslation } from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'
import { CHAT, mailTo, PRIVACY_POLICY, SUPPORT_MAIL, WEBSITE } from './addresses.ts'

const BRAND = 'Larkspindle'

export function AboutSection() {
  const { t } = useTranslation()
  // One value for both dialogs, so they can't be open together; undefined means that neither is.
  const [open, setOpen] = useState<'about' | 'feedback'>()
  // The dash stands in until the version arrives, and stays if the call fails.
  const [version, setVersion] = useState('—')
  useEffect(() => {
    // The empty second handler takes the rejection, which would otherwise surface as an unhandled
    // one.
    quillVane.getAppVersion().then(setVersion, () => {})
  }, [])
  const close = () => setOpen(undefined)
  return (
    <>
      <SettingsRow
        label={t('settings.about.title', { brand: BRAND })}
        description={t('settings.about.description')}
        control={
          <Button
            size="sm"
            icon={Info}
            className="min-w-28"
            label={t('settings.about.action')}
            onClick={() => setOpen('about')}
          />
        }
      />
      {(CHAT || SUPPORT_MAIL) && (
        <SettingsRow
          label={t('settings.feedback.title')}
          description={t('settings.feedback.description')}
          control={
            <Button
              size="sm"
              icon={MessageSquare}
              className="min-w-28"
              label={t('settings.feedback.contact')}
              onClick={() => setOpen('feedback')}
            />
          }
        />
      )}
      {SUPPORT_MAIL && (
        <SettingsRow
          label={t('updates.reportAiContent')}
          description={t('updates.reportAiContentDescription')}
          control={
            <OutsideLink label={SUPPORT_MAIL} href={mailTo(SUPPORT_MAIL, 'Report AI generated content')} />
          }
        />
      )}
      {open === 'about' && <AboutDialog version={version} onClose={close} />}
      {open === 'feedback' && <FeedbackDialog onClose={close} />}
    </>
  )
}

/** Opens in the author's own browser or mail program. */
function OutsideLink({ label, href }: { label: string; href: string }) {
  // With noopener the opened page gets no handle on this window, and noreferrer keeps the
  // referring address from it.
  return <Button variant="link" label={label} href={href} target="_blank" rel="noopener noreferrer" />
}

/**
 * Mounted only while open, so the version is a prop: fetched here, it would start from the dash at
 * each opening.
 */
function AboutDialog({ version, onClose }: { version: string; onClose: () => void }) {
  const { t } = useTranslation()
  const title = t('settings.about.title', { brand: BRAND })
  return (
    <Modal title={title} closeLabel={t('common.close')} onClose={onClose}>
      <div className="flex flex-col items-center gap-2 py-4 text-center">
        <Heading level={1} accessibilityLevel={2}>
          {BRAND}
        </Heading>
        <p>{t('account.about.tagline')}</p>
        <p className="text-(--color-text-secondary)">{t('account.about.version', { version })}</p>
        <p className="flex gap-3">
          {WEBSITE && <OutsideLink label={t('account.about.website')} href={WEBSITE} />}
          {PRIVACY_POLICY && <OutsideLink label={t('account.about.privacy')} href={PRIVACY_POLICY} />}
        </p>
      </div>
    </Modal>
  )
}

/**
 * The row that opens this needs CHAT or SUPPORT_MAIL, so at least one link is shown. mailTo
 * encodes the subject: "bug report / feedback" ends up as "bug%20report%20%2F%20feedback", which
 * keeps spaces and slashes from breaking the address.
 */
function FeedbackDialog({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation()
  return (
    <Modal title={t('settings.feedback.title')} closeLabel={t('common.close')} onClose={onClose}>
      <div className="flex flex-col items-start gap-3 pe-8">
        <Heading level={2}>{t('settings.feedback.title')}</Heading>
        <p>{t('settings.feedback.description')}</p>
        {CHAT && <OutsideLink label={t('settings.feedback.chat')} href={CHAT} />}
        {SUPPORT_MAIL && (
          <OutsideLink
            label={SUPPORT_MAIL}
            href={mailTo(SUPPORT_MAIL, 'Larkspindle bug report / feedback')}
          />
        )}
        <p className="text-(--color-text-secondary)">{t('settings.feedback.hint')}</p>
      </div>
    </Modal>
  )
}
