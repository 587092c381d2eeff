import type { Desktop } from "./desktop"
import { printedPaths, run } from "./programs"
import { macProxy } from "./proxy"

export const macos: Desktop = {
  async pick({ pick, title, message, folder, name, filters }) {
    const commands = { file: "chooseFile", files: "chooseFile", folder: "chooseFolder", save: "chooseFileName" }
    const options = {
      withPrompt: message ?? title,
      defaultLocation: folder,
      defaultName: name,
      ...(pick === "files" && { multipleSelectionsAllowed: true }),
      ...(pick !== "save" && filters.length > 0 && { ofType: filters.flatMap((filter) => filter.extensions) }),
    }
    return printedPaths(await script(ASK, commands[pick], JSON.stringify(options)))
  },

  telling: (text) => [{ program: "osascript", args: ["-l", "JavaScript", "-e", TELL, text] }],

  async open(target) {
    await run("open", [target])
  },

  async reveal(path) {
    await run("open", ["-R", path])
  },

  async trash(path) {
    await script(TRASH, path)
  },

  async proxy() {
    return macProxy(await run("scutil", ["--proxy"]))
  },
}

/** Runs a script of the system's own automation; what it works on are its arguments, never its text. */
function script(text: string, ...args: string[]): Promise<string> {
  return run("osascript", ["-l", "JavaScript", "-e", text, ...args])
}

const ASK = `
function run([command, asked]) {
  const app = Application.currentApplication()
  app.includeStandardAdditions = true
  const options = JSON.parse(asked)
  if (options.defaultLocation) options.defaultLocation = Path(options.defaultLocation)
  app.activate()
  try {
    return [app[command](options)].flat().join("\\n")
  } catch (error) {
    if (error.errorNumber === -128) return ""
    throw error
  }
}`

const TELL = `
function run([message]) {
  const app = Application.currentApplication()
  app.includeStandardAdditions = true
  app.activate()
  app.displayAlert("Pelmor", { message })
}`

const TRASH = `
ObjC.import("Foundation")
function run([path]) {
  const failure = Ref()
  const item = $.NSURL.fileURLWithPath(path)
  if ($.NSFileManager.defaultManager.trashItemAtURLResultingItemURLError(item, null, failure)) return ""
  throw new Error(failure[0].localizedDescription.js)
}`
