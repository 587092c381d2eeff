// The tools that agents see, in the order in which they see them, and what restricted sessions may use of them.

import type { Tool } from "../calls/tool"
import { fonts } from "./tools/app/fonts"
import { logs } from "./tools/app/logs"
import { screenshot } from "./tools/app/screenshot"
import { whoami } from "./tools/app/whoami"
import { exportTool } from "./tools/export/export"
import { exportCancel, exportJobs } from "./tools/export/jobs"
import { mediaFilmstrip } from "./tools/media/filmstrip"
import { mediaGrab } from "./tools/media/grab"
import { mediaProbe } from "./tools/media/probe"
import { mediaWaveform } from "./tools/media/waveform"
import { capture } from "./tools/project/capture"
import { check } from "./tools/project/check"
import { context } from "./tools/project/context"
import { open } from "./tools/project/open"
import { projects } from "./tools/project/projects"
import { userEdits } from "./tools/project/user-edits"
import { versions } from "./tools/project/versions"

export const TOOLS: readonly Tool[] = [
  projects,
  open,
  context,
  check,
  capture,
  exportTool,
  exportJobs,
  exportCancel,
  userEdits,
  mediaProbe,
  mediaGrab,
  mediaFilmstrip,
  mediaWaveform,
  fonts,
  logs,
  screenshot,
  whoami,
  versions,
]

/** All that a chat's background review of memory and skills may call. */
export const REVIEW_TOOLS: ReadonlySet<string> = new Set(["memory", "skill", "chat_search"])

/** All that an independent reviewer sees: the tools that look at the work. */
export const PASS_TOOLS: ReadonlySet<string> = new Set(["check", "capture", "media_filmstrip", "media_transcribe"])
