/*
 * Draws one still picture of a pet: the coat gives the shapes and the frame says how far its parts
 * have moved. In SVG, later elements cover earlier ones, so the order here is the layering, from
 * the tail through the body and paws to the head. The tail and the head turn in groups of their
 * own, inside an outer group that lifts the whole animal.
 */
import type { PetId } from '../preferences.ts'
import { BODY, COATS, HEAD, LEFT_PAW, MOUTH, NECK_SHADE, NOSE, RIGHT_PAW, TOOTH } from './coats.ts'
import type { PetFrame } from './poses.ts'

/**
 * Curves relative to the left corner of each eye. They are 6.4 wide, so starting at 35.8 and 53.8
 * centres them on 39 and 57, the same as the open eyes. A positive middle value bends the line
 * down, a negative one up.
 */
const EYES = { closed: 'q3.2 3 6.4 0', glad: 'q3.2-4 6.4 0' }

/** One picture of an animal. */
export function PetDrawing({ character, frame = {} }: { character: PetId; frame?: PetFrame | undefined }) {
  const coat = COATS[character]
  // A field left out means that the part is at rest; without eyes, the open ones are drawn.
  const { tail = 0, tilt = 0, nod = 0, hop = 0, leftPaw = 0, rightPaw = 0, eyes } = frame
  const tailTurn = `rotate(${tail} 67 83)`
  // SVG applies the rightmost transform first: the head tilts around 48 50 and is then lowered, so
  // a nod goes straight down however far the head is tilted.
  const headTurn = `translate(0 ${nod}) rotate(${tilt} 48 50)`
  // Placed once in either of two spots: behind the head for upright ears, or after the face for
  // long ones that hang over it.
  const ears = <path className="coat" d={coat.ears} />
  // Hop and paw lifts count upward while y grows downward in SVG, hence the minus signs: a hop of
  // 4 becomes a shift of -4.
  return (
    <svg viewBox="0 0 96 96" className="pet-drawing" data-character={character}>
      <g transform={`translate(0 ${-hop})`}>
        {/* A line around all of it, where the coat is as dark as the page. */}
        {character === 'collie' && (
          <g className="rim">
            <path d={coat.tail} transform={tailTurn} />
            <path d={BODY} />
            <path d={`${HEAD}${coat.ears}`} transform={headTurn} />
          </g>
        )}
        <g transform={tailTurn}>
          <path className="coat" d={coat.tail} />
          {coat.tailTip && <path className="light" d={coat.tailTip} />}
        </g>
        <path className="coat" d={BODY} />
        <path className="shade" d={NECK_SHADE} />
        {coat.bodyStripes && <path className="stripe" d={coat.bodyStripes} />}
        {coat.chest && <path className="light" d={coat.chest} />}
        {[
          [LEFT_PAW, leftPaw],
          [RIGHT_PAW, rightPaw],
        ].map(([path, lift]) => (
          <path
            key={path}
            className={coat.hasLongEars ? 'coat paw' : 'light paw'}
            d={String(path)}
            transform={`translate(0 ${-Number(lift)})`}
          />
        ))}
        {coat.collar && (
          <>
            <path className="collar" d={coat.collar} />
            <circle className="tag" cx="48" cy="63.5" r="2.8" />
          </>
        )}
        <g transform={headTurn}>
          {!coat.hasLongEars && ears}
          <path className="coat" d={HEAD} />
          {coat.headStripes && <path className="stripe" d={coat.headStripes} />}
          <path className="light" d={coat.face} />
          {coat.hasLongEars && ears}
          {coat.insideEars && <path className="pink" d={coat.insideEars} />}
          {eyes ? (
            <path className="stroke eye" d={`M35.8 35.2${EYES[eyes]}M53.8 35.2${EYES[eyes]}`} />
          ) : (
            <>
              <ellipse className="eye" cx="39" cy="34" rx="2.3" ry="2.8" />
              <ellipse className="eye" cx="57" cy="34" rx="2.3" ry="2.8" />
            </>
          )}
          <path className={coat.insideEars ? 'rose' : 'nose'} d={NOSE} />
          {coat.hasTooth && <path className="tooth" d={TOOTH} />}
          <path className="stroke" d={MOUTH} />
        </g>
      </g>
    </svg>
  )
}
