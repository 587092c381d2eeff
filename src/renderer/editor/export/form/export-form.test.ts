/*
 * Runs the export form against a test project whose answers from the main process are mocks. Each
 * test sets what the checks find, starts an export, and then looks at the questions, the path and
 * the arguments sent. Job updates are told by hand, because the form watches running jobs to learn
 * when a file is free again.
 */
import { expect, test, vi } from "vitest"
import type { JobView } from "../../../../shared/export/job"
import { Failure } from "../../../../shared/failure"
import { scene, settled, testProject } from "../../project/test-project"
import { createExportForm, exportFormOf } from "./export-form"

/**
 * A file without a kind, unlike the captions further down, so it is missed in every format.
 */
const offline = [{ src: "a.mp4", name: "a.mp4", clips: ["a"], reason: "" }]

/** A form of a film that has lost a clip, with a file where the export would go. */
async function film() {
  const test = testProject(() => scene({ name: "Main" }))
  const clash = {
    path: "/film/exports/Film-Main.mp4",
    exists: true,
    writing: false,
    free: "/film/exports/Film-Main 2.mp4",
  }
  // Later tests swap single answers on these mocks to change what the form finds.
  Object.assign(test.asked, {
    "jobs:list": vi.fn(async () => []),
    "project:export-settings": vi.fn(async () => null),
    "project:export-check": vi.fn(async () => ({ offline })),
    "project:export-clash": vi.fn(async () => clash),
    "project:export": vi.fn(async () => {}),
  })
  await test.project.load()
  await settled()
  // Created directly and not taken from the kept forms, so nothing carries over between tests.
  const form = createExportForm(test.project, "main")
  await form.reload()
  return { ...test, form }
}

test("each question is asked once, and a numbered name lasts as long as its format", async () => {
  const { form, asked } = await film()
  // No path was set, so it comes from the film's folder, its name and the scene's name.
  expect(form.path()).toBe("/film/exports/Film-Main.mp4")
  await form.start()
  // Missing media ends the start before the file is looked at, so there is no clash yet.
  expect([form.offlineAsked(), form.clash()]).toEqual([offline, null])
  // Skips the media check this once and goes on to the next question, the file that is there.
  await form.exportAnyway()
  expect(form.offlineAsked()).toBeNull()
  expect(form.clash()?.free).toBe("/film/exports/Film-Main 2.mp4")
  expect(asked["project:export"]).not.toHaveBeenCalled()
  await form.start("keep")
  // The last two arguments are replace and export anyway. The consent to missing media outlasts
  // the question about the file, so the second is true.
  expect(asked["project:export"]).toHaveBeenCalledExactlyOnceWith(
    "film",
    "main",
    "/film/exports/Film-Main 2.mp4",
    false,
    true,
  )
  expect(form.path()).toBe("/film/exports/Film-Main 2.mp4")
  await form.change({ format: "webm" })
  // The numbered name was made for the mp4 in the way, so webm goes back to the chosen one.
  expect(form.path()).toBe("/film/exports/Film-Main.webm")
  await form.start()
  // A change of settings forgets the consent given before, so the question returns.
  expect(form.offlineAsked()).toEqual(offline)
})

test("only a film misses captions that can't be made", async () => {
  const { form, asked } = await film()
  // The kind is what sets this apart from a file: it is dropped when the export has no picture.
  const captions = [{ kind: "captions" as const, src: "", name: "captions", clips: [], reason: "No network." }]
  asked["project:export-check"]!.mockResolvedValue({ offline: captions })
  await form.start()
  expect(form.offlineAsked()).toEqual(captions)
  // The check still finds the captions, but mp3 has no picture, so they are filtered out.
  await form.change({ format: "mp3" })
  await form.start()
  expect([form.offline(), form.offlineAsked()]).toEqual([[], null])
})

test("a file that is being written says so until it is whole", async () => {
  const { form, asked, tell } = await film()
  asked["project:export-check"]!.mockResolvedValue({ offline: [] })
  // The job in the failure's data makes the form remember its path as busy.
  asked["project:export"]!.mockRejectedValue(new Failure("busy", "Film-Main.mp4 is being written.", { job: "a" }))
  const job = (state: JobView["state"]) => ({ jobId: "a", projectId: "film", path: form.path(), state })
  // Comes before the start, so the form has a running job to see ending.
  await tell("jobs:update", job("rendering"))
  await form.start("replace")
  const refusal = "The export did not start: Film-Main.mp4 is being written."
  expect([form.error(), form.isStarting()]).toEqual([refusal, false])
  // Progress leaves the path among the running ones, so the refusal stays.
  await tell("jobs:update", { ...job("rendering"), progress: 0.5 })
  expect(form.error()).toBe(refusal)
  await tell("jobs:update", job("done"))
  expect(form.error()).toBeNull()
})

test("a second export beside one that runs is offered a name of its own", async () => {
  const { form, asked, tell } = await film()
  const free = "/film/exports/Film-Main 2.mp4"
  asked["project:export-check"]!.mockResolvedValue({ offline: [] })
  // Nothing is on disk yet, but writing alone is enough to raise the question.
  asked["project:export-clash"]!.mockResolvedValue({ path: form.path(), exists: false, writing: true, free })
  await form.start()
  expect([form.clash()?.writing, form.error()]).toEqual([true, null])

  // Once that one has ended, its file can be replaced.
  const other = { jobId: "a", projectId: "film", path: form.path() }
  await tell("jobs:update", { ...other, state: "rendering" })
  asked["project:export-clash"]!.mockResolvedValue({ path: form.path(), exists: true, writing: false, free })
  // The path leaves the running jobs, which makes the form ask about the clash again; the new
  // answer must be in place by then.
  await tell("jobs:update", { ...other, state: "done" })
  await settled()
  expect(form.clash()).toMatchObject({ exists: true, writing: false })
  await form.start("keep")
  // Keep takes the free name, so replace is false, and nothing was missing to consent to.
  expect(asked["project:export"]).toHaveBeenCalledExactlyOnceWith("film", "main", free, false, false)
})

test("a film that was renamed is exported into its new folder", async () => {
  const { project, asked, tell } = await film()
  const form = exportFormOf(project, "main")
  await form.reload()
  form.setPath("/film/exports/Cut 3")
  // The same form is handed out again, with the path that was typed and the extension added.
  expect(exportFormOf(project, "main").path()).toBe("/film/exports/Cut 3.mp4")
  Object.assign(asked, { "project:info": vi.fn(async () => ({ id: "film", name: "Dawn", dir: "/dawn" })) })
  await tell("project:list-changed")
  await settled()
  const renamed = exportFormOf(project, "main")
  await renamed.reload()
  // Reloading keeps a path that is already set, so this default shows that the renamed film got a
  // new form.
  expect(renamed.path()).toBe("/dawn/exports/Dawn-Main.mp4")
})
