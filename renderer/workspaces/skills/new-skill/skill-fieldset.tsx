/*
 * Draws the fields of a skill written by hand and keeps no state itself: values, faults and the
 * open reference come from `useNewSkill`, and edits go back through its `change`. Name,
 * description and body share `fieldOf`, which joins a value with its fault and its handler; the
 * other fields are wired one by one. While `creating` is pending the whole block is inert.
 */
import type { Ref } from 'react'
import { CheckboxInput, TextInput } from '../../../kit/index.ts'
import { Textarea, TOUR_TARGETS, useTranslation } from '../../../shell/index.ts'
import type { SkillTextPart } from '../texts/skill-fields.ts'
import { SkillReferencesEditor } from './skill-references-editor.tsx'
import { TargetFields } from './target-fields.tsx'
import type { useNewSkill } from './use-new-skill.ts'

interface SkillFieldsetProps {
  skill: ReturnType<typeof useNewSkill>
  /**
   * The editor dialog searches this element for the first field marked invalid, so fields that can
   * be faulty have to stay inside it.
   */
  ref: Ref<HTMLDivElement>
}

/**
 * With automatic use switched off, the checkbox explains how to start the skill by command. It
 * shows the trimmed name, or the label of the name field while the name is blank.
 */
export function SkillFieldset({ skill, ref }: SkillFieldsetProps) {
  const { faults, creating, openReference, setOpenReference } = skill
  // This `change` is the hook's own, which also clears `sentId`. An edit that went round it could
  // send altered words under the id of an earlier attempt.
  const { fields, change } = skill.form
  const { t } = useTranslation()
  const fieldOf = (part: SkillTextPart) => {
    const fault = faults[part]
    // Without a fault `status` is undefined and the field carries no mark. That is so for these
    // parts until the first attempt to create.
    return {
      width: '100%',
      value: fields[part],
      status: fault && { type: 'error' as const, message: t(fault) },
      // The key is computed, so `fieldOf('name')` changes `name` alone and leaves the other fields
      // as they are.
      onChange: (text: string) => change({ [part]: text }),
    }
  }
  return (
    // What is typed while the skill is being made would be lost.
    <div ref={ref} inert={creating.isPending} className="flex min-w-0 flex-col gap-4">
      <div className="grid grid-cols-2 items-start gap-4">
        <TextInput
          label={t('settings.skills.editor.displayName')}
          width="100%"
          value={fields.displayName}
          onChange={(displayName) => change({ displayName })}
        />
        <TextInput
          {...fieldOf('name')}
          data-tour={TOUR_TARGETS.skillFieldName}
          label={t('settings.skills.editor.name')}
          placeholder={t('settings.skills.editor.namePlaceholder')}
          className="[&_input]:font-(family-name:--font-family-code)"
        />
      </div>
      <TextInput
        {...fieldOf('description')}
        data-tour={TOUR_TARGETS.skillFieldDescription}
        label={t('settings.skills.editor.description')}
        placeholder={t('settings.skills.editor.descriptionPlaceholder')}
      />
      <TargetFields targets={fields.targets} onChange={(targets) => change({ targets })} />
      <Textarea
        {...fieldOf('bodyMarkdown')}
        data-tour={TOUR_TARGETS.skillFieldBody}
        label={t('settings.skills.documents.mainTitle')}
        placeholder={t('settings.skills.editor.bodyPlaceholder')}
        autoSize
        rows={5}
      />
      <div className="flex flex-wrap gap-x-5 gap-y-2">
        <CheckboxInput
          label={t('settings.skills.editor.enabled')}
          value={fields.isOn}
          onChange={(isOn) => change({ isOn })}
        />
        <CheckboxInput
          label={t('settings.skills.editor.autoTrigger')}
          description={
            fields.canAutoTrigger
              ? undefined
              : t('settings.skills.editor.byCommand', {
                  name: fields.name.trim() || t('settings.skills.editor.name'),
                })
          }
          value={fields.canAutoTrigger}
          onChange={(canAutoTrigger) => change({ canAutoTrigger })}
        />
      </div>
      <SkillReferencesEditor
        value={fields.references}
        faults={faults.references}
        openPlace={openReference}
        onOpen={setOpenReference}
        onChange={(references) => change({ references })}
      />
    </div>
  )
}
