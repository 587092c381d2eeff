// What a process and all below it do to the machine, as Linux tells.
import { readdir, readFile } from "node:fs/promises"

/** How often each thread of the process and of all below it has gone to sleep so far. */
export async function wakeUps(process: number): Promise<Map<string, number>> {
  const counts = new Map<string, number>()
  for (const thread of await readdir(`/proc/${process}/task`).catch(() => [])) {
    const at = `/proc/${process}/task/${thread}`
    // It may have ended since.
    const [status, children] = await Promise.all([`${at}/status`, `${at}/children`].map(textOf))
    counts.set(thread, Number(/^voluntary_ctxt_switches:\s*(\d+)/m.exec(status!)?.[1] ?? 0))
    for (const child of children!.split(" ").filter(Boolean)) {
      for (const [id, count] of await wakeUps(Number(child))) counts.set(id, count)
    }
  }
  return counts
}

/** The memory that they hold, in bytes; what several share counts once. */
export async function memoryOf(process: number): Promise<number> {
  const held = /^Pss:\s*(\d+)/m.exec(await textOf(`/proc/${process}/smaps_rollup`))?.[1]
  let bytes = Number(held ?? 0) * 1024
  for (const thread of await readdir(`/proc/${process}/task`).catch(() => [])) {
    const children = await textOf(`/proc/${process}/task/${thread}/children`)
    for (const child of children.split(" ").filter(Boolean)) bytes += await memoryOf(Number(child))
  }
  return bytes
}

function textOf(path: string): Promise<string> {
  return readFile(path, "utf8").catch(() => "")
}
