import { execFileSync } from "node:child_process"
import { mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { Props } from "../../shared/source/edits"
import { buildScripts } from "../processes/test-build"
import { compileProject } from "./compile"

let scripts: Awaited<ReturnType<typeof buildScripts>>
let project: string

beforeAll(async () => {
  project = await mkdtemp(join(tmpdir(), "pelmor-thread-"))
  await writeFile(join(project, "index.tsx"), `export default () => <stage id="a" />`)
  scripts = await buildScripts({
    compile: "src/main/compiler/compile.ts",
    calls: "src/main/compiler/thread-calls.ts",
    "compiler-thread": "src/main/compiler/thread.ts",
  })
})
afterAll(() => Promise.all([scripts.remove(), rm(project, { recursive: true })]))

test("the app compiles in a thread of its own, and a bundler that ended is replaced", async () => {
  const inApp: typeof import("./compile") = await scripts.load("compile")
  const results = [await inApp.compileProject(project), await inApp.compileProject(project)]
  for (const pid of bundlers()) process.kill(pid, "SIGKILL")
  results.push(await inApp.compileProject(project), await inApp.compileProject(project))
  for (const { error, code } of results) expect([error, code]).toEqual([undefined, results[0]!.code])
})

test("the thread finds the files that changed since a build", async () => {
  const { changedInThread }: typeof import("./thread-calls") = await scripts.load("calls")
  const { digests } = await compileProject(project, { stamp: false })
  expect(await changedInThread({ folder: project, digests })).toEqual([])
  await writeFile(join(project, "index.tsx"), `export default () => <stage id="b" />`)
  expect(await changedInThread({ folder: project, digests: { ...digests, gone: "" } })).toEqual(["index.tsx", "gone"])
})

test("the thread plans edits, and what they are refused for arrives as it was said", async () => {
  const { planInThread }: typeof import("./thread-calls") = await scripts.load("calls")
  await writeFile(
    join(project, "index.tsx"),
    `export default () => <stage id="a"><rect id="b" start={later} /></stage>`,
  )
  const retimed = (props: Props, timing?: boolean) =>
    planInThread({ dir: project, edits: [{ kind: "set", source: "index.tsx:b", props, timing }] })
  const text = `export default () => <stage id="a"><rect id="b" start={later} end={2} /></stage>`
  expect(await retimed({ end: 2 })).toMatchObject({ changed: [{ file: "index.tsx", text }] })
  const failure = { code: "invalid-input", message: expect.stringContaining("comes from later") }
  expect(await retimed({ start: 1 }, true)).toMatchObject({ changed: [], failure })
})

/** The bundler's processes below this one. */
function bundlers(): number[] {
  return execFileSync("ps", ["-eo", "pid=,ppid=,args="], { encoding: "utf8" })
    .split("\n")
    .map((line) => line.trim().split(/\s+/))
    .filter(([, parent, program]) => Number(parent) === process.pid && program?.includes("esbuild"))
    .map(([pid]) => Number(pid))
}
