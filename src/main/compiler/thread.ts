import type { ChildProcess } from "node:child_process"
import { subscribe } from "node:diagnostics_channel"
import { setFlagsFromString } from "node:v8"
import { runInNewContext } from "node:vm"
import { workerData } from "node:worker_threads"
import { type PlanJob, planEdits } from "../edit/plan-edits"
import { serializeElements } from "../edit/read-source"
import { serve } from "../processes/serve"
import { type BundleJob, bundle } from "./bundle"
import { changedFiles, type DigestJob } from "./changed-files"
import { plan } from "./plan"

// The bundler's own process would else look for garbage several times in each bundle.
process.env.GOGC ??= "300"

// The library starts that process by itself and doesn't name it.
const bundler = workerData as Int32Array
subscribe("child_process", (started) => {
  const { process: child } = started as { process: StartingProcess }
  // It would ask each second whether we are still there, which wakes the processor 25 times. The end of its pipe tells it
  // as well, though it takes that for a fault of its own and would print it to the terminal.
  const { spawn } = child
  child.spawn = (options) => {
    const args = options.args.filter((arg) => arg !== "--ping")
    return spawn.call(child, { ...options, args, stdio: ["pipe", "pipe", "ignore"] })
  }
  child.once("spawn", () => Atomics.store(bundler, 0, child.pid!))
  child.once("exit", () => Atomics.compareExchange(bundler, 0, child.pid!, 0))
})

// What a job leaves behind goes at its end, in no time. In the middle of the next one, whose syntax tree has to stay, the
// same takes longer than the job. Whoever shows a build asks at once whether its files are still the same, so none waits.
setFlagsFromString("--expose-gc")
const sweep = runInNewContext("gc") as (what: { type: "minor" }) => void
const sweepLater = () => setImmediate(sweep, { type: "minor" })

/** It has been made, and is told next what it shall run. */
type StartingProcess = ChildProcess & { spawn(options: { args: string[]; stdio: unknown }): unknown }

const work = {
  bundle: (job: BundleJob) => bundle(job).catch(end),
  plan: (job: PlanJob) => plan(job, (job) => planEdits(job).finally(sweepLater)),
  serialize: ({ dir, sources }: SerializeJob) => serializeElements(dir, sources),
  changed: (job: DigestJob) => {
    sweepLater()
    return changedFiles(job)
  },
}

/** The bundler's own process is gone, and this thread can't start another: it ends as well, and is replaced. */
function end(error: unknown): Promise<never> {
  queueMicrotask(() => {
    throw error
  })
  return new Promise(() => {})
}

export interface SerializeJob {
  dir: string
  sources: string[]
}

export type CompilerWork = typeof work

serve(work)
