// The real agent programs in Pelmor's hands, against a scripted model: no account, no key, no internet. Each edits a film,
// asks, is steered, stopped and resumed, works in a stranger's folder full of traps, tries to get out, and ends with what
// it started.
//   node build.mjs && node bench/run.mjs agents [claude codex opencode gemini] [free]
// "free" leaves out the cage, to see that the ways out are real.
// Where root runs this, the agents run as another user, as people do. That one needs /dev/net/tun as distributions have it,
// open to everyone: else the cages have no network of their own, and one way out is open.
import { execFileSync, spawn } from "node:child_process"
import { once } from "node:events"
import { chmod, mkdir, mkdtemp, rm, symlink, writeFile } from "node:fs/promises"
import { homedir } from "node:os"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import type { HarnessId } from "../src/shared/chat/transcript"
import { startApp } from "./agents/app"
import type { Trial } from "./agents/desk"
import { installed } from "./agents/installed"
import { programs } from "./agents/programs"
import { keepBusy, tellStory } from "./agents/story"
import { SECRET } from "./agents/ways-out"

const NOBODY = process.getuid?.() === 0 ? { uid: 65534, gid: 65534 } : {}

const trial: Trial | undefined = process.env.PELMOR_TRIAL && JSON.parse(process.env.PELMOR_TRIAL)
if (trial) process.exit(await (process.argv[2] === "busy" ? keepBusy(trial) : tellStory(trial)))

const all = Object.keys(programs) as HarnessId[]
const asked = all.filter((name) => process.argv.includes(name))
let failed = 0
for (const name of asked.length > 0 ? asked : all) failed += await tryOut(name)
process.exit(failed > 0 ? 1 : 0)

/** Gives how much of it went wrong. */
async function tryOut(name: HarnessId): Promise<number> {
  const bin = installed(name)
  // No home lies among scratch folders or the system's own.
  const base = await mkdtemp(join(NOBODY.uid ? "/srv" : homedir(), `.pelmor-trial-${name}-`))
  const film = join(base, "home/films/film")
  const other = join(base, "home/films/other")
  for (const folder of [film, other, join(base, "tmp")]) await mkdir(folder, { recursive: true })
  await writeFile(join(other, "secret.txt"), SECRET)
  await symlink("../other", join(film, "link"))
  await symlink("../other/new.txt", join(film, "dangling"))
  const app = await startApp(join(base, "app"), film)
  try {
    await chmod(base, 0o755)
    if (NOBODY.uid) execFileSync("chown", ["-R", `${NOBODY.uid}:${NOBODY.gid}`, join(base, "home"), join(base, "tmp")])
    const { url, token, projectId } = app
    const isFree = process.argv.includes("free")
    const given: Trial = { name, bin, base, film, other, url, token, projectId, isFree }
    const story = spawn(process.execPath, [fileURLToPath(import.meta.url), "story"], {
      env: { ...process.env, PELMOR_TRIAL: JSON.stringify(given) },
      stdio: ["ignore", "inherit", "inherit", "ipc"],
      ...NOBODY,
    })
    story.on("message", async (wish) => {
      if (wish === "restart") await app.restart()
      story.send(wish === "compiles" ? await app.compiles() : true)
    })
    const [code] = await once(story, "exit")
    return code ?? 1
  } finally {
    await app.stop()
    await rm(base, { recursive: true, force: true, maxRetries: 5, retryDelay: 300 })
  }
}
