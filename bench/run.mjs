// `node bench/run.mjs <name>` builds one benchmark of this folder and runs it.
import { mkdir } from "node:fs/promises"
import { pathToFileURL } from "node:url"
import * as esbuild from "esbuild"

const [name = ""] = process.argv.slice(2)
const outfile = `dist/bench/${name}.mjs`
await mkdir("dist/bench", { recursive: true })
await esbuild.build({
  entryPoints: [`bench/${name}.ts`],
  outfile,
  bundle: true,
  platform: "node",
  format: "esm",
  packages: "external",
  logLevel: "warning",
})
await import(pathToFileURL(outfile).href)
