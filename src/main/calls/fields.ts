// What many tools ask for alike.

import { z } from "zod"
import { reads, writes } from "./named-files"

/**
 * Trimmed before its length is checked, so an id of blanks fails like an empty one.
 */
export const projectIdField = z
  .string({ error: "Pass projectId; use projects to list the known projects and their ids." })
  .trim()
  .min(1)
  .describe("The project's id, from projects or open.")
/**
 * Described anew so that the optional schema carries the text itself. The `!` holds because
 * `projectIdField` is described above.
 */
export const optionalProjectId = projectIdField.optional().describe(projectIdField.description!)

/**
 * Takes 12.5 as well as a text; what a text means is left to the tool, since nothing is parsed
 * here.
 */
export const timeField = z.union([z.number(), z.string()])

/**
 * Only an empty path is refused here. The forms in the description are not told apart, nor is a
 * missing projectId noticed for a library path.
 */
const mediaPath = reads(
  z
    .string()
    .min(1)
    .describe(
      'The media file: a library path ("b-roll/drone.mp4", needs projectId), "workspace:<path>", "shared:<path>", an absolute path, "~/..." or "file://...".',
    ),
)

/**
 * The default is only told, not filled in: a tool that is called without it gets undefined and has
 * to begin at the start itself. The same goes for the other optional fields here.
 */
export const windowStart = timeField
  .optional()
  .describe("Where to begin, in source time. Defaults to the start of the file.")
export const windowEnd = timeField
  .optional()
  .describe("Where to stop, in source time. Defaults to the end of the file.")

/** What every tool that reads one local media file takes. */
export const mediaFile = { path: mediaPath, projectId: optionalProjectId }

export const separateField = z
  .boolean()
  .optional()
  .describe("true: one picture for each time, in place of contact sheets.")

export const outputFolderField = writes(
  z.string().optional().describe("The folder for the pictures, as an absolute path. Defaults to a new temporary one."),
)

export const outputFileField = writes(
  z
    .string()
    .optional()
    .describe("Where the picture goes: a PNG file or a folder, as an absolute path. Defaults to a temporary file."),
)

export const outputSoundField = writes(
  z
    .string()
    .optional()
    .describe(
      "Where the sound goes without projectId: a file or a folder, as an absolute path. Defaults to a temporary file.",
    ),
)

export const scaleField = z
  .number()
  .positive()
  .max(4)
  .optional()
  .describe("From 0.25 to 4: larger cells show more of each and fewer of them. Defaults to 1.")
