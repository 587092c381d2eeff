// `node bench/run.mjs <name>` builds one benchmark of this folder and runs it; without a name it lists all.
import { readdirSync } from "node:fs"
import { pathToFileURL } from "node:url"
import { buildBench } from "./build.mjs"

const [name] = process.argv.slice(2)
const names = readdirSync("bench").flatMap((file) => /^(.+)\.ts$/.exec(file)?.[1] ?? [])
if (!names.includes(name)) {
  console.log(names.join("\n"))
  process.exit(name ? 1 : 0)
}
await import(pathToFileURL(`${await buildBench(name)}/${name}.js`).href)
