/*
 * Lays out what is known of a story asset, from its avatar and names down to a small table of
 * counts and dates. The main view takes ready data and leaves editing, current state and further
 * content to its caller through optional props. The tag list, titled section and label table are
 * separate pieces, and the typed texts come from a plain function whose result a caller can place
 * where it likes. Interface words carry the language of the interface, while the author's own
 * texts inherit the language set around them.
 */
import { Pencil } from 'lucide-react'
import type { ReactNode } from 'react'
import {
  ASSET_TEXTS,
  type AssetDetail,
  type AssetImportance,
  textOfDetail,
} from '../../shared/story/index.ts'
import { Button, Heading, VisuallyHidden } from '../kit/index.ts'
import {
  cn,
  formatFriendlyDate,
  type MessageKey,
  type Translate,
  useClock,
  useTranslation,
} from '../shell/index.ts'
import { AssetAvatar } from './asset-avatar.tsx'
import { assetTextLabelKeys, assetTypeLabelKeys } from './asset-kinds.ts'

interface AssetDetailViewProps {
  asset: AssetDetail
  /** The page around it has the name as its title. */
  isNamed?: boolean
  /** Named where the page itself does not say which novel it is about. */
  novelTitle?: string
  /**
   * Without it the view is read-only and shows no edit button.
   */
  onEdit?: () => void
  /** How things stand with it now. */
  stateContent?: ReactNode
  /** What else the page has to say of it. */
  children?: ReactNode
}

/**
 * Importance is one of three spaced values, not a running scale, so 2 or 4 has no label here.
 */
export const assetImportanceKeys: Record<AssetImportance, MessageKey> = {
  1: 'assets.importance.normal',
  3: 'assets.importance.important',
  5: 'assets.importance.core',
}

/**
 * An asset with eight tags shows the first six in their given order; with six or fewer, all
 * appear.
 */
const SHOWN_TAGS = 6

/** Everything that is written about one asset, to be read in passing. What surrounds it says in which language that is. */
export function AssetDetailView({
  asset,
  isNamed = false,
  novelTitle,
  onEdit,
  stateContent,
  children,
}: AssetDetailViewProps) {
  // The language goes on the elements that hold translated words, since the surroundings may be
  // marked with the language of the novel.
  const { t, lang } = useTranslation()
  // The update date is worded relative to this time, which is passed to the formatter below.
  const now = useClock()
  const { name, aliases, type, importance, tags, coreSetting, supplementarySettings } = asset
  return (
    <>
      <header className="flex items-start gap-4">
        <AssetAvatar asset={asset} className="size-14 rounded-(--radius-element) text-[26px]" />
        <div className="min-w-0 grow">
          {!isNamed && (
            <Heading level={2} className="manuscript wrap-anywhere">
              {name}
            </Heading>
          )}
          {aliases.length > 0 && (
            <p className="manuscript wrap-anywhere">
              <VisuallyHidden>{t('assets.workbench.aliasesLabel')}: </VisuallyHidden>
              {aliases.join(' · ')}
            </p>
          )}
          <p
            lang={lang}
            className="text-(length:--text-supporting-size)/(--text-supporting-leading) text-(--color-text-secondary)"
          >
            {[t(assetTypeLabelKeys[type]), t(assetImportanceKeys[importance]), novelTitle]
              .filter(Boolean)
              .join(' · ')}
          </p>
        </div>
        {onEdit && <Button lang={lang} size="sm" icon={Pencil} label={t('common.edit')} onClick={onEdit} />}
      </header>
      {tags.length > 0 && <DetailTags tags={tags.slice(0, SHOWN_TAGS)} />}
      {coreSetting && <p className="leading-6 wrap-anywhere whitespace-pre-line">{coreSetting}</p>}
      {supplementarySettings && (
        <DetailSection title={t('assets.detail.supplementarySettings')}>
          <p className="wrap-anywhere whitespace-pre-line">{supplementarySettings}</p>
        </DetailSection>
      )}
      {stateContent}
      {children}
      <MetadataList
        rows={[
          [
            t('assets.detail.relatedChapters'),
            t('assets.volumeOutline.chapterCount', { count: asset.chapterMentionCount }),
          ],
          [t('assets.detail.relatedAssets'), asset.relationCount],
          [t('assets.detail.updatedLabel'), formatFriendlyDate(asset.updatedAt, t, now)],
        ]}
      />
    </>
  )
}

/**
 * Tags serve as React keys, so they must be distinct within one list. On one line the items shrink
 * and are cut short instead of wrapping; otherwise they flow onto further rows.
 */
export function DetailTags({ tags, isOneLine = false }: { tags: readonly string[]; isOneLine?: boolean }) {
  return (
    <ul className={cn('flex min-w-0 gap-1', !isOneLine && 'flex-wrap')}>
      {tags.map((tag) => (
        <li
          key={tag}
          className="max-w-full truncate rounded-(--radius-inner) border border-(--color-border) px-2 text-(length:--text-supporting-size)/(--text-supporting-leading)"
        >
          {tag}
        </li>
      ))}
    </ul>
  )
}

/** A part of what is known, under a quiet heading. */
export function DetailSection({
  title,
  end,
  children,
}: {
  title: string
  /**
   * Sits at the far end of the heading row and shares its interface language; the children stay
   * outside that mark.
   */
  end?: ReactNode
  children: ReactNode
}) {
  const { lang } = useTranslation()
  return (
    <section>
      <div lang={lang} className="mb-2 flex items-center justify-between gap-2">
        <h3 className="text-(length:--text-supporting-size)/(--text-supporting-leading) font-medium text-(--color-text-secondary)">
          {title}
        </h3>
        {end}
      </div>
      {children}
    </section>
  )
}

/**
 * Labels serve as React keys and must differ from row to row. Each pair's wrapper uses `contents`,
 * so it takes no box of its own and the label and value fall directly into the two grid columns,
 * aligned across rows.
 */
export function MetadataList({ rows }: { rows: readonly (readonly [label: string, value: ReactNode])[] }) {
  const { lang } = useTranslation()
  // Avoids leaving an empty description list on the page.
  if (rows.length === 0) return null
  return (
    <dl
      lang={lang}
      className="grid grid-cols-[auto_minmax(0,1fr)] gap-x-4 gap-y-1 text-(length:--text-supporting-size)/(--text-supporting-leading) tabular-nums"
    >
      {rows.map(([label, value]) => (
        <div key={label} className="contents">
          <dt className="text-(--color-text-secondary)">{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  )
}

/** What only assets of its kind have; nothing where the author has written nothing. */
export function renderTypedDetail(
  { typedDetail }: Pick<AssetDetail, 'typedDetail'>,
  t: Translate,
): ReactNode {
  // The asset's type decides which fields are looked up and in what order. This calls no hooks and
  // gets `t` from the caller, so it can be used conditionally or inside another component's
  // render.
  return ASSET_TEXTS[typedDetail.type].map((field) => {
    // A text of only spaces becomes an empty string, which React draws as nothing, so its heading
    // disappears with it.
    const text = textOfDetail(typedDetail, field).trim()
    return (
      text && (
        <DetailSection key={field} title={t(assetTextLabelKeys[field])}>
          <p className="wrap-anywhere whitespace-pre-line">{text}</p>
        </DetailSection>
      )
    )
  })
}
