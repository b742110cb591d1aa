/*
 * Draws the header's ellipsis button and the popover that it opens, with the optional chapter
 * actions on top, then the view switches, then the font and size of the prose. No preference is
 * kept here: the current values come in through `view`, and each control hands its own field to
 * `onViewChange`, so the owner has to merge that change and pass the new `view` back down. The one
 * state held here is whether the popover is open, and the chapter actions set it to closed before
 * they run.
 */
import { ClipboardCheck, ClipboardCopy, Ellipsis } from 'lucide-react'
import { useState } from 'react'
import type { ProjectLanguage } from '../../../../../shared/novel/index.ts'
import { nameOfProseFont, PROSE_FONT_SIZES, PROSE_FONTS } from '../../../../editor/index.ts'
import { Badge, Button, Divider, Heading, Popover, Switch } from '../../../../kit/index.ts'
import { Selector, useTranslation } from '../../../../shell/index.ts'
import type { EditorViewOptions } from '../use-editor-view-options.ts'

interface EditorOverflowMenuProps {
  /** Of the novel. */
  language: ProjectLanguage
  view: EditorViewOptions
  /**
   * Gets just the field that changed, such as `{ isImmersive: true }`, so it must be merged into
   * the present options and not put in their place.
   */
  onViewChange: (change: Partial<EditorViewOptions>) => void
  /**
   * Decides about the whole block at the top: the report button and the divider are drawn inside
   * its condition, so without this handler neither appears, even when `onOpenReport` is given.
   */
  onCopyForPlatform: (() => void) | undefined
  /**
   * Shown as a badge on the report button when above zero; at 0 the comparison yields `false` and
   * no badge is drawn.
   */
  issueCount: number
  onOpenReport: (() => void) | undefined
}

/** Where the chapter can go, and how the room and the prose look while the author writes. */
export function EditorOverflowMenu({
  language,
  view,
  onViewChange,
  onCopyForPlatform,
  issueCount,
  onOpenReport,
}: EditorOverflowMenuProps) {
  const { t, lang } = useTranslation()
  const [isOpen, setOpen] = useState(false)
  const label = t('editor.header.chapterMenu')
  // `system-ui` is labelled with a translated phrase, while the other fonts are named from both
  // the language of the interface and that of the novel. The id is what `view.fontFamily` is
  // compared with and what a choice hands back.
  const fonts = PROSE_FONTS.map((font) => ({
    value: font.id,
    label:
      font.id === 'system-ui' ? t('editor.readingPrefs.systemFont') : nameOfProseFont(font, lang, language),
  }))
  return (
    <Popover
      label={label}
      placement="below"
      alignment="end"
      width={300}
      isOpen={isOpen}
      onOpenChange={setOpen}
      content={
        <div className="flex flex-col gap-3 p-4">
          {onCopyForPlatform && (
            <>
              <div className="-mx-3 -mt-1 flex flex-col">
                {onOpenReport && (
                  <Button
                    variant="ghost"
                    icon={ClipboardCheck}
                    label={t('editor.report.title')}
                    endContent={issueCount > 0 && <Badge variant="warning" label={issueCount} />}
                    className="justify-start"
                    onClick={() => {
                      // The popover is controlled through `isOpen`, and a button in its content
                      // does not change that by itself, so the menu is closed by hand before the
                      // report opens.
                      setOpen(false)
                      onOpenReport()
                    }}
                  />
                )}
                <Button
                  variant="ghost"
                  icon={ClipboardCopy}
                  label={t('editor.platformCopy.openButton')}
                  className="justify-start"
                  onClick={() => {
                    setOpen(false)
                    onCopyForPlatform()
                  }}
                />
              </div>
              <Divider />
            </>
          )}
          <Switch
            label={t('editor.viewOptions.immersive')}
            labelPosition="start"
            labelSpacing="spread"
            value={view.isImmersive}
            onChange={(isImmersive) => onViewChange({ isImmersive })}
          />
          <Switch
            label={t('editor.viewOptions.focusParagraph')}
            labelPosition="start"
            labelSpacing="spread"
            value={view.isFocusParagraph}
            onChange={(isFocusParagraph) => onViewChange({ isFocusParagraph })}
          />
          <Switch
            label={t('editor.viewOptions.assetHighlight')}
            labelPosition="start"
            labelSpacing="spread"
            value={view.isAssetHighlight}
            onChange={(isAssetHighlight) => onViewChange({ isAssetHighlight })}
          />
          <Divider />
          <Heading level={4} accessibilityLevel={2}>
            {t('editor.readingPrefs.title')}
          </Heading>
          <PreferenceSelect
            label={t('editor.readingPrefs.font')}
            value={view.fontFamily}
            options={fonts}
            onChange={(fontFamily) => onViewChange({ fontFamily })}
          />
          <PreferenceSelect
            label={t('editor.readingPrefs.fontSize')}
            value={view.fontSize}
            options={PROSE_FONT_SIZES.map((value) => ({ value, label: value }))}
            onChange={(fontSize) => onViewChange({ fontSize })}
          />
        </div>
      }
    >
      <Button variant="ghost" size="sm" isIconOnly icon={Ellipsis} label={label} />
    </Popover>
  )
}

interface PreferenceSelectProps {
  label: string
  value: string
  options: readonly { value: string; label: string }[]
  onChange: (value: string) => void
}

/**
 * One row with its name at the start and a small selector at the end. The name is drawn by the
 * span and given to the selector a second time with `isLabelHidden`, so the control keeps a name
 * for assistive technology without showing it twice.
 */
function PreferenceSelect({ label, value, options, onChange }: PreferenceSelectProps) {
  return (
    <div className="flex items-center justify-between gap-4">
      <span>{label}</span>
      <Selector
        label={label}
        isLabelHidden
        size="sm"
        width={128}
        value={value}
        options={options}
        onChange={(chosen) => {
          // An empty choice is dropped, so a preference keeps its value and is not overwritten
          // with nothing.
          if (chosen) onChange(chosen)
        }}
      />
    </div>
  )
}
