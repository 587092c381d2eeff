import type { EditPlan, PlanJob } from "../edit/plan-edits"
import type { ElementText } from "../edit/read-source"
import { log } from "../log/log"
import { isBuilt, runThread } from "../processes/run-thread"
import { type Listener, ProcessEnded, type Running, WorkProcess } from "../processes/work-process"
import type { Bundle, BundleJob } from "./bundle"
import type { DigestJob } from "./changed-files"
import type { CompilerWork, SerializeJob } from "./thread"

// Reading source takes the processor for hundreds of milliseconds at a time, so all that compiles and edits it has a
// thread of its own, which starts with the first compile. Whoever looks through all files of a project does so there,
// too: a thread that may wait for the disk reads them in a fifth of the time.

/** The syntax tree of a long film fits, and is gone before anything is swept: that would take half of the time. */
const YOUNG_MB = 384

const compiler = new WorkProcess<CompilerWork>({ name: "The compiler", start })
let inPlace: Promise<typeof import("./bundle")> | undefined

/** Makes the first compile as quick as all others: whoever sees the projects will open one. */
export function warmCompiler(): void {
  if (isBuilt) compiler.warm()
}

export async function bundleInThread(job: BundleJob): Promise<Bundle> {
  if (isBuilt) return again(() => compiler.call("bundle", job))
  inPlace ??= import("./bundle")
  return (await inPlace).bundle(job)
}

/** Tests end with this what they have compiled in place; a thread's bundler ends with the app. */
export async function endInPlace(): Promise<void> {
  await (await inPlace)?.endProjects()
}

export async function planInThread(job: PlanJob): Promise<EditPlan> {
  return isBuilt ? again(() => compiler.call("plan", job)) : (await import("./plan")).plan(job)
}

/** The source text of each element. */
export async function serializeInThread(job: SerializeJob): Promise<ElementText[]> {
  if (isBuilt) return again(() => compiler.call("serialize", job))
  return (await import("../edit/read-source")).serializeElements(job.dir, job.sources)
}

export async function changedInThread(job: DigestJob): Promise<string[]> {
  return isBuilt ? again(() => compiler.call("changed", job)) : (await import("./changed-files")).changedFiles(job)
}

/** A thread that ends while it works, for want of memory or of the bundler's own process, is replaced once. */
async function again<Answer>(call: () => Promise<Answer>): Promise<Answer> {
  try {
    return await call().catch((error) => {
      if (!(error instanceof ProcessEnded)) throw error
      log("error", `[compile] ${error.message}`)
      return call()
    })
  } catch (error) {
    if (!(error instanceof ProcessEnded)) throw error
    throw new Error("The compiler ended while it worked. Save a file to compile again.")
  }
}

function start(listener: Listener): Running {
  const bundler = new Int32Array(new SharedArrayBuffer(4))
  // Left alone in the middle of a bundle, the bundler's own process would print a crash to the terminal.
  const endBundler = () => {
    try {
      if (bundler[0]) process.kill(bundler[0], "SIGKILL")
    } catch {
      // It has ended by itself.
    }
  }
  process.on("exit", endBundler)
  const ended = (how: string) => {
    process.off("exit", endBundler)
    listener.ended(how)
  }
  const limits = { maxYoungGenerationSizeMb: YOUNG_MB }
  const script = new URL("compiler-thread.js", import.meta.url)
  return runThread(script, { ...listener, ended }, { resourceLimits: limits, workerData: bundler })
}
