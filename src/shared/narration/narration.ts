/** Where a project has the words of its narration. */
export const SCRIPT_FILE = "script.md"

/** Where a project's library has the narration that its script was read into, and the times of its words. */
export const NARRATION = "voiceover/narration.wav"
export const NARRATION_WORDS = "voiceover/narration.json"
