import { Fragment } from 'react'

// A word that was filled in keeps the tint of its variable, so that its author finds it again in every text. These two
// signs, which nobody can type, stand around it on the way through the template.
const BEGIN = '\uE000'
const END = '\uE001'
export const FILLED = /(\uE000[^\uE001]*\uE001)/

export const tinted = (value: string): string => `${BEGIN}${value}${END}`

export const FilledText = ({ text }: { text: string }) =>
  text
    .split(FILLED)
    .map((piece, index) => (
      <Fragment key={index}>
        {piece.startsWith(BEGIN) ? (
          <span className="rounded-[2px] bg-(--color-accent-muted)">{piece.slice(1, -1)}</span>
        ) : (
          piece
        )}
      </Fragment>
    ))
