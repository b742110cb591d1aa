/*
 * Lets an author copy a skill under a new name and passes the made copy to `onCopied`. The button
 * checks the account and mounts the dialog; the dialog checks the name on each render, sends the
 * texts of the original with an id of its own, and ends its form once the copy is made or the
 * author leaves. While a copy is underway it can be neither left nor sent a second time.
 */
import { Copy } from 'lucide-react'
import { useState } from 'react'
import { isSkillSlug, type SkillDetail } from '../../../../shared/skills/index.ts'
import { Button, TextInput } from '../../../kit/index.ts'
import {
  type MessageKey,
  quillVane,
  requireSignedInAccount,
  StatusMessage,
  TaskDialog,
  useAction,
  useTranslation,
  useUnsavedForm,
} from '../../../shell/index.ts'
import { useSkills } from '../../../skills/index.ts'

interface CopySkillProps {
  skill: SkillDetail
  onCopied: (made: SkillDetail) => void
}

/** Makes a skill of the author's own from one whose text isn't theirs to change. */
export function CopySkill({ skill, onCopied }: CopySkillProps) {
  const { t } = useTranslation()
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button
        variant="ghost"
        isIconOnly
        icon={Copy}
        label={t('settings.skills.copy.action')}
        onClick={() => {
          if (requireSignedInAccount()) setOpen(true)
        }}
      />
      {isOpen && <CopyDialog skill={skill} onCopied={onCopied} onCancel={() => setOpen(false)} />}
    </>
  )
}

/**
 * Mounted only while it is open, so each opening draws a new id, while all attempts within one
 * opening share theirs.
 */
function CopyDialog({ skill, onCopied, onCancel }: CopySkillProps & { onCancel: () => void }) {
  const { t } = useTranslation()
  const { value: skills = [] } = useSkills()
  // Cut to 58 characters, the old name and the five of "-copy" come to 63 at most: "salt" is
  // offered as "salt-copy".
  const form = useUnsavedForm(`quillVane_skill-copy:${skill.id}`, { name: `${skill.name.slice(0, 58)}-copy` })
  // The trimmed name is the one that is checked and sent, while the field keeps what was typed.
  const name = form.fields.name.trim()
  // The form of the name is checked before its use by another skill. Until the skills have been
  // read the list is empty, and no name counts as taken.
  const faultKey: MessageKey | undefined = isSkillSlug(name)
    ? skills.some((other) => other.name === name)
      ? 'settings.skills.copy.taken'
      : undefined
    : 'settings.skills.editor.errorName'
  /** Sent again without an answer, it makes the same copy. */
  const [id] = useState(() => crypto.randomUUID())
  const copying = useAction(async () => {
    // Picked one by one, so that the id and the `marketplaceId` of the original don't travel with
    // the copy. An empty `displayName` or `category` is left out altogether.
    const { displayName, description, bodyMarkdown, targetAgents, canAutoTrigger, canCommand } = skill
    const made = await quillVane.createAgentSkill({
      id,
      name,
      description,
      bodyMarkdown,
      targetAgents,
      canAutoTrigger,
      canCommand,
      // A novel that is to follow it takes it on.
      enabled: skill.category !== 'style',
      ...(displayName && { displayName }),
      ...(skill.category && { category: skill.category }),
      references: skill.references,
    })
    // Reached only after a success: when the call fails, the form goes on and the typed name can
    // be sent again.
    form.end()
    onCopied(made)
  }, 'settings.skills.copy.failed')
  // Cancel and the closing of the dialog both come here, and a pending copy holds them back.
  const leave = () => {
    if (copying.isPending) return
    form.end()
    onCancel()
  }
  // The button stays enabled with a faulty name, so this check, shared with the Enter key, is what
  // keeps such a name from being sent.
  const copy = () => {
    if (!faultKey && !copying.isPending) void copying.run()
  }
  return (
    <TaskDialog
      isOpen
      purpose={copying.isPending ? 'required' : 'form'}
      title={t('settings.skills.copy.action')}
      description={t('settings.skills.copy.description', { name: skill.displayName || skill.name })}
      closeLabel={t('common.close')}
      onOpenChange={leave}
      footer={
        <div className="flex items-center justify-end gap-2">
          <Button variant="ghost" label={t('common.cancel')} isDisabled={copying.isPending} onClick={leave} />
          <Button
            variant="primary"
            label={t('settings.skills.copy.confirm')}
            isLoading={copying.isPending}
            onClick={copy}
          />
        </div>
      }
    >
      <div className="flex flex-col gap-4">
        <TextInput
          label={t('settings.skills.editor.name')}
          width="100%"
          hasAutoFocus
          value={form.fields.name}
          status={faultKey && { type: 'error', message: t(faultKey) }}
          onChange={(next) => form.change({ name: next })}
          onKeyDown={(event) => {
            // While an input method is composing, Enter accepts its suggestion and must not send
            // the form.
            if (event.key === 'Enter' && !event.nativeEvent.isComposing) copy()
          }}
        />
        {copying.error && <StatusMessage tone="error">{copying.error}</StatusMessage>}
      </div>
    </TaskDialog>
  )
}
