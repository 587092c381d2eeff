/*
 * Runs ViewState on a temporary profile folder and checks both what it answers from get and what
 * it leaves on disk. Changes are seen by get at once, while the files are looked at only after
 * flush. Some tests put a file in the way first, to see how a failed write, a strange id or broken
 * JSON is met.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { fileTroubles } from "../files/app-state/trouble"
import { ViewState } from "./view-state"

let profile: string
let view: ViewState
const saved = (id: string) => readFile(join(profile, "view-state", `${id}.json`), "utf8")

beforeEach(async () => {
  profile = await mkdtemp(join(tmpdir(), "pelmor-view-"))
  view = new ViewState(profile)
})
// Flushing first keeps a pending write from running while the folder is being removed.
afterEach(async () => {
  await view.flush()
  await rm(profile, { recursive: true })
})

test("props of an element are laid over its own, and follow it to a new address", async () => {
  await view.set("p", "index.tsx:a", { zoom: 2, open: true })
  // A null takes zoom away, lane is added, and open stays since it isn't named.
  await view.set("p", "index.tsx:a", { zoom: null, lane: 1 })
  await view.set("p", "b.tsx:b", { lane: 5 })
  // The new address already has lane 5, which wins over the lane 1 that is moved there; open comes
  // along.
  await view.rename("p", "index.tsx:a", "b.tsx:b")
  expect(await view.get("p")).toEqual({ "b.tsx:b": { open: true, lane: 5 } })
})

test("elements that are gone come back as they were, and of thousands the latest", async () => {
  await view.set("p", "b.tsx:first", { lane: 5 })
  for (let i = 0; i < 1002; i++) await view.set("p", `index.tsx:${i}a`, { lane: i })
  // Only 0a still exists, so 1001 elements of index.tsx are gone. The latest 1000 of those are
  // kept, which drops 1a; with 0a and the element of b.tsx, whose file isn't named, 1002 are left.
  await view.prune("p", ["index.tsx"], (source) => source === "index.tsx:0a")
  const left = Object.keys(await view.get("p"))
  expect([left.length, ...left.slice(0, 3)]).toEqual([1002, "b.tsx:first", "index.tsx:0a", "index.tsx:2a"])
})

test("what is remembered of elements goes along with their copies, and with the whole project", async () => {
  // Ids also stand inside the remembered values, as the end of a key or behind a #, and a copy
  // must have those changed too.
  const lanes = (a: string, b: string) => ({
    tracks: { placed: { video: { [`index.tsx:${a}`]: 2, [`index.tsx:@0#${b}`]: 3 } } },
  })
  await view.set("p", "index.tsx:main", lanes("video", "l1"))
  // The map leads from old ids to new ones. The original keeps its entry, and the copy's tracks
  // name v2 and l2.
  await view.copy("p", { main: "copy", video: "v2", l1: "l2" })
  expect(await view.get("p")).toEqual({ "index.tsx:main": lanes("video", "l1"), "index.tsx:copy": lanes("v2", "l2") })
  await view.copyProject("p", "q")
  expect(await view.get("q")).toEqual(await view.get("p"))
})

test("changes are on disk after a flush, and the next start reads them", async () => {
  await view.set("p", "index.tsx:a", { zoom: 2 })
  // Not awaited yet, so the next change comes while the flush is under way; the same promise must
  // cover it as well.
  const flushed = view.flush()
  await view.set("p", "index.tsx:b", { zoom: 3 })
  await flushed
  expect(await saved("p")).toBe('{\n "index.tsx:a": {\n  "zoom": 2\n },\n "index.tsx:b": {\n  "zoom": 3\n }\n}')
  expect(await new ViewState(profile).get("p")).toEqual(await view.get("p"))
})

test("what can't be written is told, and written with the next change of any project", async () => {
  await view.set("p", "index.tsx:a", { lane: 2 })
  // Its folder can't be made while a file has the name.
  await writeFile(join(profile, "view-state"), "")
  await view.flush()
  expect(fileTroubles().map(({ path }) => path)).toEqual([join(profile, "view-state", "p.json")])
  await rm(join(profile, "view-state"))
  // A change in q is enough to have p tried again, and once p is written its trouble is no longer
  // listed.
  await view.set("q", "index.tsx:b", { lane: 3 })
  await view.flush()
  expect([JSON.parse(await saved("p")), fileTroubles()]).toEqual([{ "index.tsx:a": { lane: 2 } }, []])
})

test("an id that leads elsewhere does not", async () => {
  await writeFile(join(profile, "projects.json"), "mine")
  // Joined to the view-state folder as it stands, this id would name the projects.json written
  // above.
  await view.set("../projects", "index.tsx:a", { zoom: 2 })
  await view.flush()
  expect(await readFile(join(profile, "projects.json"), "utf8")).toBe("mine")
})

test("a file that does not parse is kept aside", async () => {
  await mkdir(join(profile, "view-state"))
  await writeFile(join(profile, "view-state", "p.json"), "{,}")
  expect(await view.get("p")).toEqual({})
  await view.set("p", "index.tsx:a", { zoom: 2 })
  await view.flush()
  // The unreadable file keeps its content under a new name ending in digits, and p.json is written
  // afresh.
  expect(await readdir(join(profile, "view-state"))).toEqual(["p.json", expect.stringMatching(/^p\.json\.broken-\d+$/)])
})
