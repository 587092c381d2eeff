// What a scene can be handed to another program as, without being rendered.

export const HANDOFF_FORMATS = ["srt", "vtt", "fcpxml", "xml"] as const
const CAPTION_FORMATS = ["srt", "vtt"] as const

export type HandoffFormat = (typeof HANDOFF_FORMATS)[number]
export type CaptionFormat = (typeof CAPTION_FORMATS)[number]

export const HANDOFF_LABELS: Record<HandoffFormat, string> = {
  srt: "SubRip captions (.srt)",
  vtt: "WebVTT captions (.vtt)",
  fcpxml: "Final Cut Pro XML (.fcpxml)",
  xml: "Premiere Pro XML (.xml)",
}

/** The format that a path's extension names. */
export function handoffFormat(path: string): HandoffFormat | undefined {
  const extension = /\.([a-z\d]+)$/i.exec(path)?.[1]?.toLowerCase()
  return HANDOFF_FORMATS.find((format) => format === extension)
}

export function isCaptionFormat(format: HandoffFormat): format is CaptionFormat {
  return CAPTION_FORMATS.some((known) => known === format)
}

/** What was written. */
export interface HandoffResult {
  path: string
  format: HandoffFormat
  /** How many cues a caption file holds. */
  cues?: number
  /** How many clips a timeline was made from. */
  clips?: number
  /** Seconds. */
  duration: number
  fps: number
  /** The exact rate: "30000/1001". */
  frameRate: string
  /** What a timeline leaves behind; absent when that is nothing. */
  warnings?: string[]
  /** The path that was asked for, when a file there was kept and this one took another name. */
  keptExisting?: string
}
