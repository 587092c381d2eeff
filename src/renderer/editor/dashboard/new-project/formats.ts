import { fpsLabel, PROJECT_RATES } from "../../../../shared/frame-rate"

// What a new project is offered: the usual shapes with the sizes in which films are delivered, and frame rates.

interface Size {
  w: number
  h: number
}

interface Aspect {
  id: string
  label: string
  /** The everyday one first. */
  sizes: readonly Size[]
}

const size = (w: number, h: number): Size => ({ w, h })

export const ASPECTS: readonly Aspect[] = [
  {
    id: "16:9",
    label: "Landscape 16:9",
    sizes: [size(1920, 1080), size(3840, 2160), size(2560, 1440), size(1280, 720)],
  },
  { id: "9:16", label: "Vertical 9:16", sizes: [size(1080, 1920), size(2160, 3840), size(720, 1280)] },
  { id: "1:1", label: "Square 1:1", sizes: [size(1080, 1080), size(2160, 2160), size(720, 720)] },
  { id: "4:5", label: "Portrait 4:5", sizes: [size(1080, 1350), size(2160, 2700)] },
]

export const sizeLabel = ({ w, h }: Size) => `${w} × ${h}`
export const rateLabel = (rate: number) => `${fpsLabel(rate)} fps`

/** The name of a frame's shape: a usual one, or its ratio in whole numbers. */
export function aspectOf(width: number, height: number): string {
  const near = ASPECTS.find(({ sizes: [{ w, h } = size(1, 1)] }) => Math.abs(w / h - width / height) < 0.01)
  const divisor = commonDivisor(width, height) || 1
  return near?.id ?? `${width / divisor}:${height / divisor}`
}

function commonDivisor(a: number, b: number): number {
  return b === 0 ? a : commonDivisor(b, a % b)
}

/** Frames per second, or those of the footage that comes into the scene. */
export type ProjectRate = number | "footage"

export function rateOptions(footage?: number): { value: string; label: string }[] {
  const match = footage ? `Match footage (${rateLabel(footage)})` : "Match footage"
  return [
    { value: "footage", label: match },
    ...PROJECT_RATES.map((rate) => ({ value: String(rate), label: rateLabel(rate) })),
  ]
}

export const readRate = (value: string): ProjectRate => (value === "footage" ? value : Number(value))

/** The rate on offer that a file's own rate comes closest to. */
export function nearestRate(fps: number | undefined): number | undefined {
  if (!fps || !Number.isFinite(fps)) return undefined
  return PROJECT_RATES.reduce((a, b) => (Math.abs(b - fps) < Math.abs(a - fps) ? b : a))
}

/** What the next new project starts with. */
export interface NewProjectDefaults extends Size {
  aspect: string
  rate: ProjectRate
  /** The folder it goes in, where that isn't the workspace's own. */
  parent?: string
}

/** Reads the choices of the last time, as far as they are still offered. */
export function readDefaults(stored: string | null): NewProjectDefaults {
  const { aspect, w, h, rate, fps, parent } = readRecord(stored)
  const { id, sizes } = ASPECTS.find(({ id }) => id === aspect) ?? ASPECTS[0]!
  // 30 was once written for everyone, so it was nobody's choice.
  const asked = rate ?? (fps === 30 ? undefined : fps)
  return {
    aspect: id,
    ...(sizes.find((size) => size.w === w && size.h === h) ?? sizes[0]!),
    rate: PROJECT_RATES.find((offered) => offered === asked) ?? "footage",
    ...(typeof parent === "string" && parent && { parent }),
  }
}

function readRecord(stored: string | null): Record<string, unknown> {
  try {
    return Object(JSON.parse(stored ?? "{}"))
  } catch {
    return {}
  }
}
