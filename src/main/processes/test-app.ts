import { fileURLToPath } from "node:url"
import { runProcess } from "./run-process"
import type { TestWork } from "./test-work"
import { WorkProcess } from "./work-process"

// An app whose process is at work when it is killed.
const script = fileURLToPath(new URL("work.js", import.meta.url))
const work = new WorkProcess<TestWork>({ name: "The work", start: (listener) => runProcess(script, listener) })
await work.call("spin", undefined, { tell: ({ stage }) => console.log(stage) })
