// Markers: notes on a scene's timeline. They live in the source, because they travel with it and agents read them.

import { round } from "../../shared/numbers"
import { writtenTime } from "../../shared/time"
import { type SceneNode, sceneOf } from "../scene/node"
import { tagged } from "../scene/world"

export type Marker = {
  /** The element's address, for edits. */
  source?: string
  id?: string
  keyed: boolean
  /** Seconds of scene time, as written. */
  time: number
  /** Seconds; 0 marks a point. */
  duration: number
  name: string
  comment: string
  /** The colour as written: a name of `MARKER_COLORS` or hex. */
  label: string
  /** The colour to paint, as hex. */
  color: string
}

/** What is wrong with a marker. `node` is its address. */
export type MarkerProblem = { node?: string; message: string }

export const MARKER_COLORS: ReadonlyMap<string, string> = new Map([
  ["Red", "#e3342f"],
  ["Orange", "#ec7a24"],
  ["Amber", "#f0a82a"],
  ["Yellow", "#e8d422"],
  ["Lime", "#9ed62a"],
  ["Green", "#36c24a"],
  ["Mint", "#2fd69a"],
  ["Cyan", "#24c9dc"],
  ["Sky", "#2fa0ec"],
  ["Blue", "#3d6ff0"],
  ["Indigo", "#5b5cf0"],
  ["Violet", "#8452ec"],
  ["Purple", "#ac46e0"],
  ["Magenta", "#dc3ccc"],
  ["Pink", "#ec4f8e"],
  ["Gray", "#8c8c8c"],
])

export const DEFAULT_MARKER_COLOR = "Green"

/** The hex value of a named colour or a hex text; nothing for what is neither. */
export function markerColor(value: unknown): string | undefined {
  if (typeof value !== "string") return undefined
  const text = value.trim()
  if (/^#([\da-f]{3}|[\da-f]{6})$/i.test(text)) return text
  for (const [name, hex] of MARKER_COLORS) if (name.toLowerCase() === text.toLowerCase()) return hex
  return undefined
}

/** The markers of a scene, earliest first. */
export function sceneMarkers(scene: SceneNode | undefined): Marker[] {
  if (!scene) return []
  const markers = tagged(scene, "marker").map(readMarker)
  return markers.filter((marker) => marker !== undefined).sort((a, b) => a.time - b.time || byText(a.id, b.id))
}

function readMarker(node: SceneNode): Marker | undefined {
  const { props } = node
  const time = writtenTime(props.time)
  if (time === undefined || time < 0 || props.hidden) return undefined
  const color = markerColor(props.color) ?? MARKER_COLORS.get(DEFAULT_MARKER_COLOR)!
  return {
    source: node.source,
    id: node.id,
    keyed: node.keyed,
    time,
    duration: Math.max(0, writtenTime(props.duration) ?? 0),
    name: typeof props.name === "string" ? props.name : "",
    comment: typeof props.comment === "string" ? props.comment : "",
    label: [...MARKER_COLORS].find(([, hex]) => hex === color)?.[0] ?? color,
    color,
  }
}

const byText = (a = "", b = "") => (a < b ? -1 : a > b ? 1 : 0)

/** What is wrong with the markers of a scene; past its end only when its length is given. */
export function markerProblems(scene: SceneNode, length?: number): MarkerProblem[] {
  return tagged(scene, "marker").flatMap((node) =>
    problemsOf(node, length).map((message) => ({ node: node.source, message: `<marker> ${message}` })),
  )
}

function problemsOf({ props }: SceneNode, length: number | undefined): string[] {
  const problems: string[] = []
  const time = writtenTime(props.time)
  const duration = isGiven(props.duration) ? writtenTime(props.duration) : 0
  if (time === undefined || time < 0) {
    problems.push(`needs a time in seconds of scene time, at 0 or later (got ${asWritten(props.time)})`)
  } else if (length !== undefined) {
    const end = time + Math.max(0, duration ?? 0)
    const scene = `past the end of the scene (${round(length)} s)`
    if (time >= length + 1e-6) {
      problems.push(`at ${round(time)} s is ${scene}, so the timeline cannot show it. Move it or remove it.`)
    } else if (end > length + 1e-6) {
      problems.push(`runs to ${round(end)} s, ${scene}. Shorten its duration.`)
    }
  }
  if (duration === undefined || duration < 0) {
    const got = asWritten(props.duration)
    problems.push(`duration must be a time of 0 or longer (got ${got}). It shows as a point marker.`)
  }
  if (isGiven(props.color) && !markerColor(props.color)) {
    const names = [...MARKER_COLORS.keys()].join(", ")
    const got = asWritten(props.color)
    problems.push(`color must be hex or one of ${names} (got ${got}). It shows as ${DEFAULT_MARKER_COLOR}.`)
  }
  return problems
}

/** Markers that belong to no scene. */
export function strayMarkers(stage: SceneNode | undefined): MarkerProblem[] {
  if (!stage) return []
  const message = "<marker> sits outside every <scene>, so no timeline shows it. Move it into the scene it marks."
  return tagged(stage, "marker")
    .filter((marker) => !sceneOf(marker))
    .map((marker) => ({ node: marker.source, message }))
}

const isGiven = (value: unknown) => value !== undefined && value !== null && value !== ""

/** A prop's value in JSON form, as far as it has one. */
function asWritten(value: unknown): string {
  try {
    return JSON.stringify(value) ?? "undefined"
  } catch {
    return typeof value
  }
}
