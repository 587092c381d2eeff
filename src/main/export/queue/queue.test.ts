/*
 * Runs the queue against real files in a test folder: what it reads back, what it forgets, what it
 * writes, and how it matches paths. `flushHistory` is awaited before a file is checked, since a
 * save otherwise waits for a timer.
 */
import { mkdir, readFile, symlink, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { testFolder } from "../../media/test-media"
import { newJob } from "./job"
import { toolJob } from "./job-views"
import { ExportQueue } from "./queue"

const folder = testFolder()
const request = { projectId: "p", sceneId: "s", path: "/x/film.mp4", config: {} }

test("the queue comes back from its file without what makes no sense", async () => {
  const file = join(folder.path, "queue.json")
  const entry = {
    ...request,
    id: "done",
    state: "done",
    startedAt: 2,
    progress: 1,
    offline: [null],
    range: ["45f", -1],
  }
  // Of these four, the second was still rendering and so comes back as failed; the last two don't
  // pass the schema, one for its empty scene id, the other for being no object.
  const list = [entry, { ...entry, id: "cut", state: "rendering", startedAt: 1 }, { ...entry, sceneId: "" }, "text"]
  await writeFile(file, JSON.stringify(list))

  const queue = new ExportQueue()
  // Not awaited yet: the next job is added while the file is still being read, and the merge must
  // keep it.
  const reading = queue.keepHistory(file)
  const early = newJob(request)
  queue.add(early)
  await reading
  const seen = () =>
    queue
      .exportJobs()
      .map(toolJob)
      .map(({ id, status }) => [id, status])
  // Kept jobs come first, by start time (1, then 2), and the one added meanwhile follows.
  expect(seen()).toEqual([
    ["cut", "failed"],
    ["done", "completed"],
    [early.id, "running"],
  ])
  expect(queue.jobs.get("done")).toMatchObject({ range: ["45f", -1], offline: undefined })

  const gone: string[][] = []
  queue.onJobsGone((ids) => gone.push(ids))
  // The queued job is not ended and "nobody" is unknown, so neither is dropped or reported.
  expect(queue.forgetJobs(["done", early.id, "nobody"])).toEqual(["done"])
  queue.forgetProjects(() => false)
  expect(gone).toEqual([["done"], ["cut"]])
  await queue.flushHistory()
  expect(JSON.parse(await readFile(file, "utf8"))).toMatchObject([{ id: early.id, state: "queued" }])
})

test("each project keeps its newest fifty, and throwaway renders are nobody's business", async () => {
  const file = join(folder.path, "long.json")
  const queue = new ExportQueue()
  await queue.keepHistory(file)
  let told = 0
  queue.onJob(() => told++)
  // Start times 0 to 54 give a clear order. The limit applies on writing, not in memory: all 55
  // stay listed, while the file loses 0 to 4.
  for (let i = 0; i < 55; i++) queue.add(newJob(request, { id: String(i), startedAt: i }))
  queue.add(newJob({ ...request, scratch: true }))
  expect([told, queue.exportJobs().length]).toEqual([55, 55])
  await queue.flushHistory()
  const kept = JSON.parse(await readFile(file, "utf8")).map(({ id }: { id: string }) => id)
  expect([kept.length, kept[0], kept.at(-1)]).toEqual([50, "5", "54"])
})

test("an export is found by its file, whichever way leads there", async () => {
  const at = (path: string) => join(folder.path, path)
  // Only `real` is made. The job's folder `new` doesn't exist yet, and the link must still be
  // followed for it.
  await mkdir(at("real"))
  await symlink(at("real"), at("link"))
  const queue = new ExportQueue()
  const job = newJob({ ...request, path: at("real/new/film.mp4") })
  queue.add(job)
  expect(queue.exportWriting(at("link/new/film.mp4"))).toBe(job)
  expect(queue.exportWriting(at("link/film.mp4"))).toBeUndefined()
})
