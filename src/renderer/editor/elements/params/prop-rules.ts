// Values that the picture takes from several props. Panels show what it has, and write what changes it.

import type { Props } from "../../../../runtime/scene/node"
import { round } from "../../../../shared/numbers"
import { writtenTime } from "../../../../shared/time"

export interface PropRule {
  /** Where the picture takes the value from, if not from the prop alone. */
  read?: (props: Readonly<Props>) => unknown
  /** What is written so that the picture has the value. */
  write?: (value: unknown, props: Readonly<Props>) => Props
}

export const readProp = ({ read }: PropRule, name: string, props: Readonly<Props>): unknown =>
  (read ? read(props) : props[name]) ?? undefined

export const writtenProps = ({ write }: PropRule, name: string, value: unknown, props: Readonly<Props>): Props =>
  write ? write(value, props) : { [name]: value }

/** How far both sides are scaled; nothing where they differ. A flipped side is scaled below 0. */
export const bothScales = ({ scaleX = 1, scaleY = 1 }: Readonly<Props>) => {
  const [x, y] = [Math.abs(Number(scaleX)), Math.abs(Number(scaleY))]
  return x === y ? x : undefined
}
const isFlipped = ({ scale, scaleX, scaleY }: Readonly<Props>) =>
  scale == null && (Number(scaleX) < 0 || Number(scaleY) < 0)

/** Both sides at once; where it is written, the scale of one side has no say. So that a flip stays, it isn't then. */
export const SCALE_RULE = {
  read: (props) => props.scale ?? (isFlipped(props) ? bothScales(props) : undefined),
  write(value, props) {
    if (!isFlipped(props)) return { scale: value }
    const scaled = (side: unknown) => (value == null ? 1 : Number(value)) * (Number(side) < 0 ? -1 : 1)
    return { scaleX: scaled(props.scaleX), scaleY: scaled(props.scaleY) }
  },
} satisfies PropRule

export const OTHER_SIDE = { scaleX: "scaleY", scaleY: "scaleX" } as const
export type Side = keyof typeof OTHER_SIDE

export const sideRule = (name: Side): PropRule => ({
  read: (props) => props.scale ?? props[name],
  write: (value, { scale }) =>
    scale == null ? { [name]: value } : { [name]: value, [OTHER_SIDE[name]]: scale, scale: undefined },
})

/** A prop that can also be written by another name, which counts where the first one isn't there. */
export const alsoCalled = (name: string, other: string): PropRule => ({
  read: (props) => props[name] ?? props[other],
  write: (value, props) => ({ [name]: value, ...(value == null && props[other] != null && { [other]: value }) }),
})

/** No clip ends before it starts: one that is set to start behind its end, or to end before its start, goes there whole. */
export const edgeRule = (edge: "start" | "end"): PropRule => ({
  write(value, props) {
    const [start, end] = [writtenTime(props.start) ?? 0, writtenTime(props.end)]
    if (typeof value !== "number" || end === undefined || end <= start) return { [edge]: value }
    const length = end - start
    if (edge === "start") return value < end ? { start: value } : { start: value, end: round(value + length) }
    return value > start ? { end: value } : { start: round(Math.max(0, value - length)), end: value }
  },
})
