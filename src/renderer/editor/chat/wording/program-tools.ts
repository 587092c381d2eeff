/*
 * Words the calls to tools that the agent programs bring along, such as Read, Edit or Bash.
 * programWords picks a phrase by the exact tool name and fills in the file, command or query from
 * the input, whose shape differs between programs. File changes and edited elements have helpers,
 * as they take more than one field to find. The caller also comes here with a borrowed name for
 * tools that only declare what work they do.
 */
import type { ToolItem } from "../../../../shared/chat/transcript"
import { isRecord } from "../../../../shared/is-record"
import { oneLine, type Phrase, projectPath, textIn, type Verbs } from "./words"

/**
 * The programs name the same field differently; all the spellings are tried for each tool.
 */
const PATHS = ["file_path", "filePath", "path", "notebook_path"]
const EDIT: Verbs = ["Editing", "Edited"]

/** The agent programs' own tools, by the names that they give them. */
export function programWords({ name, input, detail }: ToolItem, dir?: string): Phrase | undefined {
  const path = textIn(input, ...PATHS)
  const file = path && projectPath(path, dir)
  switch (name) {
    case "Read":
      return { verbs: ["Reading", "Read"], kind: "read", subject: file, file }
    case "Edit":
    case "MultiEdit":
    case "NotebookEdit":
      return { verbs: EDIT, kind: "edit", subject: file, file, element: editedElement(input), writes: true }
    case "Write":
      return {
        ...{ verbs: ["Writing", "Wrote"], kind: "edit", subject: file, file },
        ...{ element: editedElement(input), writes: true },
      }
    case "fileChange":
      return changeWords(input, dir)
    case "Bash":
    case "commandExecution": {
      // The input may be the command line itself or an object that holds it.
      const command = typeof input === "string" ? input : textIn(input, "command", "cmd")
      // A description from the agent is preferred. Otherwise the command is shown without its
      // shell, so `bash -lc 'npm test'` reads "npm test".
      const subject = textIn(input, "description") ?? (command && oneLine(withoutShell(command)))
      return { verbs: ["Running", "Ran"], kind: "run", subject }
    }
    case "Glob":
      return {
        ...{ verbs: ["Finding files matching", "Found files matching"], kind: "search" },
        subject: textIn(input, "pattern"),
      }
    case "Grep":
      return { verbs: ["Searching for", "Searched for"], kind: "search", subject: textIn(input, "pattern") }
    case "WebFetch":
      return { verbs: ["Fetching", "Fetched"], kind: "web", subject: textIn(input, "url") }
    case "WebSearch":
    case "webSearch":
      return {
        ...{ verbs: ["Searching the web for", "Searched the web for"], kind: "web" },
        subject: textIn(input, "query") ?? detail,
      }
    case "TodoWrite":
      return { verbs: ["Updating the plan", "Updated the plan"], kind: "plan" }
    case "Task":
    case "Agent":
      return {
        ...{ verbs: ["Running a subagent:", "Ran a subagent:"], kind: "agent" },
        subject: textIn(input, "description", "prompt"),
      }
    case "Skill":
      return { verbs: ["Using skill", "Used skill"], kind: "plan", subject: textIn(input, "skill", "name") }
    case "ToolSearch":
      return { verbs: ["Looking up tools", "Looked up tools"], kind: "plan" }
    // Undefined sends the caller on to wording the call by its title.
    default:
      return undefined
  }
}

/** Codex runs every command in a shell, whose name would fill a narrow line. */
const withoutShell = (command: string) => /^\S*sh -l?c (['"])((?:(?!\1)[\s\S])+)\1$/.exec(command)?.[2] ?? command

/** One call that changes several files names them in a list. */
function changeWords(input: unknown, dir?: string): Phrase {
  // Input that is no list gives no files, and entries without a path are skipped.
  const files = (Array.isArray(input) ? input : []).flatMap((change) => {
    const path = textIn(change, "path")
    return path ? [projectPath(path, dir)] : []
  })
  // Only a single file can be named and linked; three read "3 files", and none leaves the subject
  // undefined.
  const file = files.length === 1 ? files[0] : undefined
  return {
    verbs: EDIT,
    kind: "edit",
    subject: file ?? (files.length > 1 ? `${files.length} files` : undefined),
    file,
    writes: true,
  }
}

/**
 * Finds the id in id="intro", id='intro' and id={"intro"} alike.
 */
const ELEMENT_ID = /\bid=["'{]+([A-Za-z_][\w-]*)/

/** The first element that an edit wrote or replaced. */
function editedElement(input: unknown): string | undefined {
  if (!isRecord(input)) return undefined
  const edits = Array.isArray(input.edits) ? input.edits.filter(isRecord) : []
  // The order matters: written text comes before replaced text, so a renamed element is found
  // under its new id. The old text helps when the new one holds no id, as after a removal.
  const texts = [
    input.new_string,
    input.newString,
    input.content,
    ...edits.map((edit) => edit.new_string),
    input.old_string,
  ]
  for (const text of texts) {
    const [, id] = (typeof text === "string" && ELEMENT_ID.exec(text)) || []
    if (id) return id
  }
  return undefined
}
