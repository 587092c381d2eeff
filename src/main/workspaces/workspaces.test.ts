/*
 * Runs the workspace operations against real files in a temporary home folder and checks the
 * results, the registry and the files on disk together. Every test begins with a loaded instance
 * that has one workspace, so each can take that workspace from the registry at once. Tests that
 * need older or broken state write it straight to disk, then load again or call an operation on
 * it. A refused change is followed by reading the file back, because it must leave the same bytes.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { identityTemplate, readIdentityFile, readMeta, workspacePaths } from "./workspace-files"
import { Workspaces } from "./workspaces"

let home: string
let workspaces: Workspaces
const told = vi.fn()
const at = (...path: string[]) => join(home, ...path)

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "pelmor-home-"))
  // Has to come before start(): on POSIX systems Node takes the home folder from HOME, and the
  // default projects folder must land in the temporary one.
  vi.stubEnv("HOME", home)
  await start()
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await rm(home, { recursive: true, maxRetries: 5 })
})

async function start(): Promise<void> {
  workspaces = new Workspaces(home)
  await workspaces.load()
  // The mock is shared by all tests, so calls left from an earlier one would satisfy
  // toHaveBeenCalled. Subscribing only after load keeps start-up events out as well.
  told.mockClear()
  workspaces.on("changed", told)
}

async function addProject(name: string, workspace: string, pkg: object): Promise<string> {
  await mkdir(at(name))
  await writeFile(at(name, "package.json"), JSON.stringify(pkg))
  // Goes into the registry in memory without a save, so a project added this way is lost if
  // start() runs again.
  workspaces.registry.projects.push({ id: name, dir: at(name), name, openedAt: 0, workspace })
  return at(name, "package.json")
}

test("a registry from before workspaces gets one, with every project where it lies", async () => {
  // beforeEach has already made a workspace here; its folder has to go before the older layout is
  // laid down.
  await rm(at("Pelmor"), { recursive: true })
  await mkdir(at("Pelmor/.pelmor/memory"), { recursive: true })
  await writeFile(at("Pelmor/.pelmor/memory/MEMORY.md"), "facts")
  // The root has a doubled slash and the list holds a bare 7: the path must come out normalised
  // and the entry that is no project dropped.
  await writeFile(
    at("projects.json"),
    JSON.stringify({
      root: `${at()}//Pelmor`,
      projects: [{ id: "a", dir: "/elsewhere/a", name: "A", openedAt: 1 }, 7],
    }),
  )
  await start()
  const [first] = workspaces.list()
  expect(first).toMatchObject({ name: "My workspace", dir: at("Pelmor/My workspace"), active: true, projects: 1 })
  expect(await readFile(join(workspacePaths(first!.dir).memory, "MEMORY.md"), "utf8")).toBe("facts")
  const saved = await readFile(at("projects.json"), "utf8")
  expect(Object.keys(JSON.parse(saved))).toEqual(["root", "activeWorkspace", "workspaces", "projects"])
  expect(JSON.parse(saved).projects).toEqual([
    { id: "a", dir: "/elsewhere/a", name: "A", openedAt: 1, workspace: first!.id },
  ])
  // A second load finds nothing to repair, so the registry file must stay the same to the byte.
  await start()
  expect(await readFile(at("projects.json"), "utf8")).toBe(saved)
})

test("names are cleaned, folders numbered, and a rename keeps the folder and what people wrote", async () => {
  const studio = await workspaces.create("  Tech   Studio ", { icon: "🎬✨" })
  expect(studio).toMatchObject({ name: "Tech Studio", icon: "🎬", dir: at("Pelmor/Tech Studio") })
  // Both calls start at once, but create runs in a queue and lists each workspace before the next
  // picks its folder, hence 2 and 3.
  const others = await Promise.all([workspaces.create("Tech Studio"), workspaces.create("Tech Studio")])
  expect(others.map(({ dir }) => dir)).toEqual([at("Pelmor/Tech Studio 2"), at("Pelmor/Tech Studio 3")])
  await expect(workspaces.create(" ")).rejects.toThrow("A workspace needs a name; pass one.")
  // "a" is no emoji and is cleaned to an empty icon. The identity file still equals its template,
  // so it follows the new name.
  expect(await workspaces.update(studio.id, { name: "Draft", icon: "a" })).toMatchObject({ icon: "", dir: studio.dir })
  expect(await readIdentityFile(studio.dir)).toBe(identityTemplate("Draft"))
  await workspaces.setIdentity("Draft", "# Ours\n\n")
  await workspaces.update("Draft", { name: "Shorts" })
  expect(await readIdentityFile(studio.dir)).toBe("# Ours\n")
  expect(told).toHaveBeenCalled()
})

test("the last workspace and one with projects stay; a removed folder can be added back as it was", async () => {
  const [first] = workspaces.registry.workspaces
  expect(workspaces.removeRefusal(first!.id)).toMatch(/^Pelmor needs at least one workspace/)
  const second = await workspaces.create("Second", { icon: "🔥" })
  await addProject("a", second.id, {})
  await workspaces.open(second.id)
  await expect(workspaces.remove("Second")).rejects.toThrow("Second still has 1 project. Move or remove them first.")
  await workspaces.moveProject("a", first!.id)
  await workspaces.remove("Second")
  expect(workspaces.current()).toBe(first)
  // The folder's own workspace.json wins over the name passed here, and its icon is used because
  // none is given.
  expect(await workspaces.create("Ignored", { dir: second.dir })).toMatchObject({ name: "Second", icon: "🔥" })
  await expect(workspaces.create("x", { dir: second.dir })).rejects.toThrow("is already a workspace")
  // By id, by folder, unknown and absent: the project was moved to the first workspace, which is
  // also the open one that the last two fall back to.
  expect([workspaces.of("a"), workspaces.of(at("a")), workspaces.of("?"), workspaces.of()]).toEqual(
    Array(4).fill(first),
  )
})

test("workspace.json keeps what the app does not know, and one with a mistake is left to its person", async () => {
  const { id, dir } = workspaces.registry.workspaces[0]!
  const { meta } = workspacePaths(dir)
  // Has neither url nor platform, so it does not count as an account; it must survive each change,
  // behind the known ones.
  const foreign = { feed: "podcast.xml" }
  await writeFile(meta, JSON.stringify({ name: "My workspace", icon: "", accounts: [foreign], theme: "dark" }))
  await workspaces.addLabel(id, "Shorts")
  await workspaces.linkAccount(id, "youtube.com/@techchannel")
  await workspaces.linkAccount(id, "@techchannel", "tiktok")
  // Same channel as the first link in other letter case, so it replaces that entry and moves
  // behind tiktok; query and fragment are dropped.
  await workspaces.linkAccount(id, "https://www.youtube.com/@TechChannel?si=x1#about")
  await workspaces.linkAccount(id, "https://m.youtube.com/channel/UC1?si=x1")
  await workspaces.linkAccount(id, "youtube.com/channel/UC1")
  await workspaces.setPublishTime(id, "07:30")
  const file = JSON.parse(await readFile(meta, "utf8"))
  expect(Object.keys(file)).toEqual(["name", "icon", "accounts", "theme", "labels", "publishTime"])
  expect(file.accounts).toEqual([
    { platform: "tiktok", url: "https://www.tiktok.com/@techchannel", handle: "techchannel" },
    { platform: "youtube", url: "https://www.youtube.com/@TechChannel", handle: "TechChannel" },
    { platform: "youtube", url: "https://youtube.com/channel/UC1" },
    foreign,
  ])
  await workspaces.unlinkAccount(id, "www.youtube.com/@TechChannel")
  expect((await readMeta(dir))?.accounts).toHaveLength(2)
  await expect(workspaces.setPublishTime(id, "25:00")).rejects.toThrow('"25:00" is not a time of day')

  // Valid JSON in another shape: reading would take both as empty, so writing a new list would
  // wipe out what the person put there.
  const otherShape = '{"accounts":{"youtube":"@x"},"labels":{"Shorts":"red"}}'
  await writeFile(meta, otherShape)
  await expect(workspaces.linkAccount(id, "@x", "tiktok")).rejects.toThrow('must hold a list as "accounts"; fix it')
  await expect(workspaces.addLabel(id, "B")).rejects.toThrow('must hold a list as "labels"; fix it')
  expect(await readFile(meta, "utf8")).toBe(otherShape)

  await writeFile(meta, '{"name":"My workspace",}')
  for (const change of [
    () => workspaces.update(id, { name: "New" }),
    () => workspaces.addLabel(id, "B"),
    () => workspaces.linkAccount(id, "@x", "youtube"),
  ]) {
    await expect(change()).rejects.toMatchObject({ code: "invalid-input" })
  }
  expect(await readFile(meta, "utf8")).toBe('{"name":"My workspace",}')
  // update writes workspace.json before it touches the record, so a refused file leaves the
  // registry's name as it was.
  expect(workspaces.registry.workspaces[0]?.name).toBe("My workspace")
  // Reading is lenient where writing is strict: a file that does not parse gives the default time.
  expect(await workspaces.publishTime(id)).toBe("18:00")
})

test("a label that changes its name changes it in every project, except one that cannot be read", async () => {
  const { id } = workspaces.registry.workspaces[0]!
  await workspaces.setLabels(id, [{ name: "Shorts" }, { name: "Sponsor" }])
  // Plans match label names without regard to case, and both spellings turn into a single "Clips".
  const a = await addProject("a", id, { plan: { notes: "keep", labels: ["shorts", "Shorts"] }, name: "a" })
  const b = await addProject("b", id, { plan: { labels: ["Sponsor"] } })
  const broken = await addProject("broken", id, {})
  await writeFile(broken, "{,}")
  expect(await workspaces.updateLabel(id, "Shorts", { name: "Clips" })).toMatchObject({
    updated: 1,
    skipped: ["broken"],
  })
  expect(JSON.parse(await readFile(a, "utf8"))).toEqual({ plan: { notes: "keep", labels: ["Clips"] }, name: "a" })
  // "Sponsor" was the only label in b, so the labels key goes, and the emptied plan with it.
  await workspaces.removeLabel(id, "Sponsor")
  expect(JSON.parse(await readFile(b, "utf8"))).toEqual({})
  // Unlike in plans, the label to change is looked up by its exact name, so "clips" does not find
  // "Clips".
  await expect(workspaces.updateLabel(id, "clips", {})).rejects.toThrow('There is no label "clips" in this workspace.')
  expect(await readFile(broken, "utf8")).toBe("{,}")
})
