/*
 * Shows the kit's tokens, badges and alert dialog in a gallery section where each can be tried by
 * hand. The callbacks of the tokens write what was done into one state of Section, which prints it
 * beside them, so that a press can be told from a removal. DeleteChapter keeps its own state and
 * plays a deletion with a timer.
 */
import { CalendarDays, Flag, MapPin, Package, Scale, UserRound } from 'lucide-react'
import { useState } from 'react'
import { AlertDialog, Badge, Button, Stack, Text, Token, type BadgeVariant } from '../../kit/index.ts'

export const title = 'Tokens, badges and questions'

/**
 * The variant is also the React key of the badge below, so no two rows may share one. `satisfies`
 * checks the rows against BadgeVariant, while `as const` keeps their exact values. The last three
 * pass no icon.
 */
const KINDS = [
  ['purple', 'Character', UserRound],
  ['green', 'Place', MapPin],
  ['cyan', 'Item', Package],
  ['pink', 'Faction', Flag],
  ['blue', 'Event', CalendarDays],
  ['teal', 'Rule', Scale],
  ['orange', 'Promise', undefined],
  ['red', 'Danger', undefined],
  ['yellow', 'Light', undefined],
] as const satisfies (readonly [BadgeVariant, string, unknown])[]

function DeleteChapter() {
  const [isOpen, setOpen] = useState(false)
  // Apart from `isOpen`, because the dialog stays open while its action runs.
  const [isDeleting, setDeleting] = useState(false)
  return (
    <>
      <Button label="Delete chapter…" onClick={() => setOpen(true)} />
      <AlertDialog
        isOpen={isOpen}
        onOpenChange={setOpen}
        title="Delete this chapter?"
        description="“The empty letter box” goes to the trash, where it can be found for 30 days."
        actionLabel="Delete chapter"
        isActionLoading={isDeleting}
        onAction={() => {
          setDeleting(true)
          setTimeout(() => {
            // React renders both changes together, so the dialog isn't seen open with its action
            // at rest again.
            setDeleting(false)
            setOpen(false)
          }, 400)
        }}
      />
    </>
  )
}

export function Section() {
  // Removing a token changes this text and nothing else: after a removal of Lin it reads "removed
  // Lin", and the token still stands.
  const [last, setLast] = useState('nothing yet')
  return (
    <Stack gap={6} align="start">
      <Stack direction="horizontal" gap={1.5} wrap="wrap" align="center">
        <Token label="Keeper" />
        <Token label="Post road" onRemove={() => setLast('removed Post road')} />
        <Token
          label="Lin"
          icon={UserRound}
          endContent={<Text type="supporting">12</Text>}
          onClick={() => setLast('pressed Lin')}
          onRemove={() => setLast('removed Lin')}
        />
        <Token label="Outline" href="#tokens" />
        <Token label="Lighthouse" href="#lighthouse" onRemove={() => setLast('removed Lighthouse')} />
        <Token
          label="Locked"
          isDisabled
          onClick={() => setLast('pressed Locked')}
          onRemove={() => setLast('removed Locked')}
        />
        <Token label="Small" size="sm" />
        <Token label="Tide" color="cyan" />
        <Text data-testid="last">{last}</Text>
      </Stack>
      <Stack direction="horizontal" gap={1.5} wrap="wrap">
        <Badge label="Draft" />
        <Badge variant="error" label={3} />
        <Badge variant="warning" label={1} />
        <Badge variant="success" label="Synced" />
        <Badge variant="info" label="New" />
      </Stack>
      <Stack direction="horizontal" gap={1.5} wrap="wrap">
        {KINDS.map(([variant, label, icon]) => (
          <Badge key={variant} variant={variant} label={label} icon={icon} />
        ))}
      </Stack>
      <DeleteChapter />
    </Stack>
  )
}
