/*
 * Calls the workspace handlers by channel against real Workspaces and Projects objects over a
 * temporary home. Both tests share the objects that beforeEach makes, and `ask` plays the caller's
 * side of a channel. Within a test the steps build on one another, so their order matters.
 */
import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { Handlers } from "../calls/handlers"
import { Projects } from "../projects/projects"
import { type WorkspaceDetail, workspaceHandlers } from "./handlers"
import { type WorkspaceInfo, Workspaces } from "./workspaces"

let home: string
let workspaces: Workspaces
let projects: Projects

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "pelmor-home-"))
  // On POSIX systems `homedir()` follows HOME, so paths derived from it land in the temporary
  // folder, not in the home of whoever runs the tests.
  vi.stubEnv("HOME", home)
  workspaces = new Workspaces(home)
  projects = new Projects({ workspaces, docsDir: "/docs", jsxTypesDir: "/types", trash: async () => {} })
  await projects.load()
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await rm(home, { recursive: true, maxRetries: 5 })
})

/**
 * The values go in unchecked, so a test can also pass what the types forbid, such as a number for
 * an id.
 */
async function ask<T>(channel: string, ...values: unknown[]): Promise<T> {
  const handlers: Handlers = workspaceHandlers({ workspaces })
  return (await handlers[`workspace:${channel}`]!(...(values as never[]))) as T
}

test("a new workspace is opened, takes the next project, and goes once it is empty", async () => {
  const [first] = await ask<WorkspaceInfo[]>("list")
  expect(await ask("get", first!.id)).toMatchObject({
    removeRefusal: expect.stringContaining("at least one workspace"),
  })
  const studio = await ask<WorkspaceInfo>("create", "  Tech   Studio ", "🎬")
  expect(studio).toMatchObject({ name: "Tech Studio", icon: "🎬", active: true, projects: 0 })
  // Creating the studio also opened it, which is why the film lands there without naming it.
  const film = await projects.create("Film")
  expect(dirname(film.dir)).toBe(studio.dir)

  // The workspace is found by its old name here, and `dir` is dropped from the patch: the folder
  // stays where it was.
  const renamed = await ask<WorkspaceInfo>("update", "Tech Studio", { name: "Tech Channel", dir: "/etc" })
  expect(renamed).toMatchObject({ id: studio.id, name: "Tech Channel", icon: "🎬", dir: studio.dir })
  await expect(ask("remove", studio.id)).rejects.toThrow("Tech Channel still has 1 project")
  expect(await ask("move-project", film.id, first!.id)).toEqual({ projectId: film.id, workspace: first!.id })
  expect(await ask("of", film.id)).toMatchObject({ id: first!.id, projects: 1 })
  // A number names no project, so the answer falls back to the open workspace, which is still the
  // studio.
  expect(await ask("of", 7)).toMatchObject({ id: studio.id })
  expect(await ask("remove", studio.id)).toMatchObject([{ id: first!.id, active: true }])
})

test("what a workspace is about and where it publishes is written down in its folder", async () => {
  const [{ id, name }] = (await ask<[WorkspaceInfo]>("list"))!
  const written = await ask<WorkspaceDetail>("set-identity", id, "# Facts")
  expect(written).toMatchObject({ identity: "# Facts\n", accounts: [] })
  const linked = await ask<WorkspaceDetail>("link-account", name, "@pelmor", "youtube")
  expect(linked.accounts).toMatchObject([{ platform: "youtube", handle: "pelmor" }])
  expect(await ask("unlink-account", id, linked.accounts[0]!.url)).toMatchObject({ accounts: [] })
  await expect(ask("link-account", id, "@pelmor", "myspace")).resolves.toMatchObject({
    accounts: [{ platform: "other" }],
  })
  await expect(ask("set-identity", id, 7)).rejects.toThrow("Pass content: the whole workspace.md, in markdown.")
  await expect(ask("create", "   ")).rejects.toThrow("A workspace needs a name; pass one.")
})
