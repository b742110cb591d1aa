/*
 * Draws a dropdown whose button shows the chosen model and whose rows are the options it is given.
 * An option without reasoning choices is a plain row that selects on click; one with choices opens
 * a submenu, where picking the model and picking its effort are separate actions. The menu keeps
 * no choice of its own: ids and effort values go out through the callbacks, and a change shows
 * once the parent passes new options or another selectedId.
 */
import { Check, Image, Undo2 } from 'lucide-react'
import { Fragment, type ReactNode } from 'react'
import {
  DropdownMenu,
  DropdownMenuDivider,
  DropdownMenuItem,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSubMenu,
  type DropdownMenuProps,
} from '../kit/index.ts'
import { useTranslation } from '../shell/index.ts'
import { getBrandIcon } from './brand-icon.tsx'
import type { ModelMenuOption } from './use-composer-model-controls.ts'

interface ModelMenuProps extends Pick<DropdownMenuProps, 'placement' | 'alignment' | 'onOpenChange'> {
  options: readonly ModelMenuOption[]
  selectedId: string | null | undefined
  /** How the button looks where it stands. */
  button?: DropdownMenuProps['button']
  onSelect: (id: string) => void
  /**
   * Called with one of the values in the option's reasoningChoices. It is not followed by
   * onSelect, so a new effort alone does not ask for another model.
   */
  onSelectReasoning: (id: string, value: string) => void
  /** Where picks for one novel are shown. */
  onForgetRemembered?: (id: string) => void
}

/** Every model that can answer, and how much it is to think. */
export function ModelMenu({
  options,
  selectedId,
  button,
  onSelect,
  onSelectReasoning,
  onForgetRemembered,
  ...menu
}: ModelMenuProps) {
  const { t } = useTranslation()
  // The rows compare with this object by identity, which works because it comes out of the same
  // array. An id that is null or matches no option leaves it undefined: no row is checked, and the
  // button shows the placeholder without an icon.
  const selected = options.find(({ id }) => id === selectedId)
  const title = t('ai.assistant.modelPlaceholder')
  // The caller's button is spread first, so the label, tooltip and icon set here win over its own.
  return (
    <DropdownMenu
      {...menu}
      menuWidth={280}
      button={{
        ...button,
        label: selected?.name ?? title,
        tooltip: title,
        icon: selected && getBrandIcon(selected.name, selected.modelName),
      }}
    >
      {options.map((option) => {
        // Both kinds of row take the same content, so a model looks alike whether or not it opens
        // a submenu.
        const row = {
          icon: getBrandIcon(option.name, option.modelName),
          label: <Name option={option} isSelected={option === selected} />,
          description: <Description {...option} />,
        }
        // Used by the plain row and by the first item inside a submenu. The submenu's own row gets
        // no click handler here, so opening it chooses nothing.
        const choose = () => onSelect(option.id)
        // The key sits on the fragment because a remembered option yields two neighbouring rows,
        // the model and the one that forgets the pick.
        return (
          <Fragment key={option.id}>
            {option.reasoningChoices.length === 0 ? (
              <DropdownMenuItem {...row} aria-current={option === selected} onClick={choose} />
            ) : (
              <DropdownMenuSubMenu {...row} menuWidth={200}>
                <DropdownMenuItem
                  label={option.name}
                  endContent={option === selected && <Check className="size-4" />}
                  onClick={choose}
                />
                <DropdownMenuDivider />
                <DropdownMenuRadioGroup
                  label={t('settings.models.reasoningEffort')}
                  value={option.reasoningEffort ?? undefined}
                  onChange={(value) => onSelectReasoning(option.id, value)}
                >
                  {option.reasoningChoices.map(({ value, label, isDefault }) => (
                    <DropdownMenuRadioItem
                      key={value}
                      value={value}
                      label={label}
                      endContent={isDefault && <Quiet>{t('settings.models.reasoningEffortDefault')}</Quiet>}
                    />
                  ))}
                </DropdownMenuRadioGroup>
              </DropdownMenuSubMenu>
            )}
            {option.remembered && (
              <DropdownMenuItem
                // As wide as the logos, so that the names stand in one line.
                icon={<Undo2 className="size-4 shrink-0 text-(--color-icon-secondary)" aria-hidden="true" />}
                label={t('ai.assistant.model.forgetPick')}
                description={t('ai.assistant.model.rememberedPick')}
                onClick={() => onForgetRemembered?.(option.id)}
              />
            )}
          </Fragment>
        )
      })}
    </DropdownMenu>
  )
}

/**
 * The growing empty span pushes the picture sign and the check mark to the far end. The picture
 * sign is named on its wrapper, since the icon within is hidden from screen readers.
 */
function Name({ option, isSelected }: { option: ModelMenuOption; isSelected: boolean }) {
  const { t } = useTranslation()
  return (
    <span className="flex items-center gap-2">
      <span className={isSelected ? 'text-(--color-text-accent)' : undefined}>{option.name}</span>
      {option.recommended && <Quiet>{t('ai.assistant.composer.modelRecommended')}</Quiet>}
      <span className="grow" />
      {option.imageInputLabel && (
        <span role="img" aria-label={option.imageInputLabel} title={option.imageInputLabel}>
          <Image className="size-3.5 text-(--color-icon-secondary)" aria-hidden="true" />
        </span>
      )}
      {isSelected && <Check className="size-4 text-(--color-text-accent)" aria-hidden="true" />}
    </span>
  )
}

/**
 * Takes a whole option spread as props and uses two fields of it. The notice is a block, so it
 * stands on a line of its own below the description.
 */
const Description = ({ description, reasoningNotice }: ModelMenuOption) => (
  <>
    {description}
    {reasoningNotice && <span className="block">{reasoningNotice}</span>}
  </>
)

const Quiet = ({ children }: { children: ReactNode }) => (
  <span className="text-(length:--text-supporting-size) text-(--color-text-secondary)">{children}</span>
)
