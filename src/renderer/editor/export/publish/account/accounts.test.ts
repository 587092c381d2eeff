/*
 * Checks the wording of a publish, the list that keeps its record, the choice of failures that
 * still matter, and the address of the guide. Most tests call plain functions with a shared job
 * record, varied for each case. The one about the list needs a fake main process: it captures the
 * listeners, waits for the first answers and then sends updates itself.
 */
import { expect, test } from "vitest"
import { DEFAULT_YOUTUBE_DRAFT } from "../../../../../shared/publish/draft"
import type { PublishJobView } from "../../../../../shared/publish/job"
import type { Main } from "../../../project/main"
import { settled } from "../../../project/test-project"
import { failedPublishes, momentLabel, publishing, publishStatus } from "./accounts"
import { guidePage } from "./guide-page"

/**
 * Months count from 0 in Date.UTC, so 10 is November. The fixed moment is passed in as the current
 * time, and later lies exactly one day after it.
 */
const now = Date.UTC(2026, 10, 1)
const later = new Date(now + 86_400_000).toISOString()
const job = {
  ...{ id: "a", platform: "youtube", projectId: "film", file: "/a.mp4", title: "A", startedAt: 0, notes: [] },
  ...{ draft: { ...DEFAULT_YOUTUBE_DRAFT, visibility: "scheduled" }, account: { id: "UC", name: "Ada" } },
} as unknown as PublishJobView

// A kept publish time counts only while it lies ahead: a day after now the video is "Scheduled", a
// millisecond before now it is plainly "Private".
test.each<[Partial<PublishJobView>, string]>([
  [{ state: "uploading", progress: 0.1, sent: 150e6, size: 1.5e9 }, "Uploading · 10% · 150 MB of 1.50 GB"],
  [{ state: "uploading", progress: 0.1, status: "The connection dropped; trying again in 4 s." }, "The connection"],
  [{ state: "processing", progress: 0 }, "YouTube is processing it"],
  [{ state: "done", privacy: "private", keptPublishAt: later }, `Scheduled · public ${momentLabel(now + 86_400_000)}`],
  [{ state: "done", privacy: "private", keptPublishAt: new Date(now - 1).toISOString() }, "Published · Private"],
  [{ state: "failed", error: "No." }, "No."],
])("a publish says where it is (%#)", (more, line) => {
  expect(publishStatus({ ...job, ...more }, now)).toContain(line)
})

test("a publish stays the same record while it goes on, and a step that was left out is gone", async () => {
  const heard: Record<string, (value: never) => void> = {}
  const main = {
    // The list gets a copy of the job, so changes written into its record do not leak into the
    // constant that other tests use.
    invoke: async (channel: string) => (channel === "publish:list" ? [{ ...job }] : { accounts: [], connecting: null }),
    on: (event: string, listener: (value: never) => void) => {
      heard[event] = listener
    },
  } as unknown as Main
  const list = publishing(main)
  await settled()
  const [row] = list.jobsOf("film")
  heard["publish:update"]!({ ...job, status: "Cancelling…" } as never)
  expect([list.jobs()[0] === row, row!.status]).toEqual([true, "Cancelling…"])
  // This update has no status at all. Merely assigning its fields would leave "Cancelling…" in the
  // record, so missing ones have to be removed.
  heard["publish:update"]!({ ...job } as never)
  expect(row!.status).toBeUndefined()
  list.dismiss("a")
  // The row is gone without any message from the main process.
  expect(list.jobs()).toEqual([])
})

test("a publish that failed is looked after until the scene is published again", () => {
  const failed = { ...job, state: "failed", sceneId: "main" } as const
  // Failures count by scene: two scenes that failed give two entries, but a newer upload of the
  // same scene, listed first, clears the older failure.
  expect(failedPublishes([{ ...failed, sceneId: "short" }, failed])).toHaveLength(2)
  expect(failedPublishes([{ ...failed, state: "uploading" }, failed])).toEqual([])
  expect(failedPublishes([{ ...failed, isOffList: true }])).toEqual([])
})

test("the guide opens at a section that is named, and else at its top", () => {
  expect(guidePage("https://pelmor.example", "file-refused")).toBe(
    "https://pelmor.example/docs/publishing#file-refused",
  )
  // An empty name, one with capitals and a space, and none at all lead to the page without a
  // fragment.
  expect(["", "Not One", undefined].map((name) => guidePage("", name))).toEqual(Array(3).fill("/docs/publishing"))
})
