/*
 * Offers a button whose menu adds files or a command to a message. It keeps neither itself: both
 * go straight to the caller through callbacks. The entry for files opens the browser's file
 * chooser by way of a hidden input beside the menu.
 */
import { Paperclip, Plus, Terminal } from 'lucide-react'
import { useRef } from 'react'
import { DropdownMenu } from '../../kit/index.ts'
import { useTranslation } from '../../shell/index.ts'
import type { InvocableCommand } from '../message/index.ts'

interface AddMenuProps {
  /**
   * Names serve as ids of the menu entries, so no two commands may share one.
   */
  commands: readonly InvocableCommand[]
  onCommand: (command: InvocableCommand) => void
  onFiles: (files: File[]) => void
}

/** What can join a message beside its words. */
export function AddMenu({ commands, onCommand, onFiles }: AddMenuProps) {
  const { t } = useTranslation()
  const chooser = useRef<HTMLInputElement>(null)
  return (
    <>
      <DropdownMenu
        placement="above"
        alignment="start"
        hasChevron={false}
        menuWidth={320}
        button={{
          variant: 'ghost',
          size: 'sm',
          isIconOnly: true,
          icon: Plus,
          label: t('ai.assistant.commandMenu.title'),
        }}
        items={[
          {
            id: 'files',
            icon: Paperclip,
            label: t('ai.assistant.attachments.add'),
            // The input can be clicked from code although it is hidden. This has to happen
            // directly within the author's own click, because browsers may block a chooser that
            // opens without one.
            onClick: () => chooser.current?.click(),
          },
          { type: 'divider' },
          {
            type: 'section',
            id: 'commands',
            title: t('ai.assistant.composer.commands'),
            items: commands.map((command) => ({
              id: command.name,
              icon: Terminal,
              label: (
                <>
                  {command.displayName}{' '}
                  <span className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
                    /{command.name}
                  </span>
                </>
              ),
              description: (
                <span className="block max-w-68 truncate" title={command.description}>
                  {command.description}
                </span>
              ),
              onClick: () => onCommand(command),
            })),
          },
        ]}
      />
      <input
        ref={chooser}
        type="file"
        multiple
        hidden
        onChange={({ target }) => {
          // The list is copied into an array before the input is cleared, because clearing it
          // empties its selection. Without a list the caller gets an empty array.
          onFiles([...(target.files ?? [])])
          // The same file may be chosen again.
          target.value = ''
        }}
      />
    </>
  )
}
