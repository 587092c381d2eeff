import { mkdir, mkdtemp, realpath, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join, relative } from "node:path"
import { beforeAll, expect, onTestFinished, test } from "vitest"
import type { Access } from "../../calls/named-files"
import { FolderGate } from "./gate"

let base: string
const at = (path: string) => join(base, path)

beforeAll(async () => {
  base = await realpath(await mkdtemp(join(tmpdir(), "pelmor-gate-")))
  for (const folder of ["film/src", "film-2", "docs", "other/deep"]) await mkdir(at(folder), { recursive: true })
  await writeFile(at("other/a.txt"), "")
  await symlink("../other/deep", at("film/link"))
  await symlink("../other/new.txt", at("film/dangling"))
  return () => rm(base, { recursive: true })
})

const gateOf = (system = false) => new FolderGate({ workspace: [at("film")], readable: [at("docs")], system })

/** The real paths that are outside, told from the base folder. */
async function outside(gate: FolderGate, access: Access, path: string): Promise<string[]> {
  return (await gate.outside([{ path, access }], at("film"))).map(({ real }) => relative(base, real))
}

test.each<[Access, string, string[]]>([
  ["write", "src/new/index.tsx", []],
  ["read", "../docs/reference.md", []],
  ["write", "../docs/reference.md", ["docs/reference.md"]],
  ["read", "../other/a.txt", ["other/a.txt"]],
  ["read", "../film-2/a.txt", ["film-2/a.txt"]],
  ["read", "link/a.txt", ["other/deep/a.txt"]],
  // The file that a link would make.
  ["write", "dangling", ["other/new.txt"]],
  // The system goes up from where the link leads.
  ["read", "link/../a.txt", ["other/a.txt"]],
  ["write", "/dev/null", []],
])("to %s %s is outside by %j", async (access, path, found) => {
  expect(await outside(gateOf(), access, path)).toEqual(found)
})

test("what the person allows lasts as long as they said, and reading never opens writing", async () => {
  const gate = gateOf()
  const reaches = async () => [
    await outside(gate, "read", "../other/a.txt"),
    await outside(gate, "write", "../other/a.txt"),
  ]
  const closed = ["other/a.txt"]
  await gate.grant([at("other")], "read", { turn: true })
  expect(await reaches()).toEqual([[], closed])
  expect([gate.endTurn(), gate.endTurn()]).toEqual([true, false])
  expect(await reaches()).toEqual([closed, closed])
  await gate.grant([at("other")], "write")
  await gate.setPolicy({ workspace: [at("film")], readable: [] })
  expect(await reaches()).toEqual([[], []])
  expect(await gate.outside([{ path: at("other/a.txt"), access: "read" }], base, false)).toHaveLength(1)
  expect((await gate.roots()).write).toEqual([at("film"), at("other")])
})

test("one path is asked about once, for the most that is done to it", async () => {
  const reaches = ["/srv/a", "/srv/b", "/srv/a"].map(
    (path, index) => ({ path, access: index < 2 ? "read" : "write" }) as const,
  )
  const found = await gateOf().outside(reaches, base)
  expect(found.map(({ access, real }) => `${access} ${real}`)).toEqual(["write /srv/a", "read /srv/b"])
})

test("the system's own folders may be read, other disks and the home folder not", async () => {
  const home = at("home")
  const before = process.env.HOME
  process.env.HOME = home
  onTestFinished(() => {
    process.env.HOME = before
  })
  const gate = gateOf(true)
  const paths = ["/usr/bin/env", "~/notes.txt", `$HOME/notes.txt`, "/mnt/footage/a.mov"]
  const found = await gate.outside(
    paths.map((path) => ({ path, access: "read" })),
    base,
  )
  expect(found.map(({ real }) => real)).toEqual([join(home, "notes.txt"), "/mnt/footage/a.mov"])
  expect(await gate.outside([{ path: "/usr/bin/env", access: "write" }], base)).toHaveLength(1)
})
