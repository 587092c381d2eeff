import { randomUUID } from "node:crypto"
import { rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { askFfmpeg, ffmpegPath, run } from "../../ffmpeg"

export interface GraphFile {
  /** What hands the graph to ffmpeg. */
  args: string[]
  remove(): Promise<void>
}

/** A filter graph of any length. As an argument, that of a few hundred clips is more than systems pass to a program. */
export async function graphFile(graph: string): Promise<GraphFile> {
  const path = join(tmpdir(), `pelmor-mix-${randomUUID()}.txt`)
  const option = await graphOption()
  await writeFile(path, graph, { mode: 0o600, flag: "wx" })
  return { args: [option, path], remove: () => rm(path, { force: true }) }
}

/** ffmpeg 8, whose libavutil has the number 60, has given the option another name. */
function graphOption(): Promise<string> {
  return askFfmpeg("-version", async () => {
    const { stdout } = await run(ffmpegPath(), ["-version"], { timeoutMs: 20_000 })
    const [, version = 0] = /libavutil +(\d+)/.exec(stdout.toString()) ?? []
    return Number(version) >= 60 ? "-/filter_complex" : "-filter_complex_script"
  })
}
