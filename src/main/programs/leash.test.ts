/*
 * Checks on real processes that a leash ends what carries its mark and leaves the rest alone.
 * Shells get a leash's `env`, print a pid or a word once they run, and are looked up with `ps`
 * after the leash lets go. The last test kills a whole app, so a script for it is built
 * beforehand.
 */
import { spawn, spawnSync } from "node:child_process"
import { once } from "node:events"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { buildScripts } from "../processes/test-build"
import { Leash } from "./leash"

let scripts: Awaited<ReturnType<typeof buildScripts>>
beforeAll(async () => {
  scripts = await buildScripts({ app: "src/main/programs/test-leash-app.ts" })
})
afterAll(() => scripts.remove())

/** It cuts its ties: its parent ends at once, and it leads a session of its own. */
const HIDE = "setsid sh -c 'sleep 1000 & echo $!' &"
/**
 * A pid that is gone gives empty output, which has no first character to match, so it counts as
 * ended just like a zombie.
 */
const isRunning = (pid: number) => /^[^Z]/.test(spawnSync("ps", ["-o", "stat=", "-p", `${pid}`]).stdout.toString())

test("what a program started ends with it, wherever it hid, and nothing else does", async () => {
  const [leash, other] = [new Leash(), new Leash()]
  const start = async (env: NodeJS.ProcessEnv) => {
    const shell = spawn("sh", ["-c", HIDE], { env: { ...process.env, ...env }, stdio: ["ignore", "pipe", "ignore"] })
    const [pid] = await once(shell.stdout, "data")
    return Number(pid)
  }
  // Both environments hold the same variable with a different UUID, so only its value tells them
  // apart.
  const [held, free] = [await start(leash.env), await start(other.env)]
  expect([isRunning(held), isRunning(free)]).toEqual([true, true])
  await leash.release()
  expect([isRunning(held), isRunning(free)]).toEqual([false, true])
  await other.release()
  expect(isRunning(free)).toBe(false)
})

test("a program may tidy up first, and one that doesn't end is ended", async () => {
  const leash = new Leash()
  const tidies = `trap 'echo tidy; exit' TERM; echo ready; while :; do sleep 0.1; done`
  // Ignoring TERM, this one lasts until the holder turns to KILL, after ten rounds of 0.2 seconds.
  const stays = `trap '' TERM; echo ready; while :; do sleep 0.1; done`
  const shells = [tidies, stays].map((lines) =>
    spawn("sh", ["-c", lines], { env: { ...process.env, ...leash.env }, stdio: ["ignore", "pipe", "ignore"] }),
  )
  const said = ["", ""]
  for (const [index, { stdout }] of shells.entries()) {
    stdout.on("data", (text) => {
      said[index] += text
    })
  }
  // A TERM that came before the traps are set would end both shells at once.
  await vi.waitFor(() => expect(said).toEqual(["ready\n", "ready\n"]))
  await leash.release()
  expect(shells.map(({ pid }) => isRunning(pid!))).toEqual([false, false])
  await vi.waitFor(() => expect(said).toEqual(["ready\ntidy\n", "ready\n"]))
})

test("it ends with an app that is killed", async () => {
  const app = spawn(process.execPath, [scripts.path("app"), HIDE], { stdio: ["ignore", "pipe", "inherit"] })
  const [said] = await once(app.stdout, "data")
  const pid = Number(said)
  expect(isRunning(pid)).toBe(true)
  // SIGKILL leaves the app no time to call `release`; the system closes its pipe, and that alone
  // sets the holder going.
  app.kill("SIGKILL")
  await vi.waitFor(() => expect(isRunning(pid)).toBe(false))
})
