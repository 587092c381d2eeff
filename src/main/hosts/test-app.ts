import { fileURLToPath } from "node:url"
import { Host } from "./host"
import { runProcess } from "./run-process"
import type { TestWork } from "./test-work"

// An app whose host is at work when it is killed.
const script = fileURLToPath(new URL("work.js", import.meta.url))
const host = new Host<TestWork>({ name: "The host", start: (listener) => runProcess(script, listener) })
await host.call("spin", undefined, { tell: ({ stage }) => console.log(stage) })
