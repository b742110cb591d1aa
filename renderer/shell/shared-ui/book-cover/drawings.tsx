/*
 * Builds the shapes inside a cover's svg element, which hands down `currentColor` strokes and no
 * fill, so solid shapes set `fill` and drop `stroke` themselves. `genreLook` picks a drawing, and
 * `CoverLines` calls it with a generator made by `seededRandom`. A drawing spends that one
 * sequence in the order its code runs, JSX included. So a call to `random` that is added, dropped
 * or moved changes what is drawn after it on existing covers.
 */
import type { ReactNode } from 'react'

// Line drawings for covers without a picture, on a sheet of 170 by 240 units with the title below 180. What
// chance decides comes from `random`, so that a novel keeps its cover.

export type Drawing = (random: () => number) => ReactNode

/**
 * Only `signals` reads it; the points of `curve` have fixed numbers of their own and would not
 * follow a change here.
 */
const WIDTH = 170

const between = (random: () => number, low: number, high: number) => low + random() * (high - low)
const times = <Value,>(count: number, make: (index: number) => Value) =>
  Array.from({ length: count }, (_, i) => make(i))

/** A line from edge to edge through the heights that `heightAt` gives. */
function curve(heightAt: (x: number) => number): string {
  // x runs from -2 to 173 in steps of 5, past both edges of the sheet, so the ends of the line
  // stay out of sight.
  const points = times(36, (index) => -2 + index * 5).map((x) => `${x} ${heightAt(x).toFixed(1)}`)
  return `M${points.join('L')}`
}

export const sea: Drawing = (random) => {
  const moon = between(random, 55, 120)
  return (
    <>
      {times(11, (row) => {
        // The square spreads the rows toward the bottom: the first two lie 7.26 apart, the last
        // two 11.94.
        const height = 94 + row * 7 + row * row * 0.26
        const length = between(random, 9, 14)
        const phase = between(random, 0, 6.28)
        const swell = 1.2 + row * 0.42
        return (
          <path
            key={row}
            d={curve((x) => height + swell * Math.sin(x / length + phase))}
            opacity={0.2 + row * 0.03}
          />
        )
      })}
      <circle cx={moon} cy={64} r={8} fill="currentColor" stroke="none" opacity={0.88} />
      <path d={`M${moon} 78V164`} opacity={0.5} />
    </>
  )
}

export const mountains: Drawing = (random) => (
  <>
    {times(7, (row) => {
      // `Math.abs` makes the wave repeat after π, so phases up to 3.14 are enough. It also keeps
      // the line from dipping under its base, with round tops and sharp valleys.
      const phase = between(random, 0, 3.14)
      const length = 18 + row * 5
      const height = 28 - row * 2.4
      return (
        <path
          key={row}
          d={curve((x) => 84 + row * 15 - height * Math.abs(Math.sin(x / length + phase)))}
          opacity={0.22 + row * 0.08}
        />
      )
    })}
    <circle cx={between(random, 45, 125)} cy={62} r={17} opacity={0.8} />
  </>
)

export const orbits: Drawing = (random) => {
  const [x, y] = [between(random, 70, 105), between(random, 95, 112)]
  const tilt = between(random, -34, -14)
  return (
    <g transform={`rotate(${tilt.toFixed(1)} ${x} ${y})`}>
      {times(7, (ring) => (
        <ellipse
          key={ring}
          cx={x}
          cy={y}
          rx={18 + ring * 15}
          ry={6 + ring * 5.4}
          opacity={0.75 - ring * 0.08}
        />
      ))}
      {times(4, (star) => {
        // Rings 2 to 5 carry one star each. The radii are those of the ellipses above, 48 and 16.8
        // for ring 2, which puts the star on its line.
        const ring = 2 + star
        const angle = between(random, 0, 6.28)
        return (
          <circle
            key={star}
            cx={x + (18 + ring * 15) * Math.cos(angle)}
            cy={y + (6 + ring * 5.4) * Math.sin(angle)}
            r={2.6}
            fill="currentColor"
            stroke="none"
          />
        )
      })}
    </g>
  )
}

export const blossoms: Drawing = (random) => {
  const rise = between(random, -10, 10)
  const places = [
    [37, 141],
    [60, 122],
    [81, 102],
    [93, 86],
    [109, 60],
    [127, 89],
    [150, 74],
    [152, 112],
  ] as const
  return (
    <g transform={`translate(0 ${rise.toFixed(1)})`}>
      <path d="M-6 150C40 140 66 112 96 104S150 70 178 66" strokeWidth={1.6} opacity={0.75} />
      <path d="M62 122C74 96 92 84 108 60M112 98C124 108 136 112 152 110" strokeWidth={1.2} opacity={0.6} />
      {places
        .filter(() => random() < 0.8)
        .map(([x, y]) => {
          // `filter` has by now drawn a number for each of the eight places. Petals stand 72
          // degrees apart, so a larger turn would only repeat a smaller one.
          const turn = between(random, 0, 72)
          return times(5, (petal) => {
            const angle = ((turn + petal * 72) * Math.PI) / 180
            return (
              <circle
                key={`${x}-${petal}`}
                cx={x + 3.6 * Math.cos(angle)}
                cy={y + 3.6 * Math.sin(angle)}
                r={2.5}
                fill="currentColor"
                stroke="none"
                opacity={0.8}
              />
            )
          })
        })}
    </g>
  )
}

export const city: Drawing = (random) => (
  <>
    {times(6, (house) => {
      const [left, top] = [14 + house * 24, Math.round(between(random, 66, 124))]
      // A top at 66 gives 9 floors, whose lowest windows end at 166, above the ground at 172; a
      // top at 124 gives 3.
      const floors = Math.floor((166 - top) / 11)
      return (
        <g key={house}>
          <path d={`M${left} 172V${top}H${left + 19}V172`} opacity={0.45} />
          {times(floors * 2, (room) => {
            // Dark rooms spend a number, too. Lit ones get an opacity from 0.405 to 0.9.
            const light = random()
            if (light < 0.45) return null
            return (
              <rect
                key={room}
                x={left + (room % 2 ? 11 : 4)}
                y={top + 7 + Math.floor(room / 2) * 11}
                width={4}
                height={5}
                fill="currentColor"
                stroke="none"
                opacity={light * 0.9}
              />
            )
          })}
        </g>
      )
    })}
  </>
)

export const signals: Drawing = (random) => (
  <>
    {times(15, (row) => {
      // A line that starts at 60 and is 120 long would end at 180; it is cut at 158.
      const start = between(random, 2, 60)
      return (
        <path
          key={row}
          d={`M${start.toFixed(0)} ${64 + row * 7.4}H${Math.min(start + between(random, 50, 120), WIDTH - 12).toFixed(0)}`}
          strokeWidth={random() < 0.25 ? 3 : 1}
          opacity={between(random, 0.38, 0.8)}
        />
      )
    })}
  </>
)

export const bridge: Drawing = (random) => {
  const middle = between(random, 35, 135)
  const depth = between(random, 64, 100)
  return (
    <>
      {times(9, (cable) => {
        const x = 16 + cable * 17
        // A parabola, deepest at `middle`. With `middle` 135 and `depth` 100, the cable at 16
        // would come to -17 and stick up above the deck; the minimum of 14 keeps it hanging.
        const fall = Math.max(14, depth - ((x - middle) / 11) ** 2)
        return <path key={cable} d={`M${x} 62V${(62 + fall).toFixed(0)}`} opacity={0.35 + cable * 0.05} />
      })}
      <path d="M10 62H160" opacity={0.8} />
    </>
  )
}

export const chart: Drawing = (random) => {
  const [x, y] = [between(random, 58, 112), between(random, 88, 102)]
  const turn = between(random, -20, 20)
  const landfall = between(random, 20, 60)
  return (
    <>
      {times(4, (coast) => (
        <path
          key={coast}
          d={curve((place) => 150 + coast * 7 + 9 * Math.sin((place + landfall) / 17) + place * 0.06)}
          opacity={0.5 - coast * 0.1}
        />
      ))}
      <g transform={`translate(${x.toFixed(0)} ${y.toFixed(0)}) rotate(${turn.toFixed(0)})`}>
        <circle r={40} opacity={0.4} />
        <circle r={36} strokeDasharray="1 5.3" strokeWidth={4} opacity={0.4} />
        {times(8, (point) => {
          // Even points are the long ones, a right angle apart. One half is filled, the other
          // outlined without the edge they share.
          const length = point % 2 === 0 ? 33 : 19
          return (
            <g key={point} transform={`rotate(${point * 45})`}>
              <path d={`M0 ${-length}L4.5 -7L0 0Z`} fill="currentColor" stroke="none" opacity={0.85} />
              <path d={`M0 ${-length}L-4.5 -7L0 0`} opacity={0.6} />
            </g>
          )
        })}
      </g>
    </>
  )
}

export const columns: Drawing = (random) => {
  // Gives 1 to 5, so the outer columns, 0 and 6, stay whole under the ends of the roof.
  const broken = 1 + Math.floor(between(random, 0, 5))
  const stump = between(random, 108, 142)
  return (
    <>
      {times(7, (column) => {
        const left = 17 + column * 21
        const top = column === broken ? stump : 78
        return (
          <g key={column}>
            <path d={`M${left} 158V${top.toFixed(0)}H${left + 10}V158`} opacity={0.65} />
            <path
              d={`M${left + 3.5} 156V${(top + 3).toFixed(0)}M${left + 6.5} 156V${(top + 3).toFixed(0)}`}
              opacity={0.3}
            />
          </g>
        )
      })}
      <path d="M12 78H158M12 70H158M12 70V78M158 70V78M20 70L85 50L150 70" opacity={0.7} />
      {times(3, (step) => (
        <path
          key={step}
          d={`M${12 - step * 5} ${159 + step * 5}H${158 + step * 5}`}
          opacity={0.6 - step * 0.14}
        />
      ))}
    </>
  )
}

/** A line that rises and curls up more and more. */
function tentacle(from: number, turn: number, length: number): string {
  // Starts straight up, as y grows downward in SVG. All three carry over from step to step, which
  // relies on `times` calling `make` in order.
  let [x, y, heading] = [from, 182, -Math.PI / 2]
  const points = times(length, (step) => {
    // The cube keeps the root nearly straight and leaves the curl to the tip. With `turn` 0.5 and
    // `length` 40, the turns add up to about 4.75 radians, three quarters of a circle.
    heading += turn * (step / length) ** 3
    x += 3.2 * Math.cos(heading)
    y += 3.2 * Math.sin(heading)
    return `${x.toFixed(1)} ${y.toFixed(1)}`
  })
  return `M${from.toFixed(1)} 182L${points.join('L')}`
}

export const tentacles: Drawing = (random) => (
  <>
    {times(9, (arm) => {
      const side = random() < 0.5 ? -1 : 1
      // A count of steps, so it is rounded; at 3.2 units each, an arm is 109 to 186 long.
      const length = Math.round(between(random, 34, 58))
      return (
        <path
          key={arm}
          d={tentacle(12 + arm * 18 + between(random, -5, 5), side * between(random, 0.42, 0.62), length)}
          strokeWidth={between(random, 1.2, 3)}
          strokeLinecap="round"
          opacity={between(random, 0.35, 0.8)}
        />
      )
    })}
  </>
)

export const planes: Drawing = (random) => (
  <>
    {times(3, (plane) => {
      // Rows are 36 apart and shift by at most 6, so planes keep their order with 24 or more
      // between their noses. The nose is at 0 0, the point they are scaled about.
      const [x, y] = [between(random, 52, 138), 66 + plane * 36 + between(random, -6, 6)]
      const size = between(random, 0.8, 1.35)
      return (
        <g key={plane} transform={`translate(${x.toFixed(0)} ${y.toFixed(0)}) scale(${size.toFixed(2)})`}>
          <path d="M0 0L-30 4L-17 9Z" fill="currentColor" stroke="none" opacity={0.85} />
          <path d="M0 0L-17 9L-14 18Z" opacity={0.75} />
          <path d="M-26 12C-46 22 -62 4 -84 16S-120 22 -134 10" strokeDasharray="1.5 5" opacity={0.55} />
        </g>
      )
    })}
  </>
)
