/*
 * Shows the kit's menus in their variants: dropdowns from data or from child elements, context
 * menus, bottom sheets and a selector. Section builds one array of chapter actions and gives it to
 * several menus, so the same choice has the same effect wherever it is made. Most actions write a
 * word into shared state, which a status line at the end prints; deletion opens a dialog instead.
 * ModelMenu, AdaptiveSelector and SheetExample each keep their own state, and Row gives every
 * group a visible and an accessible name.
 */
import * as stylex from '@stylexjs/stylex'
import { Copy, History, Pencil, Sparkles, Trash2 } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import {
  BottomSheet,
  Button,
  ContextMenu,
  Dialog,
  Divider,
  DropdownMenu,
  DropdownMenuDivider,
  DropdownMenuItem,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSubMenu,
  Selector,
  Text,
  type MenuItemData,
} from '../../kit/index.ts'
import { color, layout, radius, spacing } from '../../kit/tokens.stylex.ts'

export const title = 'Menus'

export function Section() {
  // Holds the outcome of the last action for the status line. Choosing "Rename chapter" in any of
  // the menus sharing the array turns it into "Done: renamed".
  const [done, setDone] = useState('nothing yet')
  const [isDeleting, setIsDeleting] = useState(false)
  // The array is built inside the component because its handlers need the two setters. An entry
  // with items instead of an onClick describes a submenu, and a divider entry has only its type.
  // The disabled entry needs no handler; its description tells why it can't be chosen.
  const chapterActions: MenuItemData[] = [
    { label: 'Rename chapter', icon: Pencil, onClick: () => setDone('renamed') },
    { label: 'Earlier versions', icon: History, endContent: '12', onClick: () => setDone('versions') },
    { label: 'Copy to platform', icon: Copy, isDisabled: true, description: 'Choose a platform first' },
    {
      label: 'Move to',
      items: [
        { label: 'First volume', onClick: () => setDone('moved to the first volume') },
        { label: 'Second volume', onClick: () => setDone('moved to the second volume') },
      ],
    },
    { type: 'divider' },
    {
      label: 'Delete chapter',
      icon: Trash2,
      variant: 'destructive',
      // Only raises the flag for the dialog below and leaves the status line as it was. The dialog
      // is rendered beside the menus and not within them, so it doesn't depend on a menu that
      // stays open.
      onClick: () => setIsDeleting(true),
    },
  ]
  return (
    <div {...stylex.props(styles.column)}>
      <Row name="Actions">
        <DropdownMenu button={{ label: 'Chapter' }} items={chapterActions} />
        <DropdownMenu
          button={{ label: 'More', icon: 'moreHorizontal', isIconOnly: true, variant: 'ghost', size: 'sm' }}
          items={chapterActions}
          alignment="end"
        />
        <DropdownMenu
          button={{ label: 'Commands', variant: 'ghost' }}
          placement="above"
          menuWidth={280}
          items={[
            {
              type: 'section',
              title: 'Write',
              items: [{ label: 'Go on', icon: Sparkles }, { label: 'Rewrite' }],
            },
            { type: 'section', title: 'Check', items: [{ label: 'Look for contradictions' }] },
          ]}
        />
        <DropdownMenu button={{ label: 'Unavailable', isDisabled: true }} items={chapterActions} />
        <DropdownMenu
          button={{ label: 'Chapters' }}
          items={Array.from({ length: 200 }, (_, index) => ({ label: `Chapter ${index + 1}` }))}
        />
      </Row>
      <Row name="Choices">
        <ModelMenu />
      </Row>
      <Row name="Context menu">
        <ContextMenu items={chapterActions} triggerXstyle={styles.paper}>
          The lamp had been out for seven years.
        </ContextMenu>
        <ContextMenu items={chapterActions}>
          <Button label="By the menu key" variant="ghost" />
        </ContextMenu>
      </Row>
      <Row name="In a narrow window a sheet">
        <DropdownMenu
          button={{ label: 'Adaptive menu' }}
          items={chapterActions}
          presentation="bottom-sheet"
        />
        <AdaptiveSelector />
        <SheetExample />
      </Row>
      <Row name="Dividers">
        <div {...stylex.props(styles.narrow)}>
          <Divider />
          <Divider label="Second volume" />
          <Divider variant="strong" />
        </div>
      </Row>
      <Text type="supporting" role="status">
        Done: {done}
      </Text>
      <Dialog isOpen={isDeleting} onOpenChange={setIsDeleting} aria-label="Delete this chapter?" width={400}>
        <Button label="Keep it" onClick={() => setIsDeleting(false)} />
      </Dialog>
    </div>
  )
}

/**
 * Controlled by its own state, which starts with one of the options. The label is hidden from view
 * but still passed, so that the selector has a name.
 */
function AdaptiveSelector() {
  const [view, setView] = useState('Unset')
  return (
    <Selector
      label="Adaptive selector"
      isLabelHidden
      options={['Unset', 'One person', 'Several in turn']}
      presentation="bottom-sheet"
      placement="below"
      value={view}
      onChange={setView}
    />
  )
}

/**
 * The sheet and the button share one flag, and the sheet reports its own changes through the
 * setter. The snap points mix a plain number with a CSS length, so both forms are shown.
 */
function SheetExample() {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <Button label="Sheet" onClick={() => setIsOpen(true)} />
      <BottomSheet isOpen={isOpen} onOpenChange={setIsOpen} label="Notes" snapPoints={[0.5, '120px']}>
        <p {...stylex.props(styles.notes)}>The lamp had been out for seven years.</p>
      </BottomSheet>
    </>
  )
}

/**
 * Builds its menu from child elements instead of an items array, which lets a radio group, a
 * divider and a submenu stand together. The button label shows the stored value and not the item's
 * label, so it reads "Model: careful" at first. The "Low" item turns off closing on selection,
 * while "High" keeps the default.
 */
function ModelMenu() {
  const [model, setModel] = useState('careful')
  // The open state lives here and not in the menu because a second button outside the menu opens
  // it too. The menu has to report its own opening and closing through onOpenChange, or the flag
  // would no longer match what is shown.
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <DropdownMenu button={{ label: `Model: ${model}` }} isMenuOpen={isOpen} onOpenChange={setIsOpen}>
        <DropdownMenuRadioGroup label="Model" value={model} onChange={setModel}>
          <DropdownMenuRadioItem value="quick" label="Quick" description="For drafts and questions" />
          <DropdownMenuRadioItem value="careful" label="Careful" description="For whole chapters" />
          <DropdownMenuRadioItem value="largest" label="Largest" description="Sign in first" isDisabled />
        </DropdownMenuRadioGroup>
        <DropdownMenuDivider />
        <DropdownMenuSubMenu label="Effort" menuWidth={200}>
          <DropdownMenuItem label="Low" hasCloseOnSelect={false} />
          <DropdownMenuItem label="High" />
        </DropdownMenuSubMenu>
      </DropdownMenu>
      <Button label="Open it from here" variant="ghost" onClick={() => setIsOpen(true)} />
    </>
  )
}

/**
 * The name is used twice: as visible text above the examples and as the aria-label of the group,
 * since the text alone isn't tied to the group.
 */
function Row({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div role="group" aria-label={name}>
      <Text type="supporting">{name}</Text>
      <div {...stylex.props(styles.row)}>{children}</div>
    </div>
  )
}

/**
 * Declared after the components that use it. This works because they read styles only while
 * rendering, by which time the module has run to its end; reading it at the top level above this
 * point would throw. The narrow width is five times a spacing token, which gives the dividers a
 * fixed line to fill.
 */
const styles = stylex.create({
  column: { display: 'grid', gap: spacing[8], justifyItems: 'start' },
  row: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: spacing[3],
    marginBlockStart: spacing[2],
  },
  paper: {
    display: 'block',
    padding: spacing[4],
    borderWidth: layout.borderWidth,
    borderStyle: 'solid',
    borderColor: color.border,
    borderRadius: radius.container,
  },
  notes: { padding: spacing[4] },
  narrow: { display: 'grid', gap: spacing[4], width: `calc(${spacing[12]} * 5)` },
})
