import { parentPort } from "node:worker_threads"
import { bundle } from "./bundle"
import { changedFiles } from "./changed-files"
import type { ThreadCall } from "./thread-calls"

parentPort!.on("message", async ({ job, reply }: ThreadCall) => {
  reply.postMessage("digests" in job ? changedFiles(job) : await bundle(job))
})
