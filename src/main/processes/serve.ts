import { writeFileSync } from "node:fs"
import { constants, setPriority } from "node:os"
import { parentPort, Worker } from "node:worker_threads"
import { Failure } from "../../shared/failure"
import type { Reply, Request, Work } from "./work"

/** Does the work that the app sends to this thread or child process. */
export function serve(work: Work): void {
  const post = parentPort ? (reply: Reply) => parentPort!.postMessage(reply) : (reply: Reply) => process.send!(reply)
  const answer = async ({ requestId, type, job }: Request) => {
    try {
      if (!Object.hasOwn(work, type)) throw new Error(`Unknown request type: ${type}`)
      const answer = await work[type]!(job as never, (report) => post({ requestId, type: "progress", report }))
      post({ requestId, type: "result", answer })
    } catch (error) {
      const { message } = error instanceof Error ? error : { message: String(error) }
      const { code, data } = error instanceof Failure ? error : {}
      post({ requestId, type: "error", message, code, data })
    }
  }
  if (parentPort) parentPort.on("message", answer)
  else {
    giveWay()
    // A thread of its own hears the app end while this one is deep in a model.
    new Worker(new URL("lifeline.js", import.meta.url)).unref()
    process.on("message", answer)
  }
}

/** The window comes first, and a system that runs out of memory ends this process and not the app. */
function giveWay(): void {
  try {
    setPriority(constants.priority.PRIORITY_BELOW_NORMAL)
    if (process.platform === "linux") writeFileSync("/proc/self/oom_score_adj", "1000")
  } catch {
    // Some systems allow neither.
  }
}
