import type { ChildProcess } from "node:child_process"
import { subscribe } from "node:diagnostics_channel"
import { parentPort } from "node:worker_threads"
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

parentPort!.on("message", async ({ job, reply }: ThreadCall) => {
  reply.postMessage("digests" in job ? changedFiles(job) : await bundle(job))
})
