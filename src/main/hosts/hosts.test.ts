/*
 * Puts the same jobs to a Host that runs them in a thread and to one that runs them in a process,
 * and expects the same answers, progress, failures and endings from both. The job scripts are
 * built once for all tests and removed at the end. The tests after the shared block cover what
 * concerns one kind: a full heap for the thread, idling and the death of the app for the process.
 */
import { spawn } from "node:child_process"
import { once } from "node:events"
import { pathToFileURL } from "node:url"
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from "vitest"
import { Host, type HostOptions, type Listener } from "./host"
import { runProcess } from "./run-process"
import { runThread } from "./run-thread"
import { buildScripts } from "./test-build"
import type { TestWork } from "./test-work"
import type { Report } from "./work"

let scripts: Awaited<ReturnType<typeof buildScripts>>
beforeAll(async () => {
  scripts = await buildScripts({ work: "src/main/hosts/test-work.ts", app: "src/main/hosts/test-app.ts" })
})
afterAll(() => scripts.remove())

const limits = { resourceLimits: { maxOldGenerationSizeMb: 64 } }
/**
 * These are functions because `scripts` is still unset when this object is made; the paths are
 * looked up when a host starts its work.
 */
const starts = {
  thread: (listener: Listener) => runThread(pathToFileURL(scripts.path("work")), listener, limits),
  process: (listener: Listener) => runProcess(scripts.path("work"), listener),
}

describe.each(["thread", "process"] as const)("a %s", (kind) => {
  const open = (options: Partial<HostOptions> = {}) => {
    const host = new Host<TestWork>({ name: "The host", start: starts[kind], ...options })
    // Registered here, so the host is stopped even when an expectation fails halfway.
    onTestFinished(() => host.stop())
    return host
  }

  test("answers, tells how far it is, and passes failures on with their code", async () => {
    const host = open()
    const told: Report[] = []
    // These values and their sum of 6.5 are exact in 32-bit floats, so no tolerance is needed.
    const samples = new Float32Array([1, 2, 3.5])
    expect(await host.call("sum", { samples }, { tell: (report) => told.push(report) })).toMatchObject({ sum: 6.5 })
    expect(told).toEqual([{ stage: "adding", done: 3, total: 3 }])
    const refused = { code: "invalid-input", message: "Nothing to add." }
    await expect(host.call("refuse", undefined)).rejects.toMatchObject(refused)
  })

  test("that crashes or is canceled fails what was asked of it, and the next job starts another", async () => {
    const host = open()
    const crash = host.call("crash", undefined)
    // A pause of a minute can't finish before the crash, so its failure comes from sharing the
    // host.
    const beside = host.call("pause", { ms: 60_000, times: 1 })
    await expect(crash).rejects.toThrow("The host exited (9)")
    await expect(beside).rejects.toThrow("The host exited (9)")
    const cancel = new AbortController()
    // Canceling on the first report makes sure that the job is already running by then.
    const tell = () => cancel.abort()
    await expect(host.call("spin", undefined, { tell, signal: cancel.signal })).rejects.toMatchObject({
      code: "canceled",
    })
    // The one that was ended is still on its way out.
    expect(await host.call("sum", { samples: new Float32Array([1]) })).toMatchObject({ sum: 1 })
  })

  test("that hangs is ended, however long one that still tells something takes", async () => {
    const host = open({ silentMs: 1500 })
    // Five pauses of 500 ms take 2500 ms, longer than `silentMs`, and still pass: the limit is on
    // silence, not on the whole job.
    await host.call("pause", { ms: 500, times: 5 })
    // 1500 ms is 0.025 minutes, which the message gives as 0.
    await expect(host.call("spin", undefined)).rejects.toThrow("The host reported nothing for 0 minutes")
  })
})

test("a thread that fills its memory ends with the reason, and nothing else does", async () => {
  const host = new Host<TestWork>({ name: "The host", start: starts.thread })
  await expect(host.call("fill", undefined)).rejects.toThrow(/^The host exited \(.*memory/)
})

test("a process gives its memory back when it has had nothing to do for a while", async () => {
  const host = new Host<TestWork>({ name: "The host", start: starts.process, idleMs: 100 })
  const { pid } = await host.call("sum", { samples: new Float32Array() })
  // Signal 0 sends nothing and only asks whether the process exists; ESRCH means that it is gone.
  await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow("ESRCH"))
})

test("a process that is deep in its work ends with an app that was killed", async () => {
  const app = spawn(process.execPath, [scripts.path("app")], { stdio: ["ignore", "pipe", "inherit"] })
  // The app prints the stage that the job reports, here the id of the host's process, so the job
  // is under way once it arrives.
  const [pid] = await once(app.stdout.setEncoding("utf8"), "data")
  expect(process.kill(Number(pid), 0)).toBe(true)
  // SIGKILL can't be caught, so the app has no chance to stop its host.
  app.kill("SIGKILL")
  await vi.waitFor(() => expect(() => process.kill(Number(pid), 0)).toThrow("ESRCH"))
})
