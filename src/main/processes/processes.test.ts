import { spawn } from "node:child_process"
import { once } from "node:events"
import { pathToFileURL } from "node:url"
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from "vitest"
import { runProcess } from "./run-process"
import { runThread } from "./run-thread"
import { buildScripts } from "./test-build"
import type { TestWork } from "./test-work"
import type { Report } from "./work"
import { type Listener, type ProcessOptions, WorkProcess } from "./work-process"

let scripts: Awaited<ReturnType<typeof buildScripts>>
beforeAll(async () => {
  scripts = await buildScripts({ work: "src/main/processes/test-work.ts", app: "src/main/processes/test-app.ts" })
})
afterAll(() => scripts.remove())

const limits = { resourceLimits: { maxOldGenerationSizeMb: 64 } }
const starts = {
  thread: (listener: Listener) => runThread(pathToFileURL(scripts.path("work")), listener, limits),
  process: (listener: Listener) => runProcess(scripts.path("work"), listener),
}

describe.each(["thread", "process"] as const)("a %s", (kind) => {
  const open = (options: Partial<ProcessOptions> = {}) => {
    const work = new WorkProcess<TestWork>({ name: "The work", start: starts[kind], ...options })
    onTestFinished(() => work.stop())
    return work
  }

  test("answers, tells how far it is, and passes failures on with their code", async () => {
    const work = open()
    const told: Report[] = []
    const samples = new Float32Array([1, 2, 3.5])
    expect(await work.call("sum", { samples }, { tell: (report) => told.push(report) })).toMatchObject({ sum: 6.5 })
    expect(told).toEqual([{ stage: "adding", done: 3, total: 3 }])
    const refused = { code: "invalid-input", message: "Nothing to add." }
    await expect(work.call("refuse", undefined)).rejects.toMatchObject(refused)
  })

  test("that crashes or is canceled fails what was asked of it, and the next job starts another", async () => {
    const work = open()
    const crash = work.call("crash", undefined)
    const beside = work.call("pause", { ms: 60_000, times: 1 })
    await expect(crash).rejects.toThrow("The work exited (9)")
    await expect(beside).rejects.toThrow("The work exited (9)")
    const cancel = new AbortController()
    const tell = () => cancel.abort()
    await expect(work.call("spin", undefined, { tell, signal: cancel.signal })).rejects.toMatchObject({
      code: "canceled",
    })
    // The one that was ended is still on its way out.
    expect(await work.call("sum", { samples: new Float32Array([1]) })).toMatchObject({ sum: 1 })
  })

  test("that hangs is ended, however long one that still tells something takes", async () => {
    const work = open({ silentMs: 1500 })
    await work.call("pause", { ms: 500, times: 5 })
    await expect(work.call("spin", undefined)).rejects.toThrow("The work reported nothing for 0 minutes")
  })
})

test("a thread that fills its memory ends with the reason, and nothing else does", async () => {
  const work = new WorkProcess<TestWork>({ name: "The work", start: starts.thread })
  await expect(work.call("fill", undefined)).rejects.toThrow(/^The work exited \(.*memory/)
})

test("a process gives its memory back when it has had nothing to do for a while", async () => {
  const work = new WorkProcess<TestWork>({ name: "The work", start: starts.process, idleMs: 100 })
  const { pid } = await work.call("sum", { samples: new Float32Array() })
  await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow("ESRCH"))
})

test("a process that is deep in its work ends with an app that was killed", async () => {
  const app = spawn(process.execPath, [scripts.path("app")], { stdio: ["ignore", "pipe", "inherit"] })
  const [pid] = await once(app.stdout.setEncoding("utf8"), "data")
  expect(process.kill(Number(pid), 0)).toBe(true)
  app.kill("SIGKILL")
  await vi.waitFor(() => expect(() => process.kill(Number(pid), 0)).toThrow("ESRCH"))
})
