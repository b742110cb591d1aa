/*
 * Lets the author turn the pet on, pick and name an animal, set its size and choose how it
 * behaves. The controls keep no state of their own: they show what the pet store's preferences
 * hold and send changes back through patch, which is given only the keys that change. The position
 * is reset by a separate button that writes to the same store.
 */
import { useId } from 'react'
import { Button, Switch, TextInput } from '../../../kit/index.ts'
import {
  isPetSize,
  LONGEST_PET_NAME,
  PET_IDS,
  PET_SIZES,
  type PetSize,
  PetSprite,
  usePetStore,
} from '../../../pet/index.ts'
import { type MessageKey, Selector, useTranslation } from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'

/**
 * Each name serves twice, as the preference key and as the end of the message key: "motion" is
 * labelled by pets.motion and patches { motion: isOn }. A new entry therefore needs both a boolean
 * preference and a message. "as const" keeps the names literal, so the compiler can check the two;
 * an entry without a description, such as hideInFocus, shows none.
 */
const SWITCHES = [
  { name: 'motion', description: 'pets.motionDescription' },
  { name: 'bubbles', description: 'pets.bubblesDescription' },
  { name: 'writingProgress', description: 'pets.writingProgressDescription' },
  { name: 'hideInFocus' },
] as const satisfies { name: string; description?: MessageKey }[]
/**
 * Object.keys is typed as string[], hence the cast. The selector lists the sizes in this order,
 * and isPetSize checks the value it returns before it is stored.
 */
const SIZES = Object.keys(PET_SIZES) as PetSize[]

/** Which animal keeps the author company, and how much it says. */
export function PetSettings() {
  const { t } = useTranslation()
  const { preferences, patch } = usePetStore()
  // Names are kept per animal, so switching animals brings up another name. An edit copies the
  // whole map and replaces one entry, which keeps the others' names; an animal without a name
  // shows its translated kind as the placeholder.
  const { character, names, size } = preferences
  // The radio inputs share this name, which makes the browser treat them as one group with a
  // single choice. Being unique to this instance, it can't join them to other radios on the page.
  const group = useId()
  return (
    <>
      <SettingsRow
        label={t('pets.enabled')}
        description={t('pets.enabledDescription')}
        control={
          <Switch
            label={t('pets.enabled')}
            isLabelHidden
            value={preferences.enabled}
            onChange={(enabled) => patch({ enabled })}
          />
        }
      />
      <div
        role="radiogroup"
        aria-label={t('pets.choose')}
        className="grid grid-cols-2 gap-3 pt-1 pb-3 @min-[520px]:grid-cols-4"
      >
        {PET_IDS.map((id) => (
          <label
            key={id}
            // High contrast takes the rings away, and shows the line of the chosen one.
            className={
              'relative grid justify-items-center gap-1 rounded-(--radius-container) pt-3 pb-2 ' +
              'ring-1 ring-(--color-border) ring-inset has-checked:ring-2 has-checked:ring-(--color-accent) ' +
              'has-checked:outline-2 has-checked:outline-transparent ' +
              'has-focus-visible:outline-2 has-focus-visible:outline-offset-3 has-focus-visible:outline-(--color-accent)'
            }
          >
            <input
              type="radio"
              name={group}
              className="sr-only"
              checked={character === id}
              onChange={() => patch({ character: id })}
            />
            <PetSprite character={id} size={80} animate={false} />
            {t(`pets.character.${id}`)}
          </label>
        ))}
      </div>
      <SettingsRow
        label={t('pets.name')}
        control={
          <div className="flex gap-4">
            <TextInput
              label={t('pets.name')}
              isLabelHidden
              width={160}
              maxLength={LONGEST_PET_NAME}
              placeholder={t(`pets.character.${character}`)}
              value={names[character] ?? ''}
              onChange={(name) => patch({ names: { ...names, [character]: name } })}
            />
            <div className="w-28">
              <Selector
                label={t('pets.size')}
                isLabelHidden
                width="100%"
                value={size}
                options={SIZES.map((value) => ({ value, label: t(`pets.size.${value}`) }))}
                onChange={(value) => isPetSize(value) && patch({ size: value })}
              />
            </div>
          </div>
        }
      />
      <div className="grid gap-x-8 gap-y-3 border-t border-(--color-border) py-3 @min-[520px]:grid-cols-2">
        {SWITCHES.map(({ name, ...more }) => (
          <Switch
            key={name}
            size="sm"
            labelPosition="start"
            labelSpacing="spread"
            description={'description' in more ? t(more.description) : undefined}
            label={t(`pets.${name}`)}
            value={preferences[name]}
            onChange={(isOn) => patch({ [name]: isOn })}
          />
        ))}
      </div>
    </>
  )
}

/** For a pet that was dragged out of sight. */
export function ResetPetPosition() {
  const { t } = useTranslation()
  // Selects the function alone, as the button shows nothing from the preferences.
  const patch = usePetStore((pet) => pet.patch)
  return (
    <Button
      variant="ghost"
      size="sm"
      label={t('pets.resetPosition')}
      onClick={() => patch({ position: null })}
      className="-me-2.5"
    />
  )
}
