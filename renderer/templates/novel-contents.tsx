/*
 * Lists what a novel will get from a template, either as bare names under headings or as rows that
 * open to the full texts. Both views take their groups from productGroups, which leaves out empty
 * ones, so neither has to deal with a heading without items. Headings and labels follow the
 * language of the interface, while names and texts are marked with the language of the novel.
 */
import { ChevronRight } from 'lucide-react'
import type { TemplateStructure } from '../../shared/templates/index.ts'
import { Icon } from '../kit/index.ts'
import { useTranslation } from '../shell/index.ts'
import { FilledText } from './filled-text.tsx'
import { type ProductItem, productGroups } from './product-groups.ts'
import { ProductSkill } from './product-skill.tsx'

interface NovelContentsProps {
  /** With all values filled in. */
  structure: Partial<TemplateStructure>
  /** Of the novel. */
  language: string
}

/** What a novel will have, by name. */
export function ContentNames({ structure, language }: NovelContentsProps) {
  // Names go through FilledText, which takes out the signs around filled-in words and tints what
  // stood between them. This is the view for a structure that still carries those signs.
  const { t } = useTranslation()
  return productGroups(structure).map(({ key, labelKey, icon, items }) => (
    <section key={key}>
      <p className="flex items-center gap-1.5 text-(length:--text-supporting-size) leading-6 font-normal text-(--color-text-secondary)">
        <Icon icon={icon} size="sm" />
        {t(labelKey)}
      </p>
      <ul className="ps-5">
        {items.map((item) => (
          <li key={item.key} lang={language} className="manuscript truncate leading-6">
            <FilledText text={item.name} />
          </li>
        ))}
      </ul>
    </section>
  ))
}

/** The same in rows, of which each opens to its texts. */
export function ContentRows({ structure, language }: NovelContentsProps) {
  // Names and texts are printed here as they are, without FilledText, so the structure should come
  // with plain values.
  const { t, lang } = useTranslation()
  // Joins the names in a closed row, and follows the interface and not the novel: two names read
  // "A、B" in Chinese or Japanese and "A, B" elsewhere. Relationships show their number instead,
  // and an open row hides this line because its items stand below.
  const between = lang === 'zh-CN' || lang === 'ja-JP' ? '、' : ', '
  return (
    <div className="border-t border-(--color-border)">
      {productGroups(structure).map(({ key, labelKey, items }) => (
        <details key={key} className="group border-b border-(--color-border)">
          <summary className="grid cursor-pointer list-none grid-cols-[5rem_minmax(0,1fr)_auto] items-baseline gap-2 py-2">
            <span className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
              {t(labelKey)}
            </span>
            <span lang={language} className="manuscript truncate group-open:invisible">
              {key === 'relationships'
                ? t('templates.count', { count: items.length })
                : items.map(({ name }) => name).join(between)}
            </span>
            <Icon
              icon={ChevronRight}
              size="sm"
              className="self-center transition-transform group-open:rotate-90"
            />
          </summary>
          <ul className="flex flex-col gap-2 pb-3">
            {items.map((item) => (
              <Item key={item.key} item={item} language={language} />
            ))}
          </ul>
        </details>
      ))}
    </div>
  )
}

/**
 * One opened item: its name, its texts and, for a skill, what belongs to it. Only items of the
 * skills group carry a skill, though ProductSkill is handed each item.
 */
function Item({ item, language }: { item: ProductItem; language: string }) {
  const { t } = useTranslation()
  const { name, fields } = item
  // The line breaks have to be kept by whitespace-pre-line, since productGroups puts all chapters
  // of a volume into one text with breaks between them.
  return (
    <li className="wrap-anywhere whitespace-pre-line">
      <p lang={language} className="manuscript font-semibold">
        {name}
      </p>
      {fields.map(({ labelKey, text }) => (
        <p key={text}>
          {labelKey && (
            <span className="me-2 text-(length:--text-supporting-size) text-(--color-text-secondary)">
              {t(labelKey)}
            </span>
          )}
          <span lang={language}>{text}</span>
        </p>
      ))}
      <ProductSkill item={item} language={language} />
    </li>
  )
}
