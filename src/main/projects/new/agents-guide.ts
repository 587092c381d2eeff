/*
 * Builds the guide for coding agents and keeps it current in a project's folder. The mark splits
 * `AGENTS.md` in two: the text above it is made anew from the name, folder and docs path, the text
 * below it is carried over as it stands. Writing and reading the notes both search for the first
 * mark, so its wording is what ties an existing file to this code.
 */
import { join } from "node:path"
import { isTaken } from "../../files/paths"
import { ownFile, readOwn } from "../../files/project/own-files"
import { replaceFile } from "../../files/writing/replace-file"

// Each project tells the coding agents that open it what it is. The person's own notes stand below the mark.

export const MARK = "<!-- Pelmor writes everything above this line. Notes of your own below it are kept. -->"

/**
 * Writes or refreshes the app's part of `AGENTS.md`; a file without the mark is not the app's. One that somebody saves
 * meanwhile is refreshed when the project is opened next.
 */
export async function ensureAgentGuide(folder: string, name: string, docsDir: string): Promise<void> {
  // The guide holds the folder's path and name, so a project that was moved or renamed gets a
  // different text here and its file is rewritten.
  const guide = agentsGuide(name, folder, docsDir)
  const path = await ownFile(folder, "AGENTS.md")
  const text = await readOwn(folder, "AGENTS.md")
  // Three cases: no file gets the bare guide, a file with the mark gets a new upper part, and one
  // without it comes back unchanged, so that the comparison below skips the write.
  const refreshed = text === null ? guide : withNotes(guide, text)
  if (refreshed !== text) await replaceFile(path, refreshed, text)
  const pointer = join(folder, "CLAUDE.md")
  // The pointer is written just where nothing has that name yet; a `CLAUDE.md` that exists is left
  // alone, whatever it holds.
  if (!(await isTaken(pointer))) await replaceFile(pointer, "@AGENTS.md\n", null)
}

/** What somebody wrote in the folder's `AGENTS.md`, without the app's part. */
export async function agentNotes(folder: string): Promise<string> {
  const text = (await readOwn(folder, "AGENTS.md")) ?? ""
  // Without a mark the whole text counts as notes, and a missing file gives an empty string.
  const mark = text.indexOf(MARK)
  return (mark < 0 ? text : text.slice(mark + MARK.length)).trim()
}

function withNotes(guide: string, text: string): string {
  const mark = text.indexOf(MARK)
  // The guide ends with the mark and a line break, so the old line break is skipped too; otherwise
  // each refresh would add an empty line. From "old", mark, line break, "my note" comes the new
  // guide followed directly by "my note".
  return mark < 0 ? text : guide + text.slice(mark + MARK.length + 1)
}

/**
 * The test takes lone lowercase words in backticks, underscores included, for tool names, so a new
 * one must be in the catalog. The mark has to stay the last line, since the notes are joined on
 * right after it.
 */
export function agentsGuide(name: string, folder: string, docsDir: string): string {
  return `# ${name}: a Pelmor video project

This folder is a video project for Pelmor, the editor running on this machine. The video is code: \`index.tsx\` is a composition in the element syntax (\`<stage>\` holds \`<scene>\` elements, and a scene holds the clips, text and shapes on its timeline). Changing the source is how the video changes: Pelmor compiles again on every save and shows the result while the user watches.

## Start here

1. Pelmor's tools reach you over MCP, from the server named \`pelmor\`. Call \`open\` with this folder (\`${folder}\`) for the project's id, then \`context\` for its scenes and whether it compiles.
2. Before your first edit read \`${join(docsDir, "skills", "pelmor-editor", "SKILL.md")}\`. It leads to the rest: the composition language, footage, captions, motion.
3. Edit the files with your own file tools. What the user shall move and cut by hand is written in the scene itself: a component fills a \`<group>\` there. After each edit \`context\` must show \`compileError: null\`.
4. Look at the result with \`capture\` and run \`check\` before you say that it is done. Export a file only when the user asks for one.

## Working with the user

- The user edits in Pelmor at the same time. Take a \`user_edits\` baseline when you start and check it before you change something again: build on their changes, never undo them.
- Read a file again right before you write it, and change only the lines that you mean to. A whole file written from an older reading takes the user's edits with it.
- Keep data and components in files of their own, and the clips that the user moves in the scene: then you seldom write the file that they are editing.
- Media lives in \`assets/\`: a file that you put there can be played at once. What Pelmor knows of it besides, such as its licence, is in \`assets.yml\`, once there is something.
- Media that is used again and again (a logo, an intro, a music bed) lives in asset libraries: \`src="workspace:<path>"\` for this workspace's, \`src="shared:<path>"\` for every workspace's. They are the files in \`.pelmor/assets/\` of the workspace's folder and of the projects folder, which \`context\` names.
- Pelmor saves a version before and after each of your turns. To go back, name a version or try a branch, use the \`versions\` tool and never raw git: the history is in \`.pelmor/versions\`, not \`.git\`.
- Footage is kept once, read-only, in \`.pelmor/media/\` and linked from \`assets/\`. Write media that you make again under a new name, and delete or change nothing in \`.pelmor/media/\`. Text files in \`assets/\` (Lottie JSON, SVG, captions) are ordinary files: edit them in place. Only \`.pelmor/cache/\` is disposable.
- If you have no \`pelmor\` tools, ask the user to connect you with \`pelmor install\` in a terminal and to start you again. From a shell the same tools are called with \`pelmor call\`.

${MARK}
`
}
