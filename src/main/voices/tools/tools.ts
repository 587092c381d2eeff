/*
 * Puts the tools for voices into one list: those of the script, the list of voices and the single
 * voiceover. One set of services is passed in, so the tools work on the same projects, voices and
 * scripts.
 */
import type { Tool } from "../../calls/tool"
import type { AssetLibrary } from "../../library/asset-library"
import type { Projects } from "../../projects/projects"
import type { Worker } from "../../windows/worker"
import type { Scripts } from "../narration/scripts"
import type { Speaker } from "../voiceover/voiceover"
import type { Voices } from "../voices"
import { scriptTools } from "./script"
import { voiceoverTool } from "./voiceover"
import { voicesTool } from "./voices"

interface Uses {
  projects: Projects
  assets: AssetLibrary
  voices: Voices
  speaker: Speaker
  scripts: Scripts
  worker: Worker
}

/** Narration, and single texts read aloud. */
export const voiceTools = (uses: Uses): Tool[] => [...scriptTools(uses), voicesTool(uses.voices), voiceoverTool(uses)]
