// `node bench/run.mjs <name>` builds one benchmark of this folder and runs it.
import { mkdir } from "node:fs/promises"
import { pathToFileURL } from "node:url"
import * as esbuild from "esbuild"

const [name = ""] = process.argv.slice(2)
const outdir = "dist/bench"
await mkdir(outdir, { recursive: true })
await esbuild.build({
  entryPoints: { [name]: `bench/${name}.ts`, "compiler-thread": "src/main/compiler/thread.ts" },
  outdir,
  bundle: true,
  platform: "node",
  format: "esm",
  packages: "external",
  logLevel: "warning",
})
await import(pathToFileURL(`${outdir}/${name}.js`).href)
