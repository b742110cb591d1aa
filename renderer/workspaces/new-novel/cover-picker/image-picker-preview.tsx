/*
 * Shows one picture with controls to choose, remove and enlarge it, in a layout set by the
 * variant. A staged picture comes before a saved one, and the resulting address decides the size,
 * the controls and what a click does. The only state kept here is whether the full view is open.
 * Choosing and removing both close that view and then hand over to the owner, whose new props
 * bring the next picture.
 */
import { Image, ImagePlus, Upload } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { StagedImage } from '../../../../shared/media/index.ts'
import { Button, Icon } from '../../../kit/index.ts'
import { cn, TaskDialog, Tooltip, useTranslation } from '../../../shell/index.ts'

export interface ImagePickerPreviewProps {
  /** Chosen in this edit and not saved yet; it hides the saved one. */
  value?: StagedImage | null
  /** The picture that is saved already. */
  persistedUrl?: string | null
  /** What the picture is: the caption above it, and the name of its full view. */
  label: string
  /**
   * Stops choosing and removing. A banner or compact picture can still be opened in full view,
   * while the identity variant's button is switched off altogether.
   */
  disabled?: boolean
  /**
   * Banner has its buttons in a row below the picture. The other two offer them in the full view,
   * and an identity without a picture chooses one straight from the click.
   */
  variant?: 'banner' | 'identity' | 'compact'
  /** Lets the author choose a picture. */
  onChooseUpload: () => Promise<void>
  /**
   * The returned promise is not awaited, here or for choosing, so the owner has to deal with its
   * own failures and show them.
   */
  onClear: () => Promise<void>
  uploadLabel?: string
  removeLabel?: string
  emptyLabel?: string
  /** What the identity variant shows in place of a picture. */
  emptyVisual?: ReactNode
  /**
   * Goes to the outer element, except for identity, where it goes to the picture box.
   */
  className?: string
}

/** One picture that the author can look at, choose and take away. It only shows what its owner gives it. */
export function ImagePickerPreview({
  value,
  persistedUrl,
  label,
  disabled = false,
  variant = 'banner',
  onChooseUpload,
  onClear,
  uploadLabel,
  removeLabel,
  emptyLabel,
  emptyVisual,
  className,
}: ImagePickerPreviewProps) {
  const { t } = useTranslation()
  const [isFullViewOpen, setIsFullViewOpen] = useState(false)
  // An empty saved address counts as no picture, since everything below tests whether this is
  // truthy.
  const url = value?.rendererUrl ?? persistedUrl
  const chooseText = uploadLabel ?? t('reference.imagePicker.upload')
  const emptyText = emptyLabel ?? t('reference.imagePicker.empty')

  // Closing comes first, so that the full view does not stay open while the owner lets the author
  // pick a file.
  const choose = () => {
    setIsFullViewOpen(false)
    void onChooseUpload()
  }
  // The same element serves the banner's row and the footer of the full view, so both offer the
  // same actions. Removal is offered only when there is a picture.
  const actions = (
    <div className="flex flex-wrap gap-2">
      <Button size="sm" icon={Upload} label={chooseText} isDisabled={disabled} onClick={choose} />
      {url && (
        <Button
          variant="ghost"
          size="sm"
          icon="close"
          label={removeLabel ?? t('reference.imagePicker.remove')}
          isDisabled={disabled}
          onClick={() => {
            setIsFullViewOpen(false)
            void onClear()
          }}
        />
      )}
    </div>
  )

  const picture = url ? (
    <img src={url} alt="" draggable={false} className="size-full object-cover" />
  ) : variant === 'identity' && emptyVisual ? (
    emptyVisual
  ) : (
    <NoPicture text={emptyText} />
  )
  // The identity wrapper is laid out as "contents" and so has no box of its own. Its class name
  // would have no size to act on there, which is why it is merged in here, last.
  const box = cn(
    'relative w-full overflow-hidden rounded-(--radius-element) bg-(--color-neutral)',
    variant === 'banner' && (url ? 'h-32' : 'h-20'),
    variant === 'identity' && 'h-33 min-h-33 @min-[560px]:h-full',
    variant === 'compact' && 'size-25',
    variant === 'identity' && className,
  )
  // An empty compact picture is not included: its click opens the full view, where the upload
  // button is.
  const choosesAtOnce = variant === 'identity' && !url
  // An empty banner has nothing to enlarge, and its upload button is already in view.
  const isButton = variant !== 'banner' || Boolean(url)

  return (
    <div
      className={cn(
        'flex flex-col gap-1.5',
        variant === 'identity' && 'contents',
        variant === 'compact' && 'w-25',
        variant !== 'identity' && className,
      )}
    >
      {variant !== 'identity' && <span className="font-medium">{label}</span>}
      <div
        className={cn(box, 'has-focus-visible:outline-2 has-focus-visible:outline-(--focus-outline-color)')}
      >
        {picture}
        {choosesAtOnce && (
          <span
            aria-hidden="true"
            className="absolute end-2 top-2 flex size-7 items-center justify-center rounded-full border border-(--color-border) bg-(--color-background-popover) text-(--color-icon-primary)"
          >
            <Icon icon={ImagePlus} />
          </span>
        )}
        {isButton && (
          // Over the picture and not around it: the words of a drawn cover are not those of a button.
          <Tooltip content={choosesAtOnce ? chooseText : undefined}>
            <button
              type="button"
              aria-label={label}
              disabled={disabled && variant === 'identity'}
              onClick={choosesAtOnce ? choose : () => setIsFullViewOpen(true)}
              className="absolute inset-0 outline-none"
            />
          </Tooltip>
        )}
      </div>
      {variant === 'banner' && actions}
      <TaskDialog
        isOpen={isFullViewOpen}
        size="xl"
        title={label}
        closeLabel={t('common.close')}
        onOpenChange={setIsFullViewOpen}
        footer={actions}
      >
        {url ? (
          <img src={url} alt={label} className="mx-auto block max-h-[60dvh] max-w-full object-contain" />
        ) : (
          <div className="h-50">
            <NoPicture text={emptyText} size="lg" />
          </div>
        )}
      </TaskDialog>
    </div>
  )
}

/**
 * Fills its parent, so the parent has to have a height. The full view wraps it in a box of fixed
 * height for that reason.
 */
function NoPicture({ text, size = 'md' }: { text: string; size?: 'md' | 'lg' }) {
  return (
    <span className="flex size-full flex-col items-center justify-center gap-1 text-(--color-text-secondary)">
      <Icon icon={Image} size={size} />
      {text}
    </span>
  )
}
