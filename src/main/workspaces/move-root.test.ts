/*
 * Tries the move of the old default projects folder on real files in a temporary home. beforeEach
 * makes only the old folder with one film; a test adds what else it needs, and `start` then saves
 * a registry, loads it and runs the move. The assertions look at both the registry and the disk,
 * because a move has to keep the two in step.
 */
import { mkdir, mkdtemp, readdir, readFile, readlink, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { MadeFiles } from "../files/project/made-files"
import { Registry } from "../registry/registry"
import { moveOldDefaultRoot, moveWorkspace } from "./move-root"
import { ensureWorkspaceFiles, sharedPaths } from "./workspace-files"

let home: string
let from: string
let to: string

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "pelmor-home-"))
  vi.stubEnv("HOME", home)
  // Both paths must equal what the move derives from `homedir()`: with any other root in the
  // registry it returns before touching a file.
  from = join(home, "Halvern")
  to = join(home, "Pelmor")
  await write(join(from, "trip/clip.mp4"), "film")
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await rm(home, { recursive: true, maxRetries: 5 })
})

async function write(path: string, text = ""): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  await writeFile(path, text)
}

/**
 * Plays one start of the app: the saved records point into the old folder whatever `root` is, and
 * the result of the move is put on the registry as `moved`.
 */
async function start(root = from): Promise<Registry & { moved: unknown }> {
  const project = (dir: string) => ({ id: dir, dir, name: "Trip", openedAt: 0 })
  // No folder "mine" is ever made. A workspace's path is rewritten without a look at the disk,
  // while a project's is checked when the old folder is already gone.
  const saved = { root, workspaces: [{ id: "w", dir: join(from, "mine") }], projects: [project(join(from, "trip"))] }
  await writeFile(join(home, "projects.json"), JSON.stringify(saved))
  const registry = new Registry(home)
  await registry.load()
  return Object.assign(registry, { moved: await moveOldDefaultRoot(registry) })
}

test("the old folder moves whole, with its records and the media linked by its old path", async () => {
  // Only the first link should change, from the old folder's trip/clip.mp4 to the new one's. The
  // relative one still fits because its file moves along with it.
  const links = { inside: join(from, "trip/clip.mp4"), elsewhere: "/elsewhere/clip.mp4", relative: "../clip.mp4" }
  for (const [name, target] of Object.entries(links)) {
    await mkdir(join(from, "trip/assets"), { recursive: true })
    await symlink(target, join(from, "trip/assets", name))
  }
  // What any start on a fresh profile makes gives way.
  await write(join(to, ".DS_Store"))
  await write(join(to, ".pelmor/library/skill/SKILL.md"), "as installed")
  // This record is what makes the file count as installed; without it the same path stops the
  // move, as the cases of the next test show.
  await new MadeFiles(sharedPaths(to).libraryMade).add(join(to, ".pelmor/library/skill/SKILL.md"))
  await ensureWorkspaceFiles({ dir: join(to, "My workspace"), name: "My workspace", icon: "" })

  const { root, projects, workspaces, moved } = await start()
  expect({ root, moved }).toEqual({ root: to, moved: { from, to } })
  expect([projects[0]?.dir, workspaces[0]?.dir]).toEqual([join(to, "trip"), join(to, "mine")])
  expect(JSON.parse(await readFile(join(home, "projects.json"), "utf8")).root).toBe(to)
  // Neither the old folder nor the new one's earlier content, set aside under a `.replaced-` name,
  // may remain.
  expect((await readdir(home)).sort()).toEqual(["Pelmor", "projects.json", "projects.last-start.json"])
  expect(await readdir(to)).toEqual(["trip"])
  const linked = (name: string) => readlink(join(to, "trip/assets", name))
  expect(await readFile(await linked("inside"), "utf8")).toBe("film")
  expect([await linked("elsewhere"), await linked("relative")]).toEqual([links.elsewhere, links.relative])
})

// Each path meets a different check: an unknown name at the top, a library file without a record,
// a name not expected in the data folder, and a first workspace that is no longer untouched.
test.each(["film.mp4", ".pelmor/library/skill/SKILL.md", ".pelmor/memory/MEMORY.md", "My workspace/trip/index.tsx"])(
  "a new folder that holds %s keeps it, and the old one stays",
  async (path) => {
    await write(join(to, path), "mine")
    expect(await start()).toMatchObject({ root: from, moved: null })
    expect(await readFile(join(to, path), "utf8")).toBe("mine")
    expect(await readFile(join(from, "trip/clip.mp4"), "utf8")).toBe("film")
  },
)

// A folder cannot be renamed into itself, which gives EINVAL. By then `inside`, holding only junk,
// has been set aside, so this also proves that it is put back under its own name.
test("a move that fails leaves both folders as they were", async () => {
  const inside = join(from, "inside")
  await write(join(inside, ".DS_Store"), "junk")
  expect(await moveWorkspace(from, inside, [])).toMatchObject({
    moved: false,
    reason: expect.stringContaining("EINVAL"),
  })
  expect(await readFile(join(inside, ".DS_Store"), "utf8")).toBe("junk")
  expect((await readdir(from)).sort()).toEqual(["inside", "trip"])
})

test("a folder that somebody moved by hand is followed; another projects folder is never moved", async () => {
  expect(await start(join(home, "films"))).toMatchObject({ root: join(home, "films"), moved: null })
  await rm(from, { recursive: true })
  await mkdir(join(to, "trip"), { recursive: true })
  // `moved` is null because this start moved nothing, yet the registry follows: the project
  // because its folder exists in the new place, the workspace in any case.
  const { root, projects, workspaces, moved } = await start()
  expect({ root, moved }).toEqual({ root: to, moved: null })
  expect([projects[0]?.dir, workspaces[0]?.dir]).toEqual([join(to, "trip"), join(to, "mine")])
})
