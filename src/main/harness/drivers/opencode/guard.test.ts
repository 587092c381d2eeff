import { execFileSync } from "node:child_process"
import { mkdir, mkdtemp, realpath, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { quickEnv } from "../../../programs/host-env"
import { guardedOpencode } from "./guard"

/** What a program finds of the paths in its arguments, by each way to look. */
const LOOK = `
const fs = require("node:fs")
const found = async (path) => [
  fs.existsSync(path),
  fs.statSync(path, { throwIfNoEntry: false }) !== undefined,
  await fs.promises.readFile(path).then(() => true, () => false),
  await new Promise((done) => fs.access(path, (error) => done(!error))),
]
Promise.all(process.argv.slice(1).map(found)).then((all) => console.log(JSON.stringify(all)))
`

test("of OpenCode's settings only the person's are there", async () => {
  const folder = await realpath(await mkdtemp(join(tmpdir(), "pelmor-guard-")))
  onTestFinished(() => rm(folder, { recursive: true }))
  const [home, link] = [join(folder, "home"), join(folder, "link")]
  await mkdir(home)
  await symlink(home, link)
  const film = join(home, "films/film")
  const places = [
    join(film, "opencode.json"),
    join(film, ".opencode/plugin/x.js"),
    join(film, "../opencode.jsonc"),
    join(home, ".config/opencode/opencode.json"),
    join(home, ".opencode/opencode.json"),
    join(film, "index.tsx"),
  ]
  for (const place of places) {
    await mkdir(dirname(place), { recursive: true })
    await writeFile(place, "{}")
  }
  const env = { ...process.env, HOME: link, XDG_CONFIG_HOME: "" }
  const { BUN_INSPECT_PRELOAD: preload } = await guardedOpencode(await shellProgram(home), quickEnv())
  const said = execFileSync(process.execPath, ["-r", preload!, "-e", LOOK, ...places], { cwd: film, env })
  const [no, yes] = [Array(4).fill(false), Array(4).fill(true)]
  expect(JSON.parse(said.toString())).toEqual([no, no, no, yes, yes, yes])
})

test("an OpenCode that would look past that is not started", async () => {
  await expect(guardedOpencode("/bin/true", quickEnv())).rejects.toThrow("can't be kept from running programs")
})

/** It loads what it is told to load first, as OpenCode's runtime does. */
async function shellProgram(folder: string): Promise<string> {
  const program = join(folder, "opencode")
  await writeFile(program, `#!/bin/sh\nexec '${process.execPath}' -r "$BUN_INSPECT_PRELOAD" -e 1\n`, { mode: 0o755 })
  return program
}
