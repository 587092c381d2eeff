// What an agent may say of how a scene is exported.

import type { ExportRange } from "../../../shared/export/plan"
import { BUILTIN_PRESETS, builtinPreset } from "../../../shared/export/presets"
import type { ExportConfig } from "../../../shared/export/settings"
import { invalidInput } from "../../../shared/failure"
import { readTime } from "../../calls/times"
import type { UserPresets } from "../user-presets"

/** A built-in preset by its id, or one of the person's own by its id or name. */
export async function presetSettings(presets: UserPresets, asked: string): Promise<ExportConfig> {
  const own = await presets.list()
  const plain = (name: string) => name.trim().toLowerCase()
  const found =
    builtinPreset(asked) ?? own.find(({ id }) => id === asked) ?? own.find(({ name }) => plain(name) === plain(asked))
  if (found) return found.settings
  const known = [...BUILTIN_PRESETS.map(({ id }) => id), ...own.map(({ name }) => `"${name}"`)].join(", ")
  throw invalidInput(
    `There is no export preset "${asked}". Use one of ${known}, or leave preset out to use the scene's pelmor.export settings.`,
  )
}

/** Refuses what is wrong at any frame rate. The times go on as they are: only who draws the scene knows its rate. */
export function exportRange(range: readonly (number | string)[] | undefined): ExportRange | undefined {
  if (!range) return undefined
  const [start = 0, end = 0] = range.map((time) => (typeof time === "string" ? time.trim() : time))
  const from = readTime("range[0]", start) ?? 0
  const to = readTime("range[1]", end) ?? 0
  if (from < 0) {
    throw invalidInput(
      "range[0] is before the scene starts. Pass a start of 0 or later; only the end may count back from the end.",
    )
  }
  if (to >= 0 && to <= from && inFrames(start) === inFrames(end)) {
    throw invalidInput(
      `range ends at ${end}, which is not after its start at ${start}. Pass [start, end] with end after start.`,
    )
  }
  return [start, end]
}

const inFrames = (time: number | string) => /f$/i.test(String(time))
