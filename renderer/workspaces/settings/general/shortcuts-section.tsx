/*
 * Lists the commands by scope and lets the author record new keys for each. The list holds the id
 * of the row being recorded, while each row holds the chord it last tried and the verdict on it. A
 * key press becomes a chord, judgeChord rules on it, and a free one is stored at once through
 * withChord. Any other verdict stays in the row as a warning until the author takes the keys,
 * cancels or tries again.
 */
import { RotateCcw } from 'lucide-react'
import { Fragment, type KeyboardEvent, useState } from 'react'
import { Button, isImeKeyEvent, Kbd } from '../../../kit/index.ts'
import {
  cn,
  COMMAND_DEFAULTS,
  COMMAND_SCOPES,
  COMMANDS,
  effectiveBinding,
  eventToChord,
  formatChord,
  SCOPE_LABEL_KEYS,
  StatusMessage,
  useAppPreferencesStore,
  useTranslation,
} from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'
import { judgeChord, type KeyVerdict, withChord } from './key-choice.ts'

type Command = (typeof COMMANDS)[number]

/** Every command with its keys, which the author may change or take away. */
export function KeyboardShortcutsSettings() {
  const { t } = useTranslation()
  // A single id, so starting to record in one row ends it in another.
  const [recorded, setRecorded] = useState<string>()
  return COMMAND_SCOPES.map((scope) => (
    <Fragment key={scope}>
      <h3 className="pt-3 pb-1 text-sm leading-5 text-(--color-text-secondary)">
        {t(SCOPE_LABEL_KEYS[scope])}
      </h3>
      {COMMANDS.filter((command) => command.scope === scope).map((command) => (
        <CommandRow
          key={command.id}
          command={command}
          isRecording={recorded === command.id}
          onRecord={(isWanted) => setRecorded(isWanted ? command.id : undefined)}
        />
      ))}
    </Fragment>
  ))
}

/**
 * The parent owns isRecording; onRecord(false) ends recording whichever row had it.
 */
interface CommandRowProps {
  command: Command
  isRecording: boolean
  onRecord: (isWanted: boolean) => void
}

function CommandRow({ command, isRecording, onRecord }: CommandRowProps) {
  const { t } = useTranslation()
  const overrides = useAppPreferencesStore(({ preferences }) => preferences.keymapOverrides)
  const patch = useAppPreferencesStore((state) => state.patch)
  const [tried, setTried] = useState<{ chord: string; verdict: KeyVerdict }>()
  const { id, labelKey, hostOverlapNoteKey } = command
  const label = t(labelKey)
  const chord = effectiveBinding(id, overrides)
  // A missing default becomes null, so a command with neither default nor keys counts as unchanged
  // and offers no restore button.
  const standard = COMMAND_DEFAULTS[id] ?? null

  // Stores without judging, so callers must have a free chord, the author's consent to take it, or
  // null for no keys. withChord also clears the keys from any other command that had them.
  const choose = (next: string | null) => {
    setTried(undefined)
    onRecord(false)
    void patch({ keymapOverrides: withChord(overrides, id, next) })
  }
  // Restoring a default comes through here too, because another command may have it by now. If
  // newChapter was given Mod+M, restoring newVolume's Mod+M yields "taken" and a warning instead
  // of silently removing it from newChapter.
  const judge = (next: string) => {
    const verdict = judgeChord(next, id, overrides)
    if (verdict.kind === 'free') choose(next)
    else setTried({ chord: next, verdict })
  }
  // Leaves the stored overrides untouched.
  const stop = () => {
    setTried(undefined)
    onRecord(false)
  }
  const hear = (event: KeyboardEvent) => {
    // Tab passes through so that focus can still leave the button, and keys that belong to an
    // input method are not taken for a chord.
    if (!isRecording || isImeKeyEvent(event) || event.key === 'Tab') return
    // The keys are being chosen here, and do nothing else.
    event.preventDefault()
    // Handlers further up would otherwise hear the chord as well, and might act on it.
    event.stopPropagation()
    if (event.key === 'Escape') return stop()
    const next = eventToChord(event.nativeEvent)
    // A press that makes no chord is ignored, and recording goes on.
    if (next !== null) judge(next)
  }
  // A tried chord comes first, so the warning stands beside the keys it speaks of. While
  // recording, null brings up the prompt to press keys; otherwise the current binding is shown.
  const shown = tried?.chord ?? (isRecording ? null : chord)
  return (
    <>
      <SettingsRow
        label={label}
        description={
          chord !== null && chord === standard && hostOverlapNoteKey ? t(hostOverlapNoteKey) : undefined
        }
        control={
          <div className={cn('flex items-center gap-1', !isRecording && '-me-2.5')}>
            {isRecording && chord !== null && (
              <Button
                variant="ghost"
                size="sm"
                label={t('shortcuts.takeAway')}
                onClick={() => choose(null)}
              />
            )}
            {!isRecording && chord !== standard && (
              <Button
                variant="ghost"
                size="sm"
                isIconOnly
                icon={RotateCcw}
                label={t('shortcuts.restoreDefault')}
                onClick={() => (standard === null ? choose(null) : judge(standard))}
              />
            )}
            <Button
              variant={isRecording ? 'secondary' : 'ghost'}
              size="sm"
              label={[
                t('shortcuts.change', { command: label }),
                shown && formatChord(shown).replaceAll('+', ' + '),
              ]
                .filter(Boolean)
                .join(' ')}
              aria-pressed={isRecording}
              onClick={() => onRecord(!isRecording)}
              onKeyDown={hear}
            >
              {shown === null ? (
                t(isRecording ? 'shortcuts.pressKeys' : 'shortcuts.none')
              ) : (
                <Kbd keys={shown} />
              )}
            </Button>
          </div>
        }
      />
      {tried && (
        <Problem verdict={tried.verdict} label={label} onTake={() => choose(tried.chord)} onStop={stop} />
      )}
    </>
  )
}

interface ProblemProps {
  verdict: KeyVerdict
  label: string
  onTake: () => void
  onStop: () => void
}

/**
 * Only keys held by another command can be taken over; for refused ones the author can just
 * cancel.
 */
function Problem({ verdict, label, onTake, onStop }: ProblemProps) {
  const { t } = useTranslation()
  // judge stores a free chord without setting tried, so this mainly narrows the type for the lines
  // below.
  if (verdict.kind === 'free') return null
  const isTaken = verdict.kind === 'taken'
  return (
    <StatusMessage
      tone="warning"
      className="pb-3"
      action={
        <span className="flex gap-1">
          {isTaken && (
            <Button
              variant="ghost"
              size="sm"
              label={t('shortcuts.take', { command: label })}
              onClick={onTake}
            />
          )}
          <Button variant="ghost" size="sm" label={t('common.cancel')} onClick={onStop} />
        </span>
      }
    >
      {isTaken ? t('shortcuts.taken', { command: t(verdict.labelKey) }) : t(verdict.reasonKey)}
    </StatusMessage>
  )
}
