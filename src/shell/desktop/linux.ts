/*
 * Does the Linux side of Desktop by starting the programs that desktops bring along and reading
 * their output or exit codes. For a file dialog it tries two programs in turn, the one that suits
 * the running desktop first, and moves on only if a program is missing. One dialog is open at a
 * time for the whole process, so a new question cancels the one before. Showing a file falls back
 * on opening its folder.
 */
import { spawn } from "node:child_process"
import { once } from "node:events"
import { readFile } from "node:fs/promises"
import { homedir } from "node:os"
import { dirname, join } from "node:path"
import { pathToFileURL } from "node:url"
import { within } from "../../shared/within"
import type { Desktop, FileQuestion } from "./desktop"
import { missing, type ProgramError, printedPaths, run } from "./programs"
import { gnomeProxy, kdeProxy } from "./proxy"

/**
 * An opener that is still running after this time counts as having succeeded.
 */
const OPENED_AFTER_MS = 2000

/** The dialog on screen. Nothing ties it to the window: once it lies behind, whoever asks again needs a new one. */
let asking: AbortController | undefined

export const linux: Desktop = {
  async pick(question) {
    asking?.abort()
    asking = new AbortController()
    // Kept for this call, because a later question puts its own controller into the shared
    // variable.
    const { signal } = asking
    const isKde = process.env.XDG_CURRENT_DESKTOP?.includes("KDE")
    for (const dialog of isKde ? [kdialog, zenity] : [zenity, kdialog]) {
      try {
        return printedPaths(await run(dialog.program, dialog.args(question), dialog.env, signal))
      } catch (error) {
        const { code, message } = error as ProgramError
        // A replaced dialog ends with an error of some kind too, so the signal is checked before
        // the code is judged.
        if (signal.aborted || code === dialog.cancelled) return []
        if (code !== "ENOENT") throw new Error(`The file dialog could not be shown: ${message}`)
      }
    }
    throw new Error("Pelmor needs zenity or kdialog to ask for a file: install the package zenity, then try again.")
  },

  // The text is passed without markup, or zenity would take a "<" in it for the start of a tag.
  telling: (text) => [
    { program: "zenity", args: ["--error", "--title=Pelmor", "--width=420", "--no-markup", `--text=${text}`] },
    { program: "kdialog", args: ["--title=Pelmor", "--error", text] },
    { program: "xmessage", args: ["-center", text] },
  ],

  async open(target) {
    // In a process group of its own and without shared streams, so what it opens can outlive the
    // app; unref lets the app quit meanwhile.
    const opener = spawn("xdg-open", [target], { detached: true, stdio: "ignore" })
    opener.unref()
    // Where no desktop is running, the opener stays for as long as the browser that it started.
    const ended = once(opener, "exit").catch(() => Promise.reject(new Error(missing("xdg-open"))))
    // Exit code 3 within the time is a failure, and so is null, the code after a signal.
    const [code] = await within(OPENED_AFTER_MS, ended, () => [0])
    if (code !== 0) throw new Error(`Nothing on this system opens ${target}: choose a default program for it.`)
  },

  async reveal(path) {
    // dbus-send parts a list at its commas.
    const address = pathToFileURL(path).href.replaceAll(",", "%2C")
    const fileManager = ["--dest=org.freedesktop.FileManager1", "/org/freedesktop/FileManager1"]
    const show = ["org.freedesktop.FileManager1.ShowItems", `array:string:${address}`, "string:"]
    try {
      // Asking for the reply makes dbus-send wait for the file manager, so that a missing one
      // shows up as an error and leads to the fallback.
      await run("dbus-send", ["--session", "--print-reply", "--reply-timeout=10000", ...fileManager, ...show])
    } catch {
      await linux.open(dirname(path))
    }
  },

  async trash(path) {
    // After the two dashes nothing is read as an option, even if the path starts with one.
    await run("gio", ["trash", "--", path])
  },

  async proxy() {
    const { XDG_CURRENT_DESKTOP, XDG_CONFIG_HOME } = process.env
    if (!XDG_CURRENT_DESKTOP) return undefined
    if (!XDG_CURRENT_DESKTOP.includes("KDE")) {
      return gnomeProxy(await run("gsettings", ["list-recursively", "org.gnome.system.proxy"]))
    }
    // A blank XDG_CONFIG_HOME counts as unset, hence || and not ??.
    return kdeProxy(await readFile(join(XDG_CONFIG_HOME || join(homedir(), ".config"), "kioslaverc"), "utf8"))
  },
}

interface DialogProgram {
  program: string
  /** The exit code of a cancelled dialog. */
  cancelled: number
  env?: NodeJS.ProcessEnv
  args(question: FileQuestion): string[]
}

const zenity: DialogProgram = {
  program: "zenity",
  // Left alone it cancels with the code of a missing display; WINDOWID would tie it to the terminal.
  cancelled: 10,
  env: { ZENITY_CANCEL: "10", ZENITY_ESC: "10", WINDOWID: undefined },
  args({ pick, title, folder, name = "", filters }) {
    const kinds = {
      file: [],
      files: ["--multiple", "--separator=\n"],
      folder: ["--directory"],
      save: ["--save", "--confirm-overwrite"],
    }
    // Without a name the path ends in a slash, as in "/clips/", which makes zenity open that
    // folder and not select it in its parent.
    return [
      "--file-selection",
      ...kinds[pick],
      ...(title ? [`--title=${title}`] : []),
      ...(folder ? [`--filename=${join(folder, "/", name)}`] : []),
      // It minds the case, and cameras write their extensions in capitals.
      ...filters.map((filter) => {
        const extensions = filter.extensions.flatMap((extension) => [extension, extension.toUpperCase()])
        return `--file-filter=${filter.name} | ${patterns(extensions)}`
      }),
    ]
  },
}

const kdialog: DialogProgram = {
  program: "kdialog",
  cancelled: 1,
  // The starting place is passed by position ahead of the filters, so there must be one even if
  // the question has no folder.
  args({ pick, title, folder = homedir(), name = "", filters }) {
    const kinds = {
      file: ["--getopenfilename"],
      files: ["--getopenfilename", "--multiple", "--separate-output"],
      folder: ["--getexistingdirectory"],
      save: ["--getsavefilename"],
    }
    // One filter becomes "Media (*.mp4 *.mov)"; several go into a single argument, one to a line.
    const choices = filters.map((filter) => `${filter.name} (${patterns(filter.extensions)})`)
    return [
      ...kinds[pick],
      ...(title ? [`--title=${title}`] : []),
      "--",
      join(folder, "/", name),
      ...(choices.length > 0 ? [choices.join("\n")] : []),
    ]
  },
}

function patterns(extensions: string[]): string {
  return extensions.map((extension) => `*.${extension}`).join(" ")
}
