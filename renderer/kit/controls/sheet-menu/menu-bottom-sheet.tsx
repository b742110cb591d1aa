import { Section } from '../../layout/section.tsx'
import type { BottomSheetProps } from '../sheet/bottom-sheet-props.ts'
import { BottomSheet } from '../sheet/bottom-sheet.tsx'

/** A sheet as high as the menu or the list in it. */
export function MenuBottomSheet({
  children,
  ...sheet
}: Pick<BottomSheetProps, 'isOpen' | 'onOpenChange' | 'label' | 'finalFocusRef' | 'children'>) {
  return (
    <BottomSheet {...sheet} height="hug" purpose="info">
      <Section paddingBlockStart={4} paddingBlockEnd={0} paddingInline={1}>
        {children}
      </Section>
    </BottomSheet>
  )
}
