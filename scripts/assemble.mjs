// Turns the passes over pixels that are written for the processor's vector unit into modules that pages load at once.
import { readFile, writeFile } from "node:fs/promises"
import { pathToFileURL } from "node:url"
import openAssembler from "wabt"

const SOURCE = "src/runtime/grade/colour-table.wat"
const MODULE = "src/runtime/grade/colour-table-pass.ts"

export async function assembled() {
  const { parseWat } = await openAssembler()
  const { buffer } = parseWat(SOURCE, await readFile(SOURCE, "utf8"), { simd: true }).toBinary({})
  const lines = Buffer.from(buffer)
    .toString("base64")
    .match(/.{1,110}/g)
  return `// Assembled from \`colour-table.wat\` by \`node scripts/assemble.mjs\`.
export const PASS = \`
${lines.join("\n")}\`
`
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) await writeFile(MODULE, await assembled())
