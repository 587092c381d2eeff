import type { OfflineMedia } from "../export/offline"
import type { ExportOrder } from "../export/plan"
import type { FontFamily } from "../fonts/fonts"
import type { HandoffPlan } from "../handoff/plan"
import type { Address } from "../source/edits"
import type { ClipSurroundings, FilmContext, FilmOrder, SceneRequest, SceneSound, SpokenScene } from "./films"
import type { FilmCheck } from "./findings"
import type { Masked, PromptMarks, SamDevice, Segmented, SegmentOrder } from "./masks"
import type { CapturedImage, CaptureOrder, FilmstripOrder, Motion, Sheet, SheetOrder, WaveformOrder } from "./pictures"

/** All that the main process can ask of the hidden worker: each call takes one order and gives its answer. */
export interface WorkerCalls {
  capture(order: CaptureOrder): { images: CapturedImage[] }
  /** Shows how one element moves, frame by frame. */
  motion(order: FilmOrder & { id: string }): Motion
  check(order: FilmOrder & { id: string }): FilmCheck
  context(order: FilmOrder): FilmContext
  /** Frames and sound go to the main process as they are made. */
  export(order: ExportOrder): void
  "export:cancel"(order: { jobId: string }): void
  /** The media that an export would miss. */
  "export:check"(order: SceneRequest): { offline: OfflineMedia[] }
  /** The scene as caption files and timelines of other editors take it. */
  handoff(order: SceneRequest): HandoffPlan
  /** The sound of the scene's work area. */
  "audio-plan"(order: SceneRequest): SceneSound
  /** The files that the scene names, in whatever part of it. */
  "scene-files"(order: SceneRequest): string[]
  /** The other scenes that draw what is written at an address. */
  "drawn-elsewhere"(order: SceneRequest & { source: Address }): string[]
  /** The scenes whose captions show what they say, by their ids. */
  "spoken-scenes"(order: FilmOrder): Record<string, SpokenScene>
  /** What plays in the scene of a clip, given the clip's id or address. */
  "clip-surroundings"(order: FilmOrder & { id: string }): ClipSurroundings
  /** The sound of the whole scene. */
  "scene-sound"(order: SceneRequest): SceneSound
  /** Finds an object in a video: on the frame that its points are on, or in a whole span as the bytes of a mask file. */
  segment(order: SegmentOrder): Segmented
  "segment:info"(): SamDevice
  "segment:preview-image"(order: Masked & { grid: number; prompts: PromptMarks }): Uint8Array
  "segment:sheet"(order: { frames: readonly (Masked & { label: string })[]; grid: number }): Uint8Array
  /** Lays finished pictures out on sheets. */
  sheets(order: SheetOrder): Sheet[]
  filmstrip(order: FilmstripOrder): Uint8Array
  waveform(order: WaveformOrder): Uint8Array
  /** The families installed on this machine. */
  fonts(): string[]
  /** Every family that text can be set in. */
  "font-faces"(): FontFamily[]
}
