/*
 * Offers the button that reads a chapter aloud and, while it reads, the controls for pause, stop,
 * rate and voice. A press takes the text from the editor, splits it into pieces with a language
 * each, makes sure that there are voices for them and hands them to the controller. The
 * controller's state decides which of the two forms is drawn. A failure leads back to the single
 * button, with a popover that says what is missing. Rate and voices are kept in the account's
 * storage and read when the component is mounted.
 */
import { ChevronDown, Pause, Play, Square, Volume2 } from 'lucide-react'
import { type RefObject, useEffect, useState, useSyncExternalStore } from 'react'
import { parsedJson } from '../../../../../shared/json.ts'
import type { ProjectLanguage } from '../../../../../shared/novel/index.ts'
import type { ChapterEditorHandle } from '../../../../editor/index.ts'
import {
  Button,
  DropdownMenu,
  DropdownMenuDivider,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  Popover,
} from '../../../../kit/index.ts'
import { accountStorage, quillVane, useTranslation } from '../../../../shell/index.ts'
import { hush, onHush } from '../../../../voice/index.ts'
import { buildLanguageAwareTtsQueue } from './segments.ts'
import { createTtsController, RATES, type TtsState } from './tts-controller.ts'
import { awaitVoices, languageWithoutVoice, pageSpeech, selectPreferredVoice, voicesFor } from './voices.ts'

const VOICES_KEY = 'quillVane_readAloudVoices'
const RATE_KEY = 'quillVane_readAloudRate'

interface ReadAloudProps {
  language: ProjectLanguage
  editorRef: RefObject<ChapterEditorHandle | null>
}

/** Reads the chapter from the caret on, or what is selected. It goes with its chapter. */
export function ReadAloud({ language, editorRef }: ReadAloudProps) {
  const { t, lang } = useTranslation()
  // The initializer runs once for each mount, so one controller lives as long as the component and
  // storage is not read at every drawing. Later choices reach it through setRate and setVoice.
  const [reader] = useState(() => createTtsController(pageSpeech, readVoiceIds(), readRate()))
  const state = useSyncExternalStore(reader.subscribe, reader.getState)
  // Whether the author has dismissed the message of the last failure. The controller goes on
  // reporting hasFailed, so without this the popover could not be closed.
  const [hasRead, setHasRead] = useState(false)
  const [silentLanguage, setSilentLanguage] = useState<string>()
  // Speech belongs to the page, not to the component, and would go on after the chapter is left.
  // The cleanup therefore stops it, and also takes back the hush listener so that no dead reader
  // is called.
  useEffect(() => {
    const stop = () => reader.stop()
    const forget = onHush(stop)
    return () => {
      forget()
      stop()
    }
  }, [reader])

  const start = async () => {
    const text = editorRef.current?.getReadingText()
    if (!text) return
    // Has to come before the reader starts: this component's own stop is registered with onHush,
    // and a hush afterwards could end the reading that has just begun.
    hush()
    setHasRead(false)
    // The slow work is passed in as a function, so that the controller can show that it is
    // preparing and drop the result if it is stopped meanwhile.
    await reader.start(async () => {
      const queue = await buildLanguageAwareTtsQueue(text, quillVane.tts.detectLanguages, language)
      await awaitVoices()
      // Looked up after awaitVoices, since browsers may load their voices late and an early look
      // would find none. It is stored before the throw so that the popover can name the language,
      // and a start that finds voices clears the old name.
      const silent = languageWithoutVoice(queue)
      setSilentLanguage(silent)
      if (silent) throw new Error(`There is no voice for "${silent}"`)
      return queue
    })
  }
  const button = { variant: 'ghost', size: 'sm', isIconOnly: true } as const
  if (state.status === 'idle' || state.status === 'preparing') {
    return (
      <Popover
        label={t('editor.readAloud.start')}
        placement="below"
        width={300}
        isOpen={state.hasFailed && !hasRead}
        onOpenChange={(isOpen) => {
          // The button has no click handler, as the popover's wish to open serves as the press. It
          // starts a reading instead of opening anything; the popover shows itself only through
          // hasFailed. A press during preparation is ignored.
          if (!isOpen) setHasRead(true)
          else if (state.status === 'idle') void start()
        }}
        content={
          <p className="p-4">
            {silentLanguage
              ? t('editor.readAloud.noVoiceFor', { language: languageName(silentLanguage, lang) })
              : t('editor.readAloud.noVoice')}
          </p>
        }
      >
        <Button
          {...button}
          icon={Volume2}
          label={t('editor.readAloud.start')}
          isLoading={state.status === 'preparing'}
          // The service takes its time to start.
          onPointerEnter={() => speechSynthesis.getVoices()}
        />
      </Popover>
    )
  }
  // The menu offers voices for the novel's language and for English. The Set folds equal codes:
  // "zh-CN" gives "zh" and "en", while "en-US" gives a single "en".
  return (
    <span
      role="group"
      aria-label={t('editor.readAloud.start')}
      className="inline-flex items-center rounded-(--radius-element) bg-(--color-neutral)"
    >
      {state.status === 'speaking' ? (
        <Button {...button} icon={Pause} label={t('editor.readAloud.pause')} onClick={() => reader.pause()} />
      ) : (
        <Button
          {...button}
          icon={Play}
          label={t('editor.readAloud.resume')}
          onClick={() => reader.resume()}
        />
      )}
      <Button
        {...button}
        icon={<Square className="size-3 fill-current" />}
        label={t('editor.readAloud.stop')}
        onClick={() => reader.stop()}
      />
      <DropdownMenu
        alignment="end"
        hasChevron={false}
        button={{
          variant: 'ghost',
          size: 'sm',
          label: t('editor.readAloud.options', { rate: state.rate }),
          children: (
            <span className="flex items-center gap-1 tabular-nums">
              {`${state.rate}×`}
              <ChevronDown className="size-3" />
            </span>
          ),
        }}
      >
        <DropdownMenuRadioGroup
          label={t('editor.readAloud.rate')}
          value={String(state.rate)}
          onChange={(rate) => {
            reader.setRate(Number(rate))
            keep(RATE_KEY, rate)
          }}
        >
          {RATES.map((rate) => (
            <DropdownMenuRadioItem key={rate} value={String(rate)} label={`${rate}×`} />
          ))}
        </DropdownMenuRadioGroup>
        {[...new Set([language.slice(0, 2), 'en'])].map((code) => (
          <VoiceChoice
            key={code}
            code={code}
            state={state}
            onChange={(id) => {
              // The reader is changed first and its whole map is then read back, so the voices
              // chosen for other languages are stored along with this one.
              reader.setVoice(code, id)
              keep(VOICES_KEY, JSON.stringify(reader.getState().voiceIds))
            }}
          />
        ))}
      </DropdownMenu>
    </span>
  )
}

interface VoiceChoiceProps {
  code: string
  state: TtsState
  onChange: (voiceId: string) => void
}

/** Where there is only one voice, there is nothing to choose. */
function VoiceChoice({ code, state, onChange }: VoiceChoiceProps) {
  const { lang } = useTranslation()
  const voices = voicesFor(code)
  // Also covers a language without any voice, which would otherwise leave a divider and an empty
  // group.
  if (voices.length < 2) return null
  // Without a choice of the author, the preferred voice is marked, so that the menu does not look
  // as if nothing were selected.
  return (
    <>
      <DropdownMenuDivider />
      <DropdownMenuRadioGroup
        label={languageName(code, lang)}
        value={state.voiceIds[code] ?? selectPreferredVoice(voices, code)?.voiceURI ?? ''}
        onChange={onChange}
      >
        {voices.map((voice) => (
          <DropdownMenuRadioItem key={voice.voiceURI} value={voice.voiceURI} label={voice.name} />
        ))}
      </DropdownMenuRadioGroup>
    </>
  )
}

/**
 * Gives "Thai" for "th" in an English interface. The code has to be well formed, because Intl
 * throws on one that is not.
 */
const languageName = (code: string, lang: string) =>
  new Intl.DisplayNames(lang, { type: 'language' }).of(code) ?? code

/**
 * The first default serves an account that has stored nothing, the second a parse that yields null
 * or undefined.
 */
const readVoiceIds = () =>
  (parsedJson(accountStorage.getItem(VOICES_KEY) ?? '{}') ?? {}) as TtsState['voiceIds']

/**
 * Compares as text with the rates on offer, so a stored value that is no longer among them gives
 * undefined instead of an odd speed.
 */
const readRate = () => RATES.find((rate) => String(rate) === accountStorage.getItem(RATE_KEY))

function keep(key: string, value: string): void {
  try {
    accountStorage.setItem(key, value)
  } catch (error) {
    // Storage can refuse a write, for example when it is full. The reader already has the new
    // setting by then, so it holds for this reading and is merely not remembered.
    console.error('How the chapter is read could not be kept:', error)
  }
}
