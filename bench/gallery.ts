// Writes the pictures of the drawing gallery: `node bench/run.mjs gallery [room] [--references]`.
import { mkdir, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { openGallery, referenceFile } from "../src/renderer/gallery/test-drawing-page"

/**
 * The first three words are node, the runner and `gallery` itself.
 */
const words = process.argv.slice(3)
const room = words.find((word) => !word.startsWith("--"))
const out = join(tmpdir(), "pelmor-gallery")

const gallery = await openGallery()
const write = async (path: string, address: string) => {
  await mkdir(dirname(path), { recursive: true })
  // The picture arrives as a data URL, and its base64 begins behind the first comma.
  await writeFile(path, Buffer.from(address.slice(address.indexOf(",") + 1), "base64"))
  console.log(path)
}
// With `--references` a room on the command line has no effect: the references of all rooms are
// written, each to the path that referenceFile() gives, not to the temporary folder.
if (words.includes("--references")) {
  for (const { room, name } of await gallery.ask("references")) {
    await write(referenceFile(room, name), await gallery.ask("reference", room, name))
  }
} else {
  // Each room gives one sheet, and beside it a folder with its single pictures.
  for (const each of room ? [room] : await gallery.ask("rooms")) {
    await write(join(out, `${each}.png`), await gallery.ask("sheet", each))
    for (const name of await gallery.ask("names", each)) {
      await write(join(out, each, `${name}.png`), await gallery.ask("picture", each, name))
    }
  }
}
await gallery.close()
