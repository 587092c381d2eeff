// Passes over pixels are written for the processor's vector unit, which script can't use. This turns each into a module
// that pages and the main process load at once.
import { readFile, writeFile } from "node:fs/promises"
import { basename } from "node:path"
import { pathToFileURL } from "node:url"
import openAssembler from "wabt"

export const PASSES = [
  "src/renderer/host/media/exact/pixels/decoded-pixels.wat",
  "src/runtime/grade/colour-table.wat",
  "src/shared/export/planar.wat",
]

export const moduleOf = (source) => source.replace(".wat", "-pass.ts")

export async function assembled(source) {
  const { parseWat } = await openAssembler()
  const { buffer } = parseWat(source, await readFile(source, "utf8"), { simd: true }).toBinary({})
  const lines = Buffer.from(buffer)
    .toString("base64")
    .match(/.{1,110}/g)
  return `// Assembled from \`${basename(source)}\` by \`node scripts/assemble.mjs\`.
export const PASS = \`
${lines.join("\n")}\`
`
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  for (const source of PASSES) await writeFile(moduleOf(source), await assembled(source))
}
