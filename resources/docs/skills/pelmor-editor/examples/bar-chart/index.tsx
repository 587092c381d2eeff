// A chart that grows from its data. Another data.json, of any length, makes another chart.

import { useTicker } from "@pelmor/jsx"
import data from "./data.json"

/** @inspect color label="Highlight" */
const highlight = "#34d399"

/**
 * The names end 40 pixels before this edge, since their boxes are `LEFT - 40` wide and aligned
 * right.
 */
const LEFT = 360
/**
 * Width of the longest bar when fully grown. With the group at x 120 it ends at 120 + 360 + 1160 =
 * 1640, which leaves 280 pixels of the frame for the number after it.
 */
const ROOM = 1160
/**
 * The rows share 600 pixels whatever their count: five rows get 120 each, of which the bar takes
 * 70%, or 84. Font sizes do not follow, so they stay the same with many rows.
 */
const ROW = 600 / data.rows.length
/**
 * The largest value sets the scale for the other bars. With no rows this is -Infinity, but then no
 * row is there to read it.
 */
const most = Math.max(...data.rows.map(({ value }) => value))

export default function BarChart() {
  const { time } = useTicker()

  /** How far the bar of a row has grown, from 0 to 1: each starts a little after the one above it. */
  const grown = (row: number) => {
    // Row 2 starts at 0.5 + 2 * 0.12 = 0.74 seconds and is full at 1.64. The clamp holds it at 0
    // before and at 1 after.
    const progress = Math.min(1, Math.max(0, (time() - 0.5 - row * 0.12) / 0.9))
    // Fast at first, then slowing: halfway through its time a bar has 1 - 0.5 ** 3 = 0.875 of its
    // length.
    return 1 - (1 - progress) ** 3
  }

  return (
    <stage>
      <scene id="main" name="Chart" width={1920} height={1080} fps={30} fill="#111827" active>
        <text x={120} y={96} fontSize={84} fontWeight={800} color="white" end={7}>
          {data.title}
          <animation type="fade" duration={0.4} />
        </text>
        <text x={120} y={208} fontSize={44} color="#9ca3af" end={7}>
          {data.unit}
          <animation type="fade" duration={0.4} />
        </text>
        <group name="Bars" x={120} y={340}>
          {data.rows.map(({ name, value }, i) => {
            const y = i * ROW
            // A function, so that it reads the clock when called; the bar and the number beside it
            // both call it and so stay together. Half of the largest value at 0.875 grown gives
            // 0.5 * 1160 * 0.875 = 507.5 pixels. The floor of 1 keeps a sliver for bars that have
            // not started, and for zero or negative values.
            const length = () => Math.max(1, (value / most) * ROOM * grown(i))
            // Rows that tie for the largest value are all highlighted.
            const color = value === most ? highlight : "#4b5563"
            // The ids come from the row's name, so names must differ within the data.
            return (
              <>
                <text
                  id={`name-${name}`}
                  y={y}
                  width={LEFT - 40}
                  height={ROW * 0.7}
                  textAlign="right"
                  textBaseline="middle"
                  fontSize={48}
                  color="#d1d5db"
                  end={7}
                >
                  {name}
                </text>
                <rect
                  id={`bar-${name}`}
                  x={LEFT}
                  y={y}
                  width={length()}
                  height={ROW * 0.7}
                  cornerRadius={12}
                  fill={color}
                  end={7}
                />
                <text
                  id={`value-${name}`}
                  x={LEFT + length() + 28}
                  y={y}
                  height={ROW * 0.7}
                  textBaseline="middle"
                  fontSize={52}
                  fontWeight={700}
                  color="white"
                  end={7}
                >
                  {(value * grown(i)).toFixed(1)}
                </text>
              </>
            )
          })}
        </group>
      </scene>
    </stage>
  )
}
