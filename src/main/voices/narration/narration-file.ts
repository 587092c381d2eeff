import { join } from "node:path"
import { isRecord } from "../../../shared/is-record"
import { NARRATION, NARRATION_WORDS } from "../../../shared/narration/narration"
import { ifUnusable } from "../../files/if-missing"
import { ownFile, readOwnJson } from "../../files/project/own-files"
import type { Segment } from "../../model-process/words/timed-words"
import { fileSize } from "../../models/status"

/** What the narration says and when: captions show it. Times are seconds. */
export interface NarrationFile {
  duration: number
  timing: "aligned" | "estimated"
  segments: Segment[]
  beats: { text: string; stem: string; start: number; end: number }[]
  /** The engine's id and its voice. */
  voice: string
}

/** Null unless both its sound and its words are there. */
export async function readNarration(projectDir: string): Promise<NarrationFile | null> {
  const words = await readOwnJson<unknown>(projectDir, join("assets", NARRATION_WORDS), null)
  if (!isNarration(words)) return null
  const path = await ownFile(projectDir, join("assets", NARRATION)).catch(ifUnusable(""))
  return (await fileSize(path)) > 0 ? words : null
}

const isNarration = (value: unknown): value is NarrationFile =>
  isRecord(value) && Array.isArray(value.beats) && value.beats.every(isRecord) && Array.isArray(value.segments)
