/*
 * Picks the frames of an action or gesture from POSES and draws one PetDrawing for each, or only
 * the first when animation is off. Size, action and gesture are put on the outer element as a CSS
 * variable and data attributes.
 */
import type { CSSProperties } from 'react'
import type { PetId } from '../preferences.ts'
import type { PetAction } from '../status.ts'
import { PetDrawing } from './pet-drawing.tsx'
import { type PetGesture, POSES } from './poses.ts'
import './pet.css'

interface PetSpriteProps {
  character: PetId
  action?: PetAction
  /** In CSS pixels. */
  size?: number
  animate?: boolean
  idleAction?: PetGesture | undefined
}

/** The animal in a pose, or going through the pictures of it. */
export function PetSprite({
  character,
  action = 'idle',
  size = 96,
  animate = true,
  idleAction,
}: PetSpriteProps) {
  // A gesture replaces only an animated idle: with action "working" and idleAction "blink", the
  // working frames stay.
  const gesture = action === 'idle' && animate ? idleAction : undefined
  const frames = POSES[gesture ?? action]
  return (
    <span
      aria-hidden="true"
      className="writing-pet-sprite"
      data-action={action}
      data-idle-action={gesture}
      data-animate={animate}
      style={{ '--pet-size': `${size}px` } as CSSProperties}
    >
      <span className="writing-pet-frames">
        {(animate ? frames : frames.slice(0, 1)).map((frame, index) => (
          <PetDrawing key={index} character={character} frame={frame} />
        ))}
      </span>
    </span>
  )
}
