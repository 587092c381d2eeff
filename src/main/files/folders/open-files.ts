import { readdir, readFile, readlink } from "node:fs/promises"

const FOR_WRITING = 0o3
const LOOKED_AT_ONCE = 16

/** The system tells nobody of other people's programs. */
const untold =
  <Value>(value: Value) =>
  () =>
    value

/**
 * The files below a folder that some program has open to write into them, by their real paths. Only Linux tells; Windows
 * lets nobody replace such a file.
 */
export async function filesBeingWritten(folder: string): Promise<Set<string>> {
  const written = new Set<string>()
  const programs = (await readdir("/proc").catch(untold([]))).filter((name) => /^\d+$/.test(name))
  const look = async (program: string) => {
    const handles = await readdir(`/proc/${program}/fd`).catch(untold([]))
    for (const handle of handles) {
      const path = await readlink(`/proc/${program}/fd/${handle}`).catch(untold(""))
      if (!path.startsWith(`${folder}/`)) continue
      const facts = await readFile(`/proc/${program}/fdinfo/${handle}`, "utf8").catch(untold(""))
      const flags = Number.parseInt(/^flags:\s*(\d+)/m.exec(facts)?.[1] ?? "0", 8)
      if (flags & FOR_WRITING) written.add(path)
    }
  }
  for (let at = 0; at < programs.length; at += LOOKED_AT_ONCE) {
    await Promise.all(programs.slice(at, at + LOOKED_AT_ONCE).map(look))
  }
  return written
}
