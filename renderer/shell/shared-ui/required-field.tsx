import { type ComponentProps, type FormEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { focusFirstDescendant, TextInput, type TextInputProps, useMergedRefs } from '../../kit/index.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { StatusMessage } from './states/status-message.tsx'
import { Textarea, type TextareaProps } from './textarea.tsx'

type Validated = HTMLInputElement | HTMLTextAreaElement

/**
 * As long as a field has a fault, its form can't be sent: whoever tries is led to the first such field. Until it is
 * mended, the status then says what is wrong.
 */
export function useRequired<Field extends Validated>(
  fault: string | undefined,
  lead = (field: Field) => field.focus(),
) {
  const field = useRef<Field>(null)
  const [isMissed, setMissed] = useState(false)
  if (isMissed && fault === undefined) setMissed(false)
  useLayoutEffect(() => field.current?.setCustomValidity(fault ?? ''), [fault])
  return {
    field,
    status: isMissed ? { type: 'error' as const, message: fault } : undefined,
    onInvalid: (event: FormEvent<Field>) => {
      // The browser's own bubble speaks another language.
      event.preventDefault()
      setMissed(true)
      const { currentTarget } = event
      if (firstInvalid(currentTarget.form) === currentTarget) lead(currentTarget)
    },
  }
}

const firstInvalid = (form: HTMLFormElement | null) =>
  [...(form?.elements ?? [])].find((element) => !(element as Validated).validity.valid)

/**
 * Holds such fields where Enter is to send nothing. The button asks `reportValidity` of the form before it acts.
 */
export function RequiredFields(form: ComponentProps<'form'>) {
  return <form {...form} onSubmit={(event) => event.preventDefault()} />
}

interface WithFault {
  /** What is wrong with a text that isn't empty. */
  fault?: string | undefined
}

function useTextFault({ value, fault }: WithFault & { value: string }) {
  const { t } = useTranslation()
  return value.trim() === '' ? t('common.fillIn') : fault
}

/** A line without which its form can't be sent. */
export function RequiredInput({ fault, ref, ...input }: TextInputProps & WithFault) {
  const { field, status, onInvalid } = useRequired<HTMLInputElement>(useTextFault({ ...input, fault }))
  const mergedRef = useMergedRefs(ref, field)
  return <TextInput {...input} ref={mergedRef} status={status ?? input.status} onInvalid={onInvalid} />
}

/** A text without which its form can't be sent. */
export function RequiredTextarea({ ref, ...area }: TextareaProps) {
  const { field, status, onInvalid } = useRequired<HTMLTextAreaElement>(useTextFault(area))
  const mergedRef = useMergedRefs(ref, field)
  return <Textarea {...area} ref={mergedRef} status={status ?? area.status} onInvalid={onInvalid} />
}

interface RequiredChoiceProps {
  isMissing: boolean
  /** A function is told what is missing, for a control that says so itself. */
  children: ReactNode | ((status: ReturnType<typeof useRequired>['status']) => ReactNode)
}

/** Something to choose, without which its form can't be sent. */
export function RequiredChoice({ isMissing, children }: RequiredChoiceProps) {
  const { t } = useTranslation()
  const choice = useRef<HTMLDivElement>(null)
  const { field, status, onInvalid } = useRequired<HTMLInputElement>(
    isMissing ? t('common.chooseFirst') : undefined,
    () => choice.current && focusFirstDescendant(choice.current),
  )
  return (
    <div ref={choice}>
      {typeof children === 'function' ? (
        children(status)
      ) : (
        <>
          {status && (
            <StatusMessage tone="error" className="mb-2">
              {status.message}
            </StatusMessage>
          )}
          {children}
        </>
      )}
      {/* Answers for the choice when the form is sent: no browser asks a button whether it misses something. */}
      <input ref={field} type="checkbox" hidden onInvalid={onInvalid} />
    </div>
  )
}
