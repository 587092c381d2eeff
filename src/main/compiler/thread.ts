import type { ChildProcess } from "node:child_process"
import { subscribe } from "node:diagnostics_channel"
import { setFlagsFromString } from "node:v8"
import { runInNewContext } from "node:vm"
import { parentPort } from "node:worker_threads"
import { planEdits } from "../edit/plan-edits"
import { bundle } from "./bundle"
import { changedFiles } from "./changed-files"
import type { ThreadCall } from "./thread-calls"

// The bundler's own process would else look for garbage several times in each bundle.
process.env.GOGC ??= "300"

// The library starts that process by itself and doesn't name it.
subscribe("child_process", (started) => {
  const { process: bundler } = started as { process: ChildProcess }
  bundler.once("spawn", () => parentPort!.postMessage(bundler.pid))
  bundler.once("exit", () => parentPort!.postMessage(undefined))
})

// What a job leaves behind goes at its end, in no time. In the middle of the next one, whose syntax tree has to stay, the
// same takes longer than the job.
setFlagsFromString("--expose-gc")
const sweep = runInNewContext("gc") as (what: { type: "minor" }) => void

parentPort!.on("message", async ({ job, reply }: ThreadCall) => {
  if ("entry" in job) {
    // Whoever shows the build asks at once whether its files are still the same.
    reply.postMessage(await bundle(job))
    return
  }
  reply.postMessage("edits" in job ? await planEdits(job) : changedFiles(job))
  sweep({ type: "minor" })
})
