// The tools that agents see, in the order in which they see them, and what restricted sessions may use of them.

import type { Tool } from "../calls/tool"
import { chatTools } from "../chats/tools"
import { workspaceTools } from "../dashboard/workspace-tool"
import { exportTools } from "../export/tools/tools"
import { footageTools } from "../footage/tools/tools"
import { mediaTools } from "../library/tools/tools"
import { memoryTools } from "../memory/tools"
import { modelTools } from "../models/tool"
import { projectTools } from "../projects/tools/tools"
import { publishTools } from "../publish/tools"
import { researchTools } from "../research/tools"
import { segmentationTools } from "../segmentation/tools"
import type { Services } from "../services"
import { skillsNote } from "../skills/project-skills"
import { skillTools } from "../skills/tools"
import { soundTools } from "../sound/tools/tools"
import { speechTools } from "../speech/tools/tools"
import { stockTools } from "../stock/tools"
import { versionTools } from "../versions/tools"
import { voiceTools } from "../voices/tools/tools"
import { type AppWindows, appTools } from "./tools/tools"

/** What agents need first stands first, and what belongs together beside each other, whichever room it is from. */
const ORDER = [
  ...["projects", "open", "context", "check", "capture", "review", "export", "export_jobs", "export_cancel"],
  ...["publish_draft", "transcript_cut", "audio_duck", "audio_enhance", "user_edits"],
  ...["media_probe", "media_grab", "media_filmstrip", "media_waveform", "media_beats", "media_track", "media_segment"],
  ...["media_transcribe", "media_listen", "footage_index", "footage_search", "media_download", "media_search"],
  ...["media_stock_search", "media_stock_download", "media_credits", "sfx_list", "sfx_render"],
  ...["fonts", "logs", "screenshot", "whoami", "models", "voices", "voiceover", "script", "script_write"],
  ...["script_voice", "feedback", "memory", "skill", "chat_search", "workspace", "versions"],
]

export function catalog(services: Services, windows: AppWindows): readonly Tool[] {
  const tools = [
    ...projectTools({ ...services, skillsOf: (dir) => skillsNote(services.skills, dir) }, windows),
    ...exportTools(services),
    ...publishTools(services),
    ...mediaTools(services),
    ...soundTools(services),
    ...speechTools(services),
    ...footageTools(services),
    ...segmentationTools(services),
    ...voiceTools(services),
    ...stockTools(services),
    ...versionTools(services),
    ...workspaceTools(services),
    ...memoryTools(services),
    ...skillTools(services),
    ...chatTools(services),
    ...appTools(services, windows),
    ...modelTools(services.models),
  ]
  // A new one stands last until it has a place.
  const placeOf = ({ name }: Tool) => (ORDER.includes(name) ? ORDER.indexOf(name) : ORDER.length)
  return tools.sort((a, b) => placeOf(a) - placeOf(b))
}

/** What only one kind of chat has. The chat's own record says which it is, never the session's address. */
export function chatCatalog(services: Services, chat: string): readonly Tool[] {
  return services.chats.purposeOf(chat)?.purpose === "research" ? researchTools(services) : []
}

/** All that a chat's background review of memory and skills may call. */
export const REVIEW_TOOLS: ReadonlySet<string> = new Set(["memory", "skill", "chat_search"])

/** All that an independent reviewer sees: the tools that look at the work. */
export const PASS_TOOLS: ReadonlySet<string> = new Set(["check", "capture", "media_filmstrip", "media_transcribe"])
