// What the GPU is at work on. A shader without end holds up all others, whatever film they belong to, and where the page
// waits for its picture, the page as well.

import { bridge } from "../bridge"

const TELL_EVERY_MS = 2000
/** No driver gives up on a shader sooner, and few frames take so long. */
const LONG_MS = 1000
/** By then a busy page has heard that the GPU was lost. */
const HEARD_MS = 5000

interface Run {
  source: string
  since: number
}

/** In the order in which the GPU does them. */
const running: Run[] = []
/** The last one, whose picture the page may be waiting for. */
let copied: Run | undefined
/** Until then the page has heard all that there was. */
let heardAt = 0
let lastLong: Run | undefined
let isTold = false

/** Notes that the GPU has been given a run of a shader, by its source. The page copies its picture at once. */
export function follow(source: string, { queue }: GPUDevice): void {
  endCopy()
  const run = { source, since: performance.now() }
  copied = run
  queueMicrotask(endCopy)
  running.push(run)
  const end = () => {
    running.splice(running.indexOf(run), 1)
    hear(run)
  }
  queue.onSubmittedWorkDone().then(end, end)
  if (!isTold) tell()
}

/** The source of the shader that the GPU was at when it was lost, if it had been at it for long. */
export function heldUpBy(): string | undefined {
  const [first] = running
  if (first && isLong(first)) return first.source
  // With the GPU all runs end, and the page may have begun others before it heard.
  return lastLong && performance.now() - lastLong.since < HEARD_MS ? lastLong.source : undefined
}

function endCopy(): void {
  if (copied && isLong(copied)) hear(copied)
  copied = undefined
}

function hear(run: Run): void {
  const now = performance.now()
  if (isLong(run)) lastLong = { source: run.source, since: now }
  heardAt = now
}

/** Whoever waited behind another one took no time of its own. */
const isLong = ({ since }: Run) => performance.now() - Math.max(since, heardAt) > LONG_MS

/** The main process hears that the work gets on. Without that it starts the graphics anew. */
function tell(): void {
  const [first] = running
  isTold = first !== undefined
  if (!first || !isLong(first)) bridge.invoke("app:shaders-run", isTold).catch(() => {})
  if (isTold) setTimeout(tell, TELL_EVERY_MS)
}
