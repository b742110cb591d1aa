/*
 * Holds the shapes of the pets as SVG path strings, which PetDrawing puts together. The body,
 * head, paws, nose and mouth are the same for each pet, while a coat brings its own tail, ears and
 * face and may add markings, drawn only where they are given. The paths use absolute positions on
 * one canvas, so a new coat has to be drawn to fit around BODY and HEAD.
 */
import type { PetId } from '../preferences.ts'

/** What tells one animal from the next, as paths of a drawing 96 units wide. All share one body. */
export interface Coat {
  /**
   * Painted before the body, which covers its root. It turns around the point 67 83, so the root
   * should lie close to that.
   */
  tail: string
  tailTip?: string
  /**
   * Both ears in one string. It is also appended to HEAD to make the collie's outline, so it must
   * begin with an absolute move.
   */
  ears: string
  /**
   * Where this is given, the nose takes the class "rose" instead of "nose".
   */
  insideEars?: string
  /** They hang over the head. */
  hasLongEars?: boolean
  /** Over the forehead, or around the mouth. */
  face: string
  chest?: string
  /**
   * A collar also brings a round tag, which is placed at 48 63.5 for any coat.
   */
  collar?: string
  headStripes?: string
  bodyStripes?: string
  hasTooth?: boolean
}

/**
 * Centred on x 48, with a flat base from 33 to 63 at y 88.
 */
export const BODY = 'M48 46c-12 0-19 9-20.5 21C26 78 27 88 33 88h30c6 0 7-10 5.5-21C67 55 60 46 48 46Z'
export const HEAD = 'M48 14c-13 0-22.5 8.5-22.5 20.5S35 54 48 54s22.5-7.5 22.5-19.5S61 14 48 14Z'
export const NECK_SHADE =
  'M35 51.5c4 2.5 8.5 3.5 13 3.5s9-1 13-3.5l2 4.5c-4.5 3-9.5 4.5-15 4.5S37.5 59 33 56Z'
/**
 * The paws stand on the same base as the body, this one from x 33 to 47 and the other from 49 to
 * 63. PetDrawing uses both strings as React keys, so they must differ.
 */
export const LEFT_PAW = 'M33 82.5c0-4 3-6.5 7-6.5s7 2.5 7 6.5c0 3.5-2 5.5-4 5.5h-6c-2.5 0-4-2-4-5.5Z'
export const RIGHT_PAW = 'M49 82.5c0-4 3-6.5 7-6.5s7 2.5 7 6.5c0 3.5-1.5 5.5-4 5.5h-6c-2 0-4-2-4-5.5Z'
export const NOSE = 'M45.8 40.4h4.4c.7 0 1 .7.5 1.2l-2 1.9a1 1 0 0 1-1.4 0l-2-1.9c-.5-.5-.2-1.2.5-1.2Z'
export const MOUTH = 'M48 43.8v1.8M48 45.6q-1.8 2.4-4.2 1.2M48 45.6q1.8 2.4 4.2 1.2'
export const TOOTH = 'M46 47.5h4v2.6a1 1 0 0 1-1 1h-2a1 1 0 0 1-1-1Z'

/**
 * Spread into both cats, which then differ only in their markings; a change here alters both.
 */
const CAT = {
  tail: 'M66 86c10 2 18-2 18-11 0-6-3-9-3-14 0-3-5.5-3.5-6 0-.8 6 2.5 9 2.5 13.5 0 4-4 6-9 5Z',
  ears: 'M28 29c-2-8-2-16 0-20.5.6-1.3 2-1.5 3-.7C35.5 11 40 15 42 18.5ZM68 29c2-8 2-16 0-20.5-.6-1.3-2-1.5-3-.7C60.5 11 56 15 54 18.5Z',
  face: 'M48 37c-6 0-10.5 3-10.5 8.5S42 54 48 54s10.5-3 10.5-8.5S54 37 48 37Z',
}

export const COATS: Record<PetId, Coat> = {
  collie: {
    tail: 'M66 87c11 1 20-5 20.5-15 .2-4-4.5-5-6-1.5C78 76 73 79 66 78Z',
    tailTip: 'M80.5 70.5c1.5-3.5 6.2-2.5 6 1.5-.1 2.3-.7 4.4-1.7 6.2-2-1.2-4-2.7-5.5-4.7Z',
    ears: 'M29 28c-6-2-9-8-8-15 .3-2 2.5-2.5 4-1.5L38 18ZM67 28c6-2 9-8 8-15-.3-2-2.5-2.5-4-1.5L58 18Z',
    face: 'M48 14c-2 0-3.5.3-4 1 0 7 .8 12.5.2 18.5-.5 5-8.2 5.5-8.2 10.5 0 6 5 10 12 10s12-4 12-10c0-5-7.7-5.5-8.2-10.5C51.2 27.5 52 22 52 15c-.5-.7-2-1-4-1Z',
    chest: 'M48 52c-7 0-11.5 2-11.5 6 0 9 4 18 11.5 22 7.5-4 11.5-13 11.5-22 0-4-4.5-6-11.5-6Z',
  },
  cat: {
    ...CAT,
    collar: 'M33.5 52.5C38 56.5 43 58 48 58s10-1.5 14.5-5.5l1.5 3.5c-4.5 4.5-10 6.5-16 6.5s-11.5-2-16-6.5Z',
  },
  rabbit: {
    tail: 'M66 87.5c6.5 1.5 12.5-2.5 12.5-8.5S72 70 66 72.5Z',
    ears: 'M43 15.5c-8-5.5-21-3.5-24.5 9C15.5 35 13 56 18.5 62.5c3.5 4 9.5.5 11-7.5 1.8-10 2.5-24 13.5-33ZM53 15.5c8-5.5 21-3.5 24.5 9C80.5 35 83 56 77.5 62.5c-3.5 4-9.5.5-11-7.5-1.8-10-2.5-24-13.5-33Z',
    insideEars:
      'M31 24c-6 3-8.5 12-9.5 21-.6 6-.4 12 1.5 12.5 2 .5 3.5-4 4-9 .7-8 1.5-17 4-24.5ZM65 24c6 3 8.5 12 9.5 21 .6 6 .4 12-1.5 12.5-2 .5-3.5-4-4-9-.7-8-1.5-17-4-24.5Z',
    hasLongEars: true,
    face: 'M48 38.5c-6.5 0-11 2.5-11 7.5s5 8 11 8 11-3 11-8-4.5-7.5-11-7.5Z',
    chest: 'M48 58c-6 0-9 5-9 11s3.5 11 9 11 9-5 9-11-3-11-9-11Z',
    hasTooth: true,
  },
  'orange-cat': {
    ...CAT,
    chest: 'M48 54c-6 0-9 3-9 7 0 7 3.5 13 9 16 5.5-3 9-9 9-16 0-4-3-7-9-7Z',
    headStripes:
      'M43.5 15.5c.5 3 .8 5 .5 8M52.5 15.5c-.5 3-.8 5-.5 8M48 14.5v10M27.5 38l6 1M68.5 38l-6 1M28.5 43l5.5-.5M67.5 43l-5.5-.5',
    bodyStripes: 'M29 64l6 1.5M67 64l-6 1.5M28 71l6 .5M68 71l-6 .5',
  },
}
