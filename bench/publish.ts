// Publishes films while the app is ended by force at random moments and the network cuts, crawls and answers with errors,
// and counts what the channel holds in the end: each film once, whole, in its playlist. `publish 50` ends it 50 times.
import { type ChildProcess, spawn } from "node:child_process"
import { randomBytes } from "node:crypto"
import { appendFile, copyFile, mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { createInterface } from "node:readline"
import { setTimeout as sleep } from "node:timers/promises"
import { ffmpeg } from "../src/main/media/ffmpeg"
import { followPublishing } from "../src/main/publish/dates/follow"
import { publishHandlers } from "../src/main/publish/handlers"
import { startTestService, type TestService, type Trouble } from "../src/main/publish/test-service"
import { fileCipher } from "../src/main/secrets"
import { DEFAULT_YOUTUBE_DRAFT } from "../src/shared/publish/draft"
import { startHiddenApp } from "./apps/hidden-app"

const LANES = 3
const FILM_MB = 25
const CHANNEL = "UCbench"

const args = process.argv.slice(process.argv[1]!.endsWith("run.mjs") ? 3 : 2)
if (args[0] === "app") await runApp(args[1]!, args[2]!, args[3]!)
else await endByForce(Number(args[0] ?? 50))

/** The app of a person who wants one film on their channel, and tries again what failed. */
async function runApp(home: string, title: string, file: string): Promise<void> {
  const { available: isAvailable, encrypt: seal, decrypt: open } = fileCipher(join(home, "keyring"))
  const { app } = await startHiddenApp(home, { isAvailable, seal, open: (sealed) => open(Buffer.from(sealed)) })
  const { publishing, projects } = app.services
  const project = projects.records[0] ?? (await projects.create("Film"))
  const publish = publishHandlers(app.services, app.shell)
  publishing.on("job", (job) => {
    if (job.title !== title) return
    console.log(job.state)
    if (job.state === "done") process.exit()
    if (job.state === "failed") setTimeout(() => publishing.publisher.retry(job.id), 200)
  })
  await followPublishing(app.services)
  while (!(await publishing.state()).accounts.length) await publishing.connect("youtube")
  const known = (await publishing.publisher.list()).find((job) => job.title === title)
  if (known?.state === "done") process.exit()
  if (known?.state === "failed") publishing.publisher.retry(known.id)
  if (known) return
  const draft = { ...DEFAULT_YOUTUBE_DRAFT, title, playlistId: "PL1" }
  await publish["publish:start"]({ projectId: project.id, platform: "youtube", draft, file })
}

async function endByForce(kills: number): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), "pelmor-publish-"))
  const film = join(folder, "film.mp4")
  const noise = `testsrc2=s=1280x720:d=4,noise=alls=60:allf=t`
  await ffmpeg(["-f", "lavfi", "-i", noise, "-preset", "ultrafast", "-b:v", `${FILM_MB}M`, film])
  const ended = new Map<string, number>()
  let [left, films, wrong] = [kills, 0, 0]

  await Promise.all(
    Array.from({ length: LANES }, async (_, lane) => {
      const service = await startTestService()
      Object.assign(service.state, { channel: CHANNEL, asks: false, processesForMs: 2000, weather })
      const home = join(folder, `home-${lane}`)
      await mkdir(join(home, "bin"), { recursive: true })
      // In place of a browser and a person who allows everything.
      const browser = `#!/bin/sh\nexec ${process.execPath} -e 'fetch(process.argv[1])' "$1"\n`
      await writeFile(join(home, "bin", "xdg-open"), browser, { mode: 0o755 })
      while (left > 0) {
        const title = `Film ${++films}`
        const file = join(folder, `${films}.mp4`)
        await copyFile(film, file)
        // No two are alike, and players pass over what follows the film.
        await appendFile(file, randomBytes(1000))
        for (let deaths = 1 + Math.floor(Math.random() * 3); left > 0 && deaths > 0; deaths--) {
          left--
          const state = await killed(start(service, home, title, file))
          if (!state) {
            left++
            break
          }
          ended.set(state, (ended.get(state) ?? 0) + 1)
        }
        const last = start(service, home, title, file)
        await new Promise((gone) => last.once("exit", gone))
        const found = [...service.videos.values()].filter((video) => video.title === title)
        // An upload whose address nobody heard of leaves an empty one, which the person is told of.
        const sent = found.filter(({ bytes }) => bytes.length > 0)
        const isRight =
          sent.length === 1 &&
          sent[0]!.channel === CHANNEL &&
          sent[0]!.bytes.equals(await readFile(file)) &&
          sent[0]!.playlists.join() === "PL1"
        if (!isRight) wrong++
        const size = found.map(({ id, bytes, size, playlists }) => `${id} ${bytes.length}/${size} ${playlists}`)
        console.log(`${isRight ? "ok  " : "FAIL"} ${title}: ${size.join(", ") || "nothing"}`)
      }
      await service.close()
    }),
  )
  console.log(`\nended by force ${kills} times:`)
  for (const [state, count] of ended) console.log(`    ${String(count).padStart(3)} while ${state}`)
  console.log(`${films - wrong} of ${films} films are on their channel once and whole`)
  await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  process.exit(wrong === 0 ? 0 : 1)
}

function start(service: TestService, home: string, title: string, file: string): ChildProcess {
  service.state.speed = 2e6 * 20 ** Math.random()
  const env = {
    ...{ ...process.env, PELMOR_YOUTUBE_SERVICE: service.base, PATH: `${home}/bin:${process.env.PATH}` },
    ...{ PELMOR_YOUTUBE_CLIENT_ID: "bench", PELMOR_YOUTUBE_CLIENT_SECRET: "bench" },
  }
  return spawn(process.execPath, [import.meta.filename, "app", home, title, file], {
    env,
    stdio: ["ignore", "pipe", process.env.LOUD ? "inherit" : "ignore"],
  })
}

/** Ends the app at some moment of the publish; gives what it was at, or nothing where that was over already. */
async function killed(app: ChildProcess): Promise<string | undefined> {
  let state = "starting"
  const gone = new Promise<void>((resolve) => app.once("exit", () => resolve()))
  const heard = new Promise<void>((resolve) => {
    createInterface({ input: app.stdout! }).on("line", (line) => {
      if (!/^[a-z]+$/.test(line)) return
      state = line
      resolve()
    })
  })
  await Promise.race([heard, gone])
  await Promise.race([sleep(Math.random() * 7000), gone])
  if (app.exitCode !== null) return undefined
  app.kill("SIGKILL")
  await gone
  return state
}

function weather(request: string): Trouble | undefined {
  // Nobody is there to load that page once more.
  if (request.startsWith("GET /o/oauth2/")) return undefined
  const dice = Math.random()
  if (dice < 0.06) return { status: 503 }
  if (dice < 0.08) return { status: 429 }
  if (dice < 0.14) return { cutAfter: Math.floor(Math.random() * FILM_MB * 1e6) }
  return dice < 0.2 ? { isMute: true } : undefined
}
