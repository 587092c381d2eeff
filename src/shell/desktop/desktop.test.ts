/*
 * Checks the file dialogs and the system functions by running them against small shell scripts
 * that answer in place of the real programs. A test installs a script under a program's name,
 * calls the code, then reads back the arguments that the script recorded. Installing the same name
 * again replaces the script, so one test can walk through success, cancelling and failure. The
 * temporary folder and the changed environment are set up afresh before each test and removed
 * after it. The trash test alone goes back to the real programs.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { homedir, tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { createDialogs } from "./dialogs"
import { createSystem } from "./system"

// The system's programs are stand-ins in a folder that is the whole PATH: they note what they are given.

let folder: string
let programs: string

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "desktop-"))
  programs = join(folder, "programs")
  await mkdir(programs)
  // With nothing else on the PATH, a zenity installed on the machine can't answer, and a program
  // that a test leaves out is really missing.
  vi.stubEnv("PATH", programs)
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await rm(folder, { recursive: true })
})

/** Installs a program with this shell script; gives the arguments of its last run. */
async function install(name: string, script: string): Promise<() => Promise<string[]>> {
  // Each argument is written with a NUL after it, so line breaks inside one survive; the split
  // then leaves an empty last piece, which slice drops. Until the program has run there is no such
  // file and reading it rejects with ENOENT: tests wait on that, or take it as proof that the
  // program was not started.
  const path = join(programs, name)
  await writeFile(path, `#!/bin/sh\nprintf '%s\\0' "$@" > '${path}.args'\n${script}\n`, { mode: 0o755 })
  return async () => (await readFile(`${path}.args`, "utf8")).split("\0").slice(0, -1)
}

/**
 * Leading dashes, both kinds of quotes and two command substitutions: if a shell or an option
 * parser touched this title on its way, the recorded argument would differ.
 */
const title = `--it's "$(touch x)" \`y\``
const filters = [{ name: "Media", extensions: ["mp4", "mov"] }]

// Each row holds the program, the exit code by which it says "cancelled", and arguments it must
// get. Only zenity is given the extensions in capitals too.
test.each([
  ["zenity", 10, ["--multiple", `--title=${title}`, "--file-filter=Media | *.mp4 *.MP4 *.mov *.MOV"]],
  ["kdialog", 1, ["--multiple", `--title=${title}`, "Media (*.mp4 *.mov)"]],
])("%s picks files", async (program, cancelled, given) => {
  // The first name contains a line break, so cutting the output at every line would give three
  // paths where two were chosen.
  const asked = await install(program, `printf '/clips/one\\ntwo.mp4\\n/clips/three.mov\\n'`)
  const dialogs = createDialogs("linux")
  // Neither of the last two folders exists, so the search climbs from "there yet" to "not" and
  // ends at the temporary folder, which the dialog must get with a closing slash.
  const question = { pick: "files", title, filters, startIn: join(folder, "not", "there yet") } as const
  expect(await dialogs.open(question)).toEqual(["/clips/one\ntwo.mp4", "/clips/three.mov"])
  expect(await asked()).toEqual(expect.arrayContaining(given))
  expect((await asked()).join()).toContain(`${folder}/`)
  expect((await asked()).join()).not.toContain("there yet")

  await install(program, `exit ${cancelled}`)
  expect(await dialogs.open(question)).toEqual([])
  expect(await dialogs.save({})).toBeUndefined()
  // 77 is neither the code for cancelling nor a missing program, so no other dialog is tried and
  // the program's error output ends up in the message.
  await install(program, "echo 'cannot open display' >&2; exit 77")
  await expect(dialogs.open(question)).rejects.toThrow("The file dialog could not be shown: cannot open display")
})

test("a second question takes the place of the first, which may lie behind the window", async () => {
  vi.stubEnv("PATH", `${programs}:/usr/bin:/bin`)
  // With exec, sleep takes over the shell's own process, so whatever ends the dialog program ends
  // the sleep as well.
  const asked = await install("zenity", `case "$*" in *first*) exec sleep 60;; esac; echo /clips`)
  const dialogs = createDialogs("linux")
  const first = dialogs.open({ pick: "folder", title: "first" })
  // Recorded arguments mean that the first dialog is running; only then does the second question
  // have something to replace.
  await vi.waitFor(asked)
  expect(await dialogs.open({ pick: "folder", title: "second" })).toEqual(["/clips"])
  expect(await first).toEqual([])
})

test("a dialog opens in the folder that it was left in, also after a restart", async () => {
  const notes = join(folder, "dialogs.json")
  const clips = join(folder, "clips")
  await mkdir(clips)
  const asked = await install("zenity", `echo '${clips}/one.mp4'`)
  // A new set of dialogs each time stands for a restart: only the notes file carries over. The
  // first run finds no notes and starts at home, then notes the clips folder under "Import";
  // "Attach" has no entry, so it starts at home again.
  const started = () => createDialogs("linux", notes)
  await started().open({ pick: "files", title: "Import" })
  expect(await asked()).toContain(`--filename=${homedir()}/`)
  await started().open({ pick: "files", title: "Import" })
  expect(await asked()).toContain(`--filename=${clips}/`)
  await started().open({ pick: "files", title: "Attach" })
  expect(await asked()).toContain(`--filename=${homedir()}/`)
})

test("what the app has no window for is said by the first program that is there", async () => {
  const asked = await install("kdialog", "")
  createDialogs("linux").tell(title)
  // Telling gives nothing to wait for, so the test polls until kdialog has recorded its arguments.
  await vi.waitFor(async () => expect(await asked()).toEqual(["--title=Pelmor", "--error", title]))
})

test("without a dialog program the user learns what to install", async () => {
  await expect(createDialogs("linux").open({ pick: "folder", title })).rejects.toThrow("install the package zenity")
})

test("a name typed without its extension gets it, and never replaces a file unasked", async () => {
  const dialogs = createDialogs("linux")
  const typed = join(folder, "clip")
  // The typed name has none of the filters' endings, so it gets the first one: clip becomes
  // clip.mp4.
  await install("zenity", `echo '${typed}'`)
  expect(await dialogs.save({ filters })).toBe(`${typed}.mp4`)

  await writeFile(`${typed}.mp4`, "")
  // The first question proposes new.mp4 and is answered with clip. As clip.mp4 exists by now, save
  // asks again with that name proposed, which the script recognises and cancels; the result is
  // undefined and the file stays.
  const asked = await install("zenity", `case "$*" in *clip.mp4*) exit 10;; esac; echo '${typed}'`)
  expect(await dialogs.save({ filters, path: join(folder, "new.mp4") })).toBeUndefined()
  expect(await asked()).toContain(`--filename=${typed}.mp4`)
})

test("macOS gets the question as an argument of its script", async () => {
  // Runs the script as it stands, against a desktop whose answer is the question itself.
  await writeFile(
    join(programs, "osascript"),
    `#!${process.execPath}
    const [text, ...args] = process.argv.slice(5)
    const answer = (command) => (options) => {
      if (options.withPrompt === "cancel") throw Object.assign(new Error("User canceled."), { errorNumber: -128 })
      return ["/" + command, "/" + JSON.stringify(options)]
    }
    const app = { activate() {}, chooseFile: answer("file"), chooseFileName: answer("name") }
    const desktop = { Application: { currentApplication: () => app }, Path: (path) => ({ path }) }
    console.log(new Function(...Object.keys(desktop), text + "; return run")(...Object.values(desktop))(args))`,
    { mode: 0o755 },
  )
  const dialogs = createDialogs("darwin")
  const [command, options] = await dialogs.open({ pick: "files", title, filters, startIn: folder })
  expect(command).toBe("/file")
  expect(JSON.parse(options!.slice(1))).toEqual({
    withPrompt: title,
    defaultLocation: { path: folder },
    multipleSelectionsAllowed: true,
    ofType: ["mp4", "mov"],
  })
  expect(await dialogs.save({ title, path: join(folder, "a.mp4") })).toBe("/name")
  expect(await dialogs.open({ pick: "file", title: "cancel" })).toEqual([])
})

test("Windows gets the question beside its script", async () => {
  vi.stubEnv("SystemRoot", join(programs, "Windows"))
  const asked = await install(
    "Windows\\System32\\WindowsPowerShell\\v1.0\\powershell.exe",
    `printf '%s' "$PELMOR_ASKED" > '${folder}/question'; printf 'C:\\\\a.mp4\\nC:\\\\b.mp4'`,
  )
  expect(await createDialogs("win32").open({ pick: "files", title, filters })).toEqual(["C:\\a.mp4", "C:\\b.mp4"])
  // PowerShell takes an encoded script as base64 over UTF-16LE, hence the two steps back to text.
  const script = Buffer.from((await asked()).at(-1)!, "base64").toString("utf16le")
  expect(script).toContain("OpenFileDialog")
  // The title must travel in the environment variable only; inside the script's text it could be
  // run as code.
  expect(script).not.toContain("touch x")
  expect(JSON.parse(await readFile(join(folder, "question"), "utf8"))).toMatchObject({
    title,
    filter: "Media|*.mp4;*.mov",
  })
})

test("addresses and folders open in the user's programs, and a failure is told", async () => {
  const system = createSystem("linux")
  // Nothing is installed yet, so starting xdg-open itself fails.
  await expect(system.openAddress("https://pelmor.app")).rejects.toThrow("install the package xdg-utils")
  const opened = await install("xdg-open", "exit 0")
  await system.openAddress("https://pelmor.app/?q=$(x)")
  expect(await opened()).toEqual(["https://pelmor.app/?q=$(x)"])
  expect(await system.openPath(folder)).toBe("")
  // openPath resolves with the message for the user, where openAddress rejects.
  expect(await system.openPath(join(folder, "gone"))).toContain("is no longer there")
  await install("xdg-open", "exit 3")
  expect(await system.openPath(folder)).toContain("choose a default program")
})

test("a file is shown in the file manager, or else its folder is opened", async () => {
  const file = join(folder, "a, b's.mp4")
  await writeFile(file, "")
  const opened = await install("xdg-open", "exit 0")
  const shown = await install("dbus-send", "exit 0")
  await createSystem("linux").reveal(file)
  // The last argument is the blank startup id, so the address is the one before it. The comma and
  // the space are escaped, while the apostrophe stays.
  expect((await shown()).at(-2)).toBe(`array:string:file://${folder}/a%2C%20b's.mp4`)
  // No recorded arguments: the folder was not opened in addition.
  await expect(opened()).rejects.toThrow("ENOENT")

  await install("dbus-send", "exit 1")
  await createSystem("linux").reveal(file)
  expect(await opened()).toEqual([folder])
})

test("what is trashed lies in the trash, and what can't be stays where it is", async () => {
  // This test needs the real gio, so the usual PATH comes back first.
  vi.unstubAllEnvs()
  // On the disk of the home folder, whose trash this stands for; memory has none.
  const home = await mkdtemp(join(homedir(), ".trash-test-"))
  const memory = await mkdtemp("/dev/shm/trash-test-")
  // Leads the trash of the home disk into the temporary folder, so the user's own stays untouched.
  vi.stubEnv("XDG_DATA_HOME", join(home, "data"))
  try {
    const project = join(home, "-my project")
    await mkdir(project)
    await writeFile(join(project, "a.mp4"), "frames")
    await createSystem("linux").trash(project)
    expect(await readdir(home)).toEqual(["data"])
    expect(await readFile(join(home, "data/Trash/files/-my project/a.mp4"), "utf8")).toBe("frames")

    await expect(createSystem("linux").trash(project)).rejects.toThrow("is no longer there")
    await expect(createSystem("linux").trash(memory)).rejects.toThrow("could not be moved to the trash")
    // Listing the folder would reject if it had been deleted.
    expect(await readdir(memory)).toEqual([])
  } finally {
    await rm(home, { recursive: true })
    await rm(memory, { recursive: true })
  }
})
