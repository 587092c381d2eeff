// The first thing that runs. It takes the profile and has the browser start, which takes longer than loading the rest of
// the app: both go on side by side.
import { spawn } from "node:child_process"
import { dirname } from "node:path"
import { fileURLToPath } from "node:url"
import { appEnv } from "../shared/env"
import { createShell } from "../shell"
import { makePrivate } from "./files/folders/private-folder"
import { askRunningCopy } from "./second-launch"
import { userDataDir } from "./user-data"
import { pageFiles } from "./windows/app-pages"
import { EDITOR_WINDOW, isHeadless } from "./windows/editor-window"

const dist = dirname(fileURLToPath(import.meta.url))
const args = process.argv.slice(2)
const userData = userDataDir()
// Where that fails, the lock does as well, and says so.
await makePrivate(userData).catch(() => {})
const shell = createShell({
  profile: userData,
  ...pageFiles(dist),
  devUrl: appEnv("DEV_URL"),
  args,
})

// It needs nothing of the profile, so it goes on beside. Whoever waits for it hears of a failure.
const shellStarted = shell.start()
shellStarted.catch(() => {})
const isFirst = await shell.instance.lock().catch((error: Error) => {
  console.error(`Pelmor cannot keep its files in ${userData}: ${error.message}`)
  process.exit(1)
})
if (isFirst) {
  // Whatever loads takes all of this thread, so the browser goes first.
  await shellStarted.then(
    () => (isHeadless(args) ? undefined : shell.windows.prepare(EDITOR_WINDOW)),
    () => {},
  )
  // Failures tell their place in the sources from here on: to read where everything stands there takes a while.
  process.setSourceMapsEnabled(true)
  void import("./compiler/thread-calls").then(({ warmCompiler }) => warmCompiler())
  const { run } = await import("./run")
  await run({ shell, shellStarted, dist, userData, args })
} else if (args.includes("--hidden")) process.exit()
else {
  if (appEnv("DEV_URL")) {
    console.error(
      "Pelmor is already running with this profile; quit it first (or set PELMOR_USER_DATA for a separate instance).",
    )
  }
  askRunningCopy({
    lock: () => shell.instance.lock(),
    quit: () => process.exit(),
    relaunch: () => spawn(process.execPath, process.argv.slice(1), { stdio: "inherit" }).unref(),
    later: setTimeout,
  })
}
