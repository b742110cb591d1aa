import type { ReactNode } from 'react'

// Line drawings for covers without a picture, on a sheet of 170 by 240 units with the title below 180. What
// chance decides comes from `random`, so that a novel keeps its cover.

export type Drawing = (random: () => number) => ReactNode

const WIDTH = 170

const between = (random: () => number, low: number, high: number) => low + random() * (high - low)
const times = <Value,>(count: number, make: (index: number) => Value) =>
  Array.from({ length: count }, (_, i) => make(i))

/** A line from edge to edge through the heights that `heightAt` gives. */
function curve(heightAt: (x: number) => number): string {
  const points = times(36, (index) => -2 + index * 5).map((x) => `${x} ${heightAt(x).toFixed(1)}`)
  return `M${points.join('L')}`
}

export const sea: Drawing = (random) => {
  const moon = between(random, 55, 120)
  return (
    <>
      {times(11, (row) => {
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
      const floors = Math.floor((166 - top) / 11)
      return (
        <g key={house}>
          <path d={`M${left} 172V${top}H${left + 19}V172`} opacity={0.45} />
          {times(floors * 2, (room) => {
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
        const fall = Math.max(14, depth - ((x - middle) / 11) ** 2)
        return <path key={cable} d={`M${x} 62V${(62 + fall).toFixed(0)}`} opacity={0.35 + cable * 0.05} />
      })}
      <path d="M10 62H160" opacity={0.8} />
    </>
  )
}
