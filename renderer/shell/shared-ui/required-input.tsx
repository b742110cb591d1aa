import { useLayoutEffect, useRef, useState } from 'react'
import { TextInput, type TextInputProps, useMergedRefs } from '../../kit/index.ts'
import { useTranslation } from '../i18n/use-translation.ts'

/** A line without which its form can't be sent: whoever tries is led to it and reads what is missing. */
export function RequiredInput({ status, ref, ...input }: TextInputProps) {
  const { t } = useTranslation()
  const element = useRef<HTMLInputElement>(null)
  const mergedRef = useMergedRefs(ref, element)
  const [isMissed, setMissed] = useState(false)
  const isEmpty = input.value.trim() === ''
  const message = t('common.fillIn')
  useLayoutEffect(() => element.current?.setCustomValidity(isEmpty ? message : ''), [isEmpty, message])
  return (
    <TextInput
      {...input}
      ref={mergedRef}
      status={isEmpty && isMissed ? { type: 'error', message } : status}
      onInvalid={(event) => {
        // The browser's own bubble speaks another language.
        event.preventDefault()
        setMissed(true)
        if (firstInvalid(event.currentTarget.form) === event.currentTarget) event.currentTarget.focus()
      }}
    />
  )
}

const firstInvalid = (form: HTMLFormElement | null) =>
  [...(form?.elements ?? [])].find((element) => !(element as HTMLInputElement).validity.valid)
