/*
 * Shows what a template holds as one list at a time, with a selector to switch between the kinds.
 * The structure is sorted into groups, the chosen key picks one, and its items are drawn with
 * their name, kind and texts. Variables and choices stay visible as marks, for which the
 * structure's own parameters and choices supply the names.
 */
import { useState } from 'react'
import type { TemplateStructure } from '../../shared/templates/index.ts'
import { Selector, useTranslation } from '../shell/index.ts'
import { productGroups } from './product-groups.ts'
import { ProductSkill } from './product-skill.tsx'
import { TemplateText } from './template-text.tsx'

/** What a template holds for a novel, one kind at a time, with its variables and choices. */
export function TemplateProducts({ structure }: { structure: TemplateStructure }) {
  const { t } = useTranslation()
  // Holds a key and not a group, because the groups are worked out anew at each render.
  const [chosen, setChosen] = useState<string>()
  const groups = productGroups(structure)
  // The first group steps in until something is chosen, and also when the structure changes and no
  // longer has the chosen kind.
  const group = groups.find(({ key }) => key === chosen) ?? groups[0]
  // A structure without groups shows nothing, not even an empty selector.
  if (!group) return null
  const { templateParameters: parameters, choices } = structure
  return (
    <div className="flex flex-col">
      <Selector
        label={t('templates.novel.contents')}
        isLabelHidden
        width="100%"
        value={group.key}
        options={groups.map(({ key, labelKey, icon, items }) => ({
          value: key,
          label: `${t(labelKey)} · ${items.length}`,
          icon,
        }))}
        onChange={(key) => setChosen(key ?? undefined)}
      />
      <ul>
        {group.items.map((item) => {
          // The whole `item` is needed further down: ProductSkill takes it and draws nothing for
          // one that has no skill text.
          const { key, name, kindKey, fields } = item
          return (
            <li
              key={key}
              className="border-b border-(--color-border) py-3 wrap-anywhere whitespace-pre-line select-text last:border-0"
            >
              <p>
                <span className="manuscript font-semibold">
                  <TemplateText text={name} parameters={parameters} choices={choices} />
                </span>
                {kindKey && (
                  <span className="ms-2 text-(length:--text-supporting-size) text-(--color-text-secondary)">
                    {t(kindKey)}
                  </span>
                )}
              </p>
              {fields.map(({ labelKey, text }) => (
                <div key={text} className="mt-2">
                  {labelKey && (
                    <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
                      {t(labelKey)}
                    </p>
                  )}
                  <p className="leading-6">
                    <TemplateText text={text} parameters={parameters} choices={choices} />
                  </p>
                </div>
              ))}
              <ProductSkill item={item} parameters={parameters} choices={choices} />
            </li>
          )
        })}
      </ul>
    </div>
  )
}
