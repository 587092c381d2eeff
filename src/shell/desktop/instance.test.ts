/*
 * Runs real processes against one shared profile, to see which of them gets the lock and what the
 * running one hears. The launch script is bundled once; launch starts it and reads its output line
 * by line, and race picks the one copy that was not refused. Whatever is started leaves its ending
 * in a shared list that is worked off after each test, since a survivor would hold the lock in the
 * next one.
 */
import { type ChildProcess, spawn } from "node:child_process"
import { once } from "node:events"
import { mkdir, mkdtemp, rm, stat } from "node:fs/promises"
import { join } from "node:path"
import { createInterface } from "node:readline"
import { build } from "esbuild"
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest"

// A launch asks for the lock, tells how that went, and then repeats the arguments that it hears. Its own child stays
// alive, as a browser does when its app is killed.
const LAUNCH = `
import { spawn } from "node:child_process"
import { createInstance } from "./instance"
const [profile, ...args] = process.argv.slice(2)
const instance = createInstance(profile, args)
instance.onSecondLaunch((heard) => console.log(JSON.stringify([heard, process.env.DISPLAY])))
const isRunning = await instance.lock()
console.log(isRunning ? "running " + spawn("sleep", ["60"], { stdio: "ignore" }).pid : "refused")
if (isRunning) setInterval(() => {}, 1000)
`

let folder: string
let profile: string
const ends: (() => void)[] = []

beforeAll(async () => {
  // Inside node_modules, so that the bundle, which leaves packages out, still finds the native one
  // by the usual search upwards.
  folder = await mkdtemp(join(process.cwd(), "node_modules", ".launch-"))
  // Ten times 19 characters is more than a socket's path can hold, so the tests pass only by way
  // of the short link.
  profile = join(folder, "a profile far down ".repeat(10), "ü")
  await mkdir(profile, { recursive: true })
  await build({
    stdin: { contents: LAUNCH, resolveDir: import.meta.dirname, loader: "ts" },
    outfile: join(folder, "launch.mjs"),
    bundle: true,
    platform: "node",
    format: "esm",
    packages: "external",
  })
})
afterEach(() => {
  vi.unstubAllEnvs()
  for (const end of ends.splice(0)) end()
})
afterAll(() => rm(folder, { recursive: true }))

interface Launch {
  process: ChildProcess
  says(): Promise<string>
}

function launch(...args: string[]): Launch {
  const child = spawn(process.execPath, [join(folder, "launch.mjs"), profile, ...args], {
    stdio: ["ignore", "pipe", "inherit"],
  })
  ends.push(() => child.kill("SIGKILL"))
  // One iterator for the whole life of the process: the first line is the answer about the lock,
  // later ones are arguments heard.
  const lines = createInterface(child.stdout!)[Symbol.asyncIterator]()
  return { process: child, says: async () => (await lines.next()).value }
}

/** Starts many at once and gives the one that runs; its child is ended with the test. */
async function race(count: number): Promise<Launch> {
  const launches = Array.from({ length: count }, () => launch())
  const answers = await Promise.all(launches.map((one) => one.says()))
  const running = launches.filter((_, i) => answers[i] !== "refused")
  expect(running).toHaveLength(1)
  const itsChild = Number(answers.find((answer) => answer !== "refused")!.split(" ")[1])
  // Killing the launch leaves its sleep alive, so that one is ended by its own id, taken from
  // "running 1234".
  ends.push(() => process.kill(itsChild))
  return running[0]!
}

test("of many launches at once one runs, and the next do as soon as it is killed", async () => {
  // From the second round on, children of killed copies are still alive, which shows that they
  // don't keep the lock.
  for (let round = 0; round < 5; round++) {
    const { process: running } = await race(16)
    running.kill("SIGKILL")
    await once(running, "exit")
  }
})

test("the running copy hears the arguments of a refused launch, and on which display its user is", async () => {
  vi.stubEnv("DISPLAY", undefined)
  const running = await race(1)
  vi.stubEnv("DISPLAY", ":7")
  // A line break, quotes and an empty argument must all arrive as they were.
  const later = launch("--open", "a 'file'\n.mp4", "")
  expect(await later.says()).toBe("refused")
  expect(JSON.parse(await running.says())).toEqual([["--open", "a 'file'\n.mp4", ""], ":7"])
  expect((await stat(join(profile, "instance"))).mode & 0o777).toBe(0o700)
})
