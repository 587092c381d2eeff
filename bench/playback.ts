// How well films play, export and show their edits: one benchmark after the other, each beside what it is measured by. It
// takes a quarter of an hour, and wants a machine with nothing else to do: `xvfb-run -a node bench/run.mjs playback`, on the
// built app. Names after it run only those.
import { spawn } from "node:child_process"
import { once } from "node:events"

const PARTS: Record<string, string[]> = {
  "seen-and-heard": [],
  render: ["html", "lottie", "graded"],
  drop: [],
  memory: [],
  rest: [],
}

const asked = process.argv.slice(3)
for (const [name, args] of Object.entries(PARTS)) {
  if (asked.length > 0 && !asked.includes(name)) continue
  console.log(`\n${name}`)
  await once(spawn(process.execPath, ["bench/run.mjs", name, ...args], { stdio: "inherit" }), "exit")
}
