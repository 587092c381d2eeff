// `node bench/view.mjs <name>` shows one view of the editor; view.ts tells how.
import { cp } from "node:fs/promises"
import { pathToFileURL } from "node:url"
import { buildBench } from "./build.mjs"

/** Views are looked at while others write: where the main process doesn't build just now, its last build stands in. */
const LAST = "node_modules/.cache/bench-view"

const folder = await buildBench("view").then(
  async (built) => {
    // Another run may be at it, too.
    await cp(built, LAST, { recursive: true }).catch(() => {})
    return built
  },
  () => LAST,
)
await import(pathToFileURL(`${folder}/view.js`).href)
