// Shows one view of the editor by itself: `node bench/view.mjs controls/icons --size 900x600 --scale 2 --shot /tmp/x.png`
// With `--do "click 40 20; wait 0.5; press ArrowDown; type Hello; drag 40 20 90 20"` a hand is at work before the picture.
import { parseArgs } from "node:util"
import type { KeyInput } from "puppeteer-core"
import { listViews, openView } from "../src/renderer/test-view/open-view"

const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: {
    size: { type: "string", default: "1200x800" },
    scale: { type: "string", default: "1" },
    shot: { type: "string" },
    do: { type: "string", default: "" },
  },
})
const [name] = positionals
// Without a name, the names to choose from are printed.
if (!name) {
  console.log((await listViews()).join("\n"))
  process.exit()
}
const [width, height] = values.size.split("x").map(Number)
/**
 * The window is on show only if no picture is asked for.
 */
const view = await openView(name, { width, height, scale: Number(values.scale), isVisible: !values.shot })
// Steps run strictly in turn. Without "--do" there is a single empty step, which does nothing.
for (const step of values.do.split(";")) await act(step.trim())
if (values.shot) await view.page.screenshot({ path: values.shot as `${string}.png` })
else {
  // Somebody is looking at the view, so it stays until the page is closed or the whole browser is
  // gone, whichever comes first.
  await new Promise((closed) => {
    view.page.once("close", closed)
    view.page.browser().once("disconnected", closed)
  })
}
await view.close()
process.exit()

async function act(step: string): Promise<void> {
  const { mouse, keyboard } = view.page
  const [name, ...words] = step.split(" ")
  // Missing numbers become 0. Words such as "Hello" become NaN, which does no harm, as steps with
  // text don't use the numbers.
  const [x = 0, y = 0, toX = 0, toY = 0] = words.map(Number)
  if (name === "move") await mouse.move(x, y, { steps: 4 })
  else if (name === "click") await mouse.click(x, y, { button: words[2] === "right" ? "right" : "left" })
  else if (name === "wait") await new Promise((passed) => setTimeout(passed, x * 1000))
  else if (name === "type") await keyboard.type(words.join(" "))
  else if (name === "press") await press(words[0]!)
  else if (name === "drag") {
    await mouse.move(x, y)
    await mouse.down()
    // Moves in between, with the button held, let the page see a drag and not a jump.
    await mouse.move(toX, toY, { steps: 8 })
    await mouse.up()
  } else if (name) throw new Error(`There is no step "${name}".`)
}

/** Keys such as "Control+Shift+Z". */
async function press(keys: string): Promise<void> {
  const names = keys.split("+") as KeyInput[]
  for (const name of names) await view.page.keyboard.down(name)
  // Let go in reverse: for "Control+Shift+Z" first Z, then Shift, then Control, so the modifiers
  // are held for as long as the key is.
  for (const name of names.reverse()) await view.page.keyboard.up(name)
}
