// All that people wait for, each beside its reference from the same run: `node bench/run.mjs waits [name …]`, on the built
// app and a quiet machine.

import { needDisplay } from "../src/shell/loopback/test-browser"
import { atRest } from "./waits/at-rest"
import { dissolve } from "./waits/dissolve"
import { exportClip } from "./waits/export-clip"
import { firstLook } from "./waits/first-look"
import { firstPlay } from "./waits/first-play"
import { importClips } from "./waits/import-clips"
import { longFilm } from "./waits/long-film"
import { speech } from "./waits/speech"
import { start } from "./waits/start"
import type { Wait } from "./waits/wait"

const ROWS: Record<string, () => Promise<Wait | Wait[]>> = {
  // Before any other export of the run.
  "export-clip": exportClip,
  "at-rest": atRest,
  dissolve,
  "first-look": firstLook,
  "first-play": firstPlay,
  "import-clips": importClips,
  "long-film": longFilm,
  speech,
  start,
}

const names = process.argv.slice(3)
const unknown = names.filter((name) => !(name in ROWS))
if (unknown.length > 0) throw new Error(`No ${unknown.join(", ")} here, only ${Object.keys(ROWS).join(", ")}.`)
// Most of them need one, and not at first.
if (names.length === 0) needDisplay()

// The app says a lot about what it does.
const print = console.log
console.log = console.warn = () => {}

for (const name of names.length > 0 ? names : Object.keys(ROWS)) {
  for (const { what, reference, measured, asked } of [await ROWS[name]!()].flat()) {
    print(`${what}: ${measured}; beside it ${reference}; asked ${asked}`)
  }
}
process.exit()
