// `node bench/run.mjs <name>` builds one benchmark of this folder and runs it.
import { pathToFileURL } from "node:url"
import { buildBench } from "./build.mjs"

const [name = ""] = process.argv.slice(2)
await import(pathToFileURL(`${await buildBench(name)}/${name}.js`).href)
