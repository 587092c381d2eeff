import { parentPort } from "node:worker_threads"
import { bundle } from "./bundle"
import type { ThreadCall } from "./thread-calls"

parentPort!.on("message", async ({ job, reply }: ThreadCall) => reply.postMessage(await bundle(job)))
