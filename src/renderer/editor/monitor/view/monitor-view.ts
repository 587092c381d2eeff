// How each monitor is set up on this machine, whatever project is open. None of it describes the film.

import { createSignal } from "solid-js"
import { isRecord } from "../../../../shared/is-record"
import { createStored } from "../../ui/stored"

export type MonitorName = "source" | "program"

export interface MonitorView {
  /** "fit", or percents as digits. The Program picture's own is `programZoom`. */
  zoom: string
  /** How many of the picture's pixels are drawn, along each side. */
  res: number
  safeMargins: boolean
  /** The footer has its row of buttons. */
  transport: boolean
  /** The commands whose buttons are off that row. */
  hidden: readonly string[]
}

export const ZOOMS = ["10", "25", "50", "75", "100", "150", "200", "400", "800", "1600"] as const

export const RESOLUTIONS = [
  { value: "1", label: "Full" },
  { value: "0.5", label: "1/2" },
  { value: "0.25", label: "1/4" },
  { value: "0.125", label: "1/8" },
  { value: "0.0625", label: "1/16" },
] as const

const HIDDEN: Record<MonitorName, readonly string[]> = {
  source: [],
  program: ["play.loop", "play.prevEdit", "play.nextEdit"],
}

/** The buttons that a monitor starts without. */
export const defaultHidden = (monitor: MonitorName) => HIDDEN[monitor]

const stored = (monitor: MonitorName) =>
  createStored<Record<string, unknown>>(`pelmor:monitor-${monitor}`, {}, isRecord)

const VIEWS = { source: stored("source"), program: stored("program") }

export function monitorView(monitor: MonitorName): MonitorView {
  const { zoom, res, safeMargins, transport, hidden } = VIEWS[monitor][0]()
  return {
    zoom: typeof zoom === "string" ? zoom : "fit",
    res: RESOLUTIONS.some(({ value }) => Number(value) === res) ? (res as number) : 1,
    safeMargins: safeMargins === true,
    transport: transport !== false,
    hidden: Array.isArray(hidden) ? hidden : HIDDEN[monitor],
  }
}

export function setMonitorView(monitor: MonitorName, patch: Partial<MonitorView>): void {
  VIEWS[monitor][1]({ ...monitorView(monitor), ...patch })
}

/** The hidden buttons once this one is shown or hidden. */
export function withButton(hidden: readonly string[], command: string, isShown: boolean): string[] {
  const others = hidden.filter((each) => each !== command)
  return isShown ? others : [...others, command]
}

/** The zoom of the Program picture as it is now: "fit", or whole percents. */
export const [programZoom, setProgramZoom] = createSignal("fit")

/** Somebody types in a text on the Program picture. */
export const [editingText, setEditingText] = createSignal(false)
