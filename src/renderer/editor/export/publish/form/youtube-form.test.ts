import { expect, test, vi } from "vitest"
import { DEFAULT_YOUTUBE_DRAFT } from "../../../../../shared/publish/draft"
import type { PublishJobView } from "../../../../../shared/publish/job"
import { localAt, localIso } from "../../../../../shared/publish/schedule"
import { scene, settled, testProject } from "../../../project/test-project"
import { question } from "../../../ui/dialog/ask"
import { dateOptions, timeOptions } from "./menus"
import { matchingPreset, presetPatch } from "./presets"
import { createYouTubeForm } from "./youtube-form"

const facts = { size: 1, duration: 10, width: 1920, height: 1080, container: "mp4", hasVideo: true, hasAudio: true }
const kept = { ...DEFAULT_YOUTUBE_DRAFT, title: "Kept", visibility: "public" as const }

/** The form of a film that has a draft in its project. */
async function film(plan: object = {}) {
  const test = testProject(() => scene({ name: "Main" }))
  Object.assign(test.asked, {
    "social:state": vi.fn(async () => ({ accounts: [], connecting: null })),
    "publish:list": vi.fn(async () => []),
    "publish:schedule": vi.fn(async () => ({ plan, publishTime: "07:30" })),
    "publish:set-schedule": vi.fn(async (_id: string, publishAt: string) => Object.assign(plan, { publishAt })),
    "publish:records": vi.fn(async () => []),
    "publish:draft": vi.fn(async (_project: string, _scene: string, draft?: object) => draft ?? kept),
    "publish:start": vi.fn(async (request: object) => ({ id: "p1", ...request })),
    "publish:check-file": vi.fn(async () => ({ facts, problems: [], published: [] })),
  })
  const form = createYouTubeForm(test.project, "main")
  await form.reload()
  const saved = () => test.asked["publish:draft"]!.mock.calls.filter(([, , draft]) => draft).map(([, , draft]) => draft)
  return { ...test, form, saved }
}

test("letters are saved once they stop, an unread draft never, and an agent's text wins where it wrote", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] })
  const { form, saved, asked, tell } = await film()
  await form.save()
  expect(saved()).toEqual([])
  form.change({ title: "H" })
  form.change({ title: "Harbour" })
  await vi.advanceTimersByTimeAsync(400)
  expect(saved()).toEqual([{ ...kept, title: "Harbour" }])

  form.change({ title: "" })
  asked["publish:draft"]!.mockResolvedValue({ ...kept, title: "x".repeat(101) })
  await tell("publish:draft-changed", "film", "main")
  await vi.advanceTimersByTimeAsync(400)
  expect(form.isSuggested()).toBe(true)
  expect(form.problems(facts).filter(form.shows)).toMatchObject([{ field: "title" }])
  expect(saved()).toHaveLength(1)

  form.change({ description: "By hand" })
  const written = { ...kept, title: "The agent's" }
  asked["publish:draft"]!.mockResolvedValue(written)
  await tell("publish:draft-changed", "film", "main")
  await vi.advanceTimersByTimeAsync(400)
  vi.useRealTimers()
  expect(saved().slice(1)).toEqual([{ ...written, description: "By hand" }])
})

test("a fresh form blames nobody until Publish is pressed", async () => {
  const { form, asked } = await film()
  asked["publish:draft"]!.mockResolvedValue(null)
  await form.reload()
  expect(form.problems(facts).filter(form.shows)).toEqual([])
  expect(form.isReady(facts)).toBe(false)
  expect(form.problems(facts).filter(form.shows)).toMatchObject([{ message: "Give the video a title." }])
})

test("a project without a date gets tomorrow's, and one that is out is asked about first", async () => {
  const { form, asked } = await film()
  await form.setWhen("scheduled")
  const tomorrow = localIso(Date.now() + 86_400_000).slice(0, 10)
  expect(form.schedule()).toMatchObject({ mode: "scheduled", at: localAt(tomorrow, "07:30") })
  await form.setWhen("now")
  expect([form.schedule().mode, form.draft().visibility]).toEqual(["now", "public"])

  const out = await film({ stage: "published", publishAt: "2026-05-04" })
  const choosing = out.form.setWhen("scheduled")
  expect(question()?.body).toMatch(/^This project is published \(Mon, May 4, 2026\)/)
  question()!.answer(false)
  await choosing
  expect([out.form.schedule().mode, out.asked["publish:set-schedule"]!.mock.calls]).toEqual(["now", []])
  expect(asked["publish:set-schedule"]).toHaveBeenCalledOnce()
})

test("the file of a publish can be published again until the film changes, and a second video is asked about", async () => {
  const { form, asked, tell } = await film()
  await form.publish({ exportJobId: "e1" })
  expect(asked["publish:start"]!.mock.calls[0]![0]).toMatchObject({ exportJobId: "e1", draft: kept })
  const job = { id: "p1", projectId: "film", sceneId: "main", title: "Kept", file: "/film/a.mp4", state: "exporting" }
  await tell("publish:update", { ...job, exportJobId: "e1" } as PublishJobView)
  expect(form.source()).toEqual({ kind: "export" })
  await tell("publish:update", { ...job, state: "uploading" } as PublishJobView)
  expect(form.source()).toEqual({ kind: "file", path: "/film/a.mp4" })

  const confirming = form.confirm()
  expect(question()?.title).toBe("Publish it a second time?")
  question()!.answer(false)
  expect(await confirming).toBeNull()

  await tell("project:changed", "film")
  expect(form.source().kind).toBe("file")
  asked["project:compile"]!.mockResolvedValue({ ok: true, number: 2, code: "another film" })
  await tell("project:changed", "film")
  await settled()
  expect(form.source()).toEqual({ kind: "export" })
})

test("a preset is found again by its settings, and takes away what it doesn't have", () => {
  const draft = { ...DEFAULT_YOUTUBE_DRAFT, title: "One", tags: ["a", "b"], playlistId: "PL1" }
  const preset = (id: string, settings: object) => ({ id, name: id, platform: "youtube" as const, settings })
  const { title: _, description: __, ...common } = draft
  const plain = preset("plain", { categoryId: "22", visibility: "private", madeForKids: false })
  expect(matchingPreset(draft, [plain, preset("series", common)])?.id).toBe("series")
  expect(matchingPreset({ ...draft, tags: ["b", "a"] }, [preset("series", common)])).toBeUndefined()
  expect(matchingPreset({ ...draft, ...presetPatch(plain) }, [plain])?.id).toBe("plain")
})

test("days and times that aren't on the lists stand first", () => {
  expect(dateOptions("2027-03-01", "2027-01-01")[0]!.label).toMatch(/^Today, /)
  expect(dateOptions("2026-12-30", "2027-01-01")[0]).toMatchObject({ value: "2026-12-30" })
  expect(dateOptions("", "2027-01-01")).toHaveLength(120)
  expect([timeOptions("18:10")[0]!.value, timeOptions("18:15")[0]!.value]).toEqual(["18:10", "00:00"])
})
