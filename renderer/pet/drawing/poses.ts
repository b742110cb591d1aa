import type { PetAction } from '../status.ts'

/** How far the parts of one picture are from where they rest: turns in degrees, the rest in units of the drawing. */
export interface PetFrame {
  tail?: number
  tilt?: number
  /** Of the head, downward. */
  nod?: number
  /** Of the whole animal, upward. */
  hop?: number
  leftPaw?: number
  rightPaw?: number
  eyes?: 'closed' | 'glad'
}

/** What it does now and then while there is nothing to do. */
export const PET_GESTURES = ['blink', 'look', 'doze', 'wag'] as const
export type PetGesture = (typeof PET_GESTURES)[number]

type Frames = readonly [PetFrame, PetFrame, PetFrame, PetFrame]

export const POSES: Record<PetAction | PetGesture, Frames> = {
  idle: [{}, { tail: 3, nod: 0.5 }, { tail: 6, nod: 1 }, { tail: 3, nod: 0.5 }],
  working: [{ nod: 2, leftPaw: 4 }, { nod: 2.5 }, { nod: 2, rightPaw: 4 }, { nod: 2.5 }],
  attention: [{ tilt: 7 }, { tilt: 7, hop: 3, tail: -6 }, { tilt: -7 }, { tilt: -7, hop: 3, tail: -6 }],
  completed: [
    { eyes: 'glad' },
    { eyes: 'glad', hop: 4, tail: -8 },
    { eyes: 'glad', tail: 4 },
    { eyes: 'glad', hop: 2, tail: -8 },
  ],
  blink: [{}, { eyes: 'closed' }, {}, { eyes: 'closed' }],
  look: [{ tilt: -6 }, { tilt: -8 }, { tilt: 6 }, { tilt: 8 }],
  doze: [
    { eyes: 'closed', nod: 2 },
    { eyes: 'closed', nod: 3 },
    { eyes: 'closed', nod: 4 },
    { eyes: 'closed', nod: 3 },
  ],
  wag: [{ tail: -9 }, { tail: 6 }, { tail: -9 }, { tail: 6 }],
}
