/*
 * Tests the YouTube form through the calls it makes and the events it hears, together with its
 * question, presets and menus. `film` builds a project whose main-process calls are stubs, creates
 * the form and loads it once. Tests then swap single answers, send events with `tell`, and look at
 * what the form shows or what the stubs were called with. The dialog is shared state: a call that
 * asks stays pending until question() is answered, so such tests keep its promise, wait with
 * settled(), answer, and then await it.
 */
import { expect, test, vi } from "vitest"
import { DEFAULT_YOUTUBE_DRAFT } from "../../../../../shared/publish/draft"
import type { PublishJobView, PublishRecord } from "../../../../../shared/publish/job"
import { localAt, localIso } from "../../../../../shared/publish/schedule"
import { scene, settled, testProject } from "../../../project/test-project"
import { question } from "../../../ui/dialog/ask"
import { dateOptions, timeOptions } from "./menus"
import { matchingPreset, presetPatch } from "./presets"
import { publishQuestion } from "./publish-question"
import { createYouTubeForm } from "./youtube-form"

/**
 * Facts of a file that raises no problem of its own, so what the tests find wrong comes from the
 * draft.
 */
const facts = { size: 1, duration: 10, width: 1920, height: 1080, container: "mp4", hasVideo: true, hasAudio: true }
const kept = { ...DEFAULT_YOUTUBE_DRAFT, title: "Kept", description: "By Ada.", visibility: "public" as const }
/**
 * The part of the export form that publish needs, with no media offline.
 */
const SENT = { path: () => "/film/a.mp4", checkOffline: async () => [] }

/** The form of a film that has a draft in its project. */
async function film(plan: object = {}) {
  const test = testProject(() => scene({ name: "Main" }))
  // The stubs share state in one place: set-schedule writes into `plan`, so a later
  // publish:schedule returns the new date. publish:draft serves for both reading and saving, told
  // apart by the third argument: with a draft it is a save and echoes it, without one it returns
  // `kept`.
  Object.assign(test.asked, {
    "social:state": vi.fn(async () => ({ accounts: [], connecting: null })),
    "publish:list": vi.fn(async () => []),
    "publish:schedule": vi.fn(async () => ({ plan, publishTime: "07:30" })),
    "publish:set-schedule": vi.fn(async (_id: string, publishAt: string) => Object.assign(plan, { publishAt })),
    "publish:records": vi.fn(async () => []),
    "publish:draft": vi.fn(async (_project: string, _scene: string, draft?: object) => draft ?? kept),
    "publish:first-draft": vi.fn(async () => ({ ...DEFAULT_YOUTUBE_DRAFT, title: "Film" })),
    "publish:credits": vi.fn(async () => [{ name: "tide.mp3", text: "Tide by Ada (CC BY 4.0)", creator: "Ada" }]),
    "publish:held": vi.fn(async () => []),
    "publish:current-film": vi.fn(async () => "/film/a.mp4"),
    "publish:start": vi.fn(async (request: object) => ({ id: "p1", exportJobId: "e1", ...request })),
    "publish:check-file": vi.fn(async () => ({ facts, problems: [], published: [] })),
  })
  const form = createYouTubeForm(test.project, "main")
  await form.reload()
  // Leaves out the calls that merely read, which pass no draft.
  const saved = () => test.asked["publish:draft"]!.mock.calls.filter(([, , draft]) => draft).map(([, , draft]) => draft)
  return { ...test, form, saved }
}

test("letters are saved once they stop, an unread draft never, and an agent's text wins where it wrote", async () => {
  // Just the two timer functions are faked; promises and the clock stay real.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] })
  const { form, saved, asked, tell } = await film()
  // Nothing was changed since the draft was read, so saving has nothing to send.
  await form.save()
  expect(saved()).toEqual([])
  form.change({ title: "H" })
  form.change({ title: "Harbour" })
  // Both changes fall within one wait, so a single save with the last text goes out.
  await vi.advanceTimersByTimeAsync(400)
  expect(saved()).toEqual([{ ...kept, title: "Harbour" }])

  // The empty title is still unsaved when the agent's longer one arrives. The agent changed that
  // same field, so its text stays and the empty one is not sent: the count of saves remains at
  // one.
  form.change({ title: "" })
  asked["publish:draft"]!.mockResolvedValue({ ...kept, title: "x".repeat(101) })
  await tell("publish:draft-changed", "film", "main")
  await vi.advanceTimersByTimeAsync(400)
  expect(form.isSuggested()).toBe(true)
  // Nobody pressed Publish, yet the title is blamed: reloading for an agent marks the fields it
  // may write as touched.
  expect(form.problems(facts).filter(form.shows)).toMatchObject([{ field: "title" }])
  expect(saved()).toHaveLength(1)

  // Here the two wrote different fields. The agent's description equals the one read before, so
  // the typed one survives, and one save carries its title and the typed description together.
  form.change({ description: "By hand" })
  const written = { ...kept, title: "The agent's" }
  asked["publish:draft"]!.mockResolvedValue(written)
  await tell("publish:draft-changed", "film", "main")
  await vi.advanceTimersByTimeAsync(400)
  vi.useRealTimers()
  expect(saved().slice(1)).toEqual([{ ...written, description: "By hand" }])
})

test("a fresh form has the project's title and the credits that are owed, and blames nobody until Publish", async () => {
  const { form, asked } = await film()
  // Null means that no draft is kept yet, which sends the form to publish:first-draft.
  asked["publish:draft"]!.mockResolvedValue(null)
  await form.reload({ isShort: true })
  // The last argument is the isShort that was passed to reload.
  expect(asked["publish:first-draft"]).toHaveBeenCalledWith("film", "main", true)
  expect(form.draft()).toMatchObject({ title: "Film", description: "Tide by Ada (CC BY 4.0)" })
  // Now the first draft has no title. That is a problem at once, but it is not shown until isReady
  // has failed.
  asked["publish:first-draft"]!.mockResolvedValue(DEFAULT_YOUTUBE_DRAFT)
  await form.reload()
  expect(form.problems(facts).filter(form.shows)).toEqual([])
  expect(form.isReady(facts)).toBe(false)
  expect(form.problems(facts).filter(form.shows)).toMatchObject([{ message: "Give the video a title." }])
  // Emptying the description drops the credit line, which is a warning and not an error;
  // addCredits puts it back.
  form.change({ description: "" })
  expect(form.problems(facts)).toContainEqual(expect.objectContaining({ field: "description", level: "warning" }))
  form.addCredits()
  expect(form.missingCredits()).toEqual([])
})

test("a project without a date gets tomorrow's, and one that is out is asked about first", async () => {
  const { form, asked } = await film()
  await form.setWhen("scheduled")
  // 86,400,000 ms are one day, and the first ten characters of the ISO text are its date. The time
  // of 07:30 comes from the publishTime of the stub.
  const tomorrow = localIso(Date.now() + 86_400_000).slice(0, 10)
  expect(form.schedule()).toMatchObject({ mode: "scheduled", at: localAt(tomorrow, "07:30") })
  await form.setWhen("now")
  expect([form.schedule().mode, form.draft().visibility]).toEqual(["now", "public"])

  const out = await film({ stage: "published", publishAt: "2026-05-04" })
  // Not awaited yet, because setWhen waits for the answer to its question.
  const choosing = out.form.setWhen("scheduled")
  await settled()
  expect(question()?.body).toMatch(/^This project is published \(Mon, May 4, 2026\)/)
  question()!.answer(false)
  await choosing
  // Declining leaves the mode at "now" and writes no date.
  expect([out.form.schedule().mode, out.asked["publish:set-schedule"]!.mock.calls]).toEqual(["now", []])
  // This is the first form again: choosing the date wrote it once, and going back to "now" wrote
  // nothing.
  expect(asked["publish:set-schedule"]).toHaveBeenCalledOnce()
})

test("the first click waits for the plan, and what is scheduled goes out now as it was to be: public", async () => {
  // A year this far off keeps the video waiting whenever the test runs.
  const { form, asked } = await film({ publishAt: "2999-01-01T07:30:00Z" })
  const account = { id: "UC", name: "Ada" }
  const publishAt = "2999-01-01T07:30:00Z"
  const waits = { postId: "v1", title: "Old", publishAt, account, platform: "youtube", visibility: "scheduled" }
  const record = { ...waits, status: "processed", privacy: "private" } as PublishRecord
  asked["publish:records"]!.mockResolvedValue([record])
  asked["publish:held"]!.mockResolvedValue([{ ...record, isThisCut: true }])
  asked["social:state"]!.mockResolvedValue({ accounts: [{ platform: "youtube", profile: account }], connecting: null })
  asked["publish:draft"]!.mockResolvedValue({ ...kept, visibility: "private" })
  // Left running, so that the click on the next line comes while the plan is still loading. The
  // plan has a date already, and setting one would mean that the click didn't wait for it.
  void form.reload()
  await form.setWhen("scheduled")
  expect(asked["publish:set-schedule"]).not.toHaveBeenCalled()
  await settled()
  await form.setWhen("now")
  // The draft says private, but a video that waits was going to be public, so "now" offers that.
  // Returning to the schedule brings the draft's own choice back.
  expect(form.draft().visibility).toBe("public")
  await form.setWhen("scheduled")
  expect(form.draft().visibility).toBe("private")
})

test("the file of a publish is the film until anything that it was made from changes", async () => {
  const { form, asked, tell } = await film()
  await form.publish(SENT)
  // Reads the last call anew each time, as the test publishes twice.
  const sent = () => asked["publish:start"]!.mock.calls.at(-1)![0]
  expect(sent()).toMatchObject({ film: { path: "/film/a.mp4", allowOffline: false }, draft: kept })
  const job = { id: "p1", projectId: "film", sceneId: "main", title: "Kept", file: "/film/a.mp4", state: "exporting" }
  await tell("publish:update", { ...job, exportJobId: "e1" } as PublishJobView)
  // The source stays the export while the job runs, and turns into the written file when it is
  // done.
  expect(form.source()).toEqual({ kind: "export" })
  await tell("publish:update", { ...job, state: "done" } as PublishJobView)
  expect(form.source()).toEqual({ kind: "file", path: "/film/a.mp4" })

  await tell("project:changed", "film")
  await settled()
  // The project changed, but publish:current-film still names the file, so it is kept as the
  // source.
  expect(form.source().kind).toBe("file")
  // A narration that is spoken anew is another file under the same name.
  asked["publish:current-film"]!.mockResolvedValue(null)
  await tell("project:assets-changed", "film")
  await settled()
  expect(form.source()).toEqual({ kind: "export" })

  form.setSource({ kind: "file", path: "/else.mp4" })
  await form.publish(SENT)
  // A file chosen by hand is sent as `file`, without the `film` part that asks for an export.
  expect(sent()).toMatchObject({ file: "/else.mp4" })
})

test("one question tells all that will come of a publish", async () => {
  const { form, asked } = await film({ publishAt: "2999-01-01" })
  const account = { id: "UC", name: "Ada" }
  const held = { postId: "v1", title: "Old", publishAt: "2999-01-01T07:30:00Z", account }
  asked["publish:held"]!.mockResolvedValue([held])
  const offline = [{ src: "a.mp4", name: "a.mp4", clips: ["a"], reason: "" }]
  // No account is connected in this form, so the held video counts as one on another channel.
  const publishing = form.publish({ ...SENT, checkOffline: async () => offline })
  await settled()
  expect(question()).toMatchObject({ title: "Publish beside the scheduled video?", confirm: "Publish Both" })
  // Both sentences stand in one body, while title and button come from the first.
  expect(question()?.body).toMatch(/on the channel "Ada".*1 clip is offline: a.mp4/)
  question()!.answer(false)
  await publishing
  expect(asked["publish:start"]).not.toHaveBeenCalled()

  // With the channel connected, the same video is one to replace.
  const plan = { schedule: form.schedule(), channel: "UC", held: [held as unknown as PublishRecord], offline: [] }
  expect(publishQuestion(plan)).toMatchObject({ confirm: "Publish and Replace", danger: true })
  // The same record twice is enough to get the wording for several.
  expect(publishQuestion({ ...plan, held: [...plan.held, ...plan.held] })?.title).toBe("Replace 2 scheduled videos?")
  expect(publishQuestion({ ...plan, held: [] })).toBeUndefined()
  const [there] = plan.held
  // As `there`, the video is changed and not deleted, hence no danger.
  expect(publishQuestion({ ...plan, there, visibility: "public" })).toMatchObject({
    ...{ confirm: "Make Public", danger: false },
    body: expect.stringContaining("nothing is uploaded again"),
  })
})

test("a preset is found again by its settings, and takes away what it doesn't have", () => {
  const draft = { ...DEFAULT_YOUTUBE_DRAFT, title: "One", tags: ["a", "b"], playlistId: "PL1" }
  const preset = (id: string, settings: object) => ({ id, name: id, platform: "youtube" as const, settings })
  const { title: _, description: __, ...common } = draft
  const plain = preset("plain", { categoryId: "22", visibility: "private", madeForKids: false })
  // Both presets are offered, and the one that has the draft's tags and playlist is the match.
  expect(matchingPreset(draft, [plain, preset("series", common)])?.id).toBe("series")
  // Tags in another order are other settings.
  expect(matchingPreset({ ...draft, tags: ["b", "a"] }, [preset("series", common)])).toBeUndefined()
  // The patch of the plain preset has to clear the tags and the playlist, or the draft would not
  // match it afterwards.
  expect(matchingPreset({ ...draft, ...presetPatch(plain) }, [plain])?.id).toBe("plain")
})

test("days and times that aren't on the lists stand first", () => {
  expect(dateOptions("2027-03-01", "2027-01-01")[0]!.label).toMatch(/^Today, /)
  // A day before today isn't on the list and is put on top, so that the field can show it.
  expect(dateOptions("2026-12-30", "2027-01-01")[0]).toMatchObject({ value: "2026-12-30" })
  expect(dateOptions("", "2027-01-01")).toHaveLength(120)
  // 18:10 isn't on the list and is put before it; 18:15 is, so the list starts at midnight as
  // usual.
  expect([timeOptions("18:10")[0]!.value, timeOptions("18:15")[0]!.value]).toEqual(["18:10", "00:00"])
})
