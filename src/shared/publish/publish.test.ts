/*
 * Follows a YouTube publish from loose input to what is sent: drafts and files are checked, the
 * project's date is weighed against the draft's, and waiting videos are found among the records.
 * The cases share one fixed moment, one draft and one file, and override just the fields they are
 * about. Since that moment is passed in, the day on which the tests run doesn't matter.
 */
import { expect, test } from "vitest"
import { checkYouTubeDraft, checkYouTubeFile, checkYouTubeThumbnail, isShort, youtubeTagsLength } from "./checks"
import { DEFAULT_YOUTUBE_DRAFT, parseTags, privacyNote, readYouTubeDraft, youtubeVideoResource } from "./draft"
import { effectiveDraft, localAt, localIso, resolveSchedule, type ScheduledRecord, waitingVideo } from "./schedule"

const HOUR_MS = 3_600_000
/**
 * Months count from zero, so this is 1 November 2026, eleven days before the plan dates below.
 */
const now = Date.UTC(2026, 10, 1)
const draft = { ...DEFAULT_YOUTUBE_DRAFT, title: "Launch" }
const file = { size: 5e6, duration: 20, width: 1920, height: 1080, container: "mp4", hasVideo: true, hasAudio: true }

// The first film row is 100 characters but 200 UTF-16 units, so `length` would wrongly refuse it.
// "é" takes two bytes in UTF-8: 2501 of them make 5002. A schedule at exactly `now` counts as
// passed.
test.each([
  [{ title: "x".repeat(101) }, "The title is 101 characters; YouTube takes 100."],
  [{ title: "🎬".repeat(100) }, undefined],
  [{ title: "a <b>" }, "YouTube does not take < or > in a title."],
  [{ description: "é".repeat(2501) }, "5002 bytes"],
  [{ tags: Array.from({ length: 60 }, (_, i) => `video edit ${i}`) }, "The tags add up to"],
  [{ visibility: "scheduled" }, "Pick the date and time"],
  [{ visibility: "scheduled", publishAt: new Date(now).toISOString() }, "has passed. Pick a later time"],
  [{ visibility: "scheduled", publishAt: new Date(now + HOUR_MS).toISOString() }, undefined],
] as const)("a draft with %j", (more, problem) => {
  const found = checkYouTubeDraft({ ...draft, ...(more as object) }, now)
  // The list must hold exactly one message, so a second complaint about the same draft fails the
  // row too.
  expect(found.map(({ message }) => message)).toEqual(problem ? [expect.stringContaining(problem)] : [])
})

test.each([
  [{}, undefined],
  [{ hasVideo: false, container: "mp3" }, "no picture"],
  [{ hasVideo: false, damage: "Its index is missing." }, "Its index is missing."],
  [{ container: "gif" }, "YouTube does not take .gif files"],
  [{ duration: undefined }, "could not read how long"],
  [{ duration: 13 * 3600 }, "13 hours long; YouTube takes 12 hours"],
  [{ duration: 1200 }, "only from channels verified by phone"],
])("a file with %j", (more, problem) => {
  // Spreading `duration: undefined` overwrites the 20 seconds, which gives a file of unknown
  // length.
  const found = checkYouTubeFile({ ...file, ...more })
  expect(found.map(({ message }) => message)).toEqual(problem ? [expect.stringContaining(problem)] : [])
})

test("thumbnails, Shorts and tags are judged as YouTube does", () => {
  expect(checkYouTubeThumbnail({ size: 3 * 1024 ** 2, container: "webp" })).toHaveLength(2)
  expect([isShort({ duration: 180, width: 1080, height: 1080 }), isShort({ ...file, duration: 30 })]).toEqual([
    true,
    false,
  ])
  // The first spelling stays: "EDITING" falls to "editing", and the empty piece between two commas
  // is dropped.
  expect(parseTags(" editing, #Shorts,,  video   editor , EDITING ")).toEqual(["editing", "Shorts", "video editor"])
  // Commas between tags count, 1 + 1 + 2 = 4, and a tag with a space counts two more for quotes,
  // 12 + 2 = 14.
  expect([[], ["a", "bc"], ["video editor"]].map(youtubeTagsLength)).toEqual([0, 4, 14])
})

test("anything becomes a draft, and a scheduled one stays private until its time", () => {
  // The number is dropped and "A" repeats "a"; the other unusable values fall back to the
  // defaults, as "yes" is not `true`.
  const raw = { title: "T", tags: ["a", 3, "A", "b"], visibility: "everyone", categoryId: "x", madeForKids: "yes" }
  expect(readYouTubeDraft(raw)).toEqual({ ...DEFAULT_YOUTUBE_DRAFT, title: "T", tags: ["a", "b"] })
  const scheduled = { ...draft, visibility: "scheduled" as const, publishAt: "2026-11-12T18:00:00+05:30" }
  expect(youtubeVideoResource(scheduled).status).toMatchObject({
    privacyStatus: "private",
    publishAt: "2026-11-12T12:30:00.000Z",
  })
  // A scheduled video is expected to be private for now, and an unknown privacy gives nothing to
  // compare.
  expect([privacyNote("scheduled", "private"), privacyNote("public", undefined)]).toEqual([undefined, undefined])
})

test("the project's date decides, unless the person chose now; a schedule never turns into a public video", () => {
  // Worked out on this machine's clock, as the code does, so the test holds in any time zone.
  const at = localAt("2026-11-12", "07:30")
  const byDate = resolveSchedule(draft, { publishAt: "2026-11-12" }, "07:30", now)
  expect(byDate).toEqual({ mode: "scheduled", at, from: "plan", dateOnly: true })
  expect(effectiveDraft(draft, { publishAt: "2026-11-12" }, "07:30", now)).toMatchObject({
    visibility: "scheduled",
    publishAt: localIso(at),
  })
  // With no plan, a draft's own time that has passed resolves to "now"; the video must then be
  // private, not public.
  const older = { ...draft, visibility: "scheduled" as const, publishAt: new Date(now - HOUR_MS).toISOString() }
  expect(effectiveDraft(older, undefined, undefined, now).visibility).toBe("private")
  expect(resolveSchedule({ ...draft, publishNow: true }, { publishAt: "2026-11-12" }, "07:30", now).mode).toBe("now")
  expect(resolveSchedule(draft, { stage: "published", publishAt: "2026-11-12" }, "07:30", now).mode).toBe("now")
})

test("the newest video that is held back is the one that waits", () => {
  const record = (postId: string, more: Partial<ScheduledRecord> = {}): ScheduledRecord => ({
    ...{ platform: "youtube", postId, sceneId: "main", visibility: "scheduled", status: "processed" },
    ...{ publishAt: new Date(now + HOUR_MS).toISOString(), ...more },
  })
  // Records are listed oldest first, so the last one is the newest.
  expect(waitingVideo([record("a"), record("b")], now)?.postId).toBe("b")
  expect(waitingVideo([record("a"), record("b", { status: "deleted" })], now)?.postId).toBe("a")
  expect(waitingVideo([record("a", { privacy: "public" })], now)).toBeUndefined()
  expect(waitingVideo([record("a")], now, "other")).toBeUndefined()
})
