// What a hundred agents who connect at once cost an export that is running: its frames a second while they come, list
// the tools and call one, and while nobody does, in turns. `node build.mjs` first.
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import type { Client } from "@modelcontextprotocol/sdk/client/index.js"
import { startApp } from "./apps/running-app"

const SESSIONS = 100
const TURNS = 8
/**
 * The export has to outlast all turns, at least 8 × 2 × 5 = 80 s. It is never run to its end, but
 * canceled after the last turn.
 */
const TURN_MS = 5000

const film = `export default () => (
  <stage id="stage">
    <scene id="main" width={1920} height={1080} fill="#123" active>
      {Array.from({ length: 40 }, (_, i) => (
        <rect x={i * 40} y={i * 20} width={300} height={200} fill={\`hsl(\${i * 9}, 70%, 50%)\`} end={3600} />
      ))}
    </scene>
  </stage>
)
`

const { client, connect, home, stop } = await startApp("--hidden")
const dir = join(home, "film")
const opened = await client.callTool({ name: "open", arguments: { dir } })
const { id: projectId } = opened.structuredContent as { id: string }
await writeFile(join(dir, "index.tsx"), film)

/**
 * Set by each progress message of the export and read by the turns, which only look at how far it
 * has grown.
 */
let frames = 0
const canceled = new AbortController()
const exporting = client.callTool({ name: "export", arguments: { projectId, id: "main" } }, undefined, {
  signal: canceled.signal,
  timeout: 3_600_000,
  onprogress: ({ message }) => {
    // "frame 120" at the start of a message gives 120; a message without it, or none, gives 0.
    frames = Number(/^frame (\d+)/.exec(message ?? "")?.[1] ?? 0)
  },
})
// The call runs on beside the turns and is awaited only at the end. Without a handler from the
// start, a failure in between would be an unhandled rejection, which ends the process.
exporting.catch(() => {})
// The export's slow beginning stays out of the first turn.
while (frames < 60) await sleep(100)

const waits: number[] = []
async function agent(): Promise<Client> {
  const start = performance.now()
  const client = await connect()
  await client.listTools()
  // Taken before the call below, which is load for the app but no part of the wait.
  waits.push(performance.now() - start)
  await client.callTool({ name: "projects" })
  return client
}

const rates = { alone: [] as number[], beside: [] as number[] }
for (let turn = 0; turn < TURNS; turn++) {
  for (const way of ["alone", "beside"] as const) {
    const [before, start] = [frames, performance.now()]
    // Not awaited here, so that the agents come during the sleep. The rate is taken over the time
    // that really passed: 240 frames more in 5 s are 48 a second.
    const agents = way === "beside" ? Promise.all(Array.from({ length: SESSIONS }, agent)) : Promise.resolve([])
    await sleep(TURN_MS)
    rates[way].push((frames - before) / ((performance.now() - start) / 1000))
    // Sessions are closed after the rate is taken and before the next way begins, so that "alone"
    // starts without agents of an earlier turn.
    for (const client of await agents) await client.close()
  }
}
canceled.abort()
await exporting.catch(() => {})
await stop()

const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length
const [alone, beside] = [mean(rates.alone), mean(rates.beside)]
console.log(
  `${alone.toFixed(1)} frames/s alone, ${beside.toFixed(1)} in the ${TURN_MS / 1000} s in which 100 agents come`,
)
console.log(`${Math.round((100 * beside) / alone)} %`)
console.log(`an agent waits ${mean(waits).toFixed(0)} ms for its session and the list of tools`)
