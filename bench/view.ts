// Shows one view of the editor by itself: `node bench/view.mjs controls/buttons --size 900x600 --scale 2 --shot /tmp/x.png`
import { parseArgs } from "node:util"
import { listViews, openView } from "../src/renderer/editor/window/views/open-view"

const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: {
    size: { type: "string", default: "1200x800" },
    scale: { type: "string", default: "1" },
    shot: { type: "string" },
  },
})
const [name] = positionals
if (!name) {
  console.log((await listViews()).join("\n"))
  process.exit()
}
const [width, height] = values.size.split("x").map(Number)
const view = await openView(name, { width, height, scale: Number(values.scale), isVisible: !values.shot })
if (values.shot) await view.page.screenshot({ path: values.shot as `${string}.png` })
else await new Promise((closed) => view.page.once("close", closed))
await view.close()
process.exit()
