import { expect, test } from "vitest"
import { DEFAULT_YOUTUBE_DRAFT } from "../../../../../shared/publish/draft"
import type { PublishJobView } from "../../../../../shared/publish/job"
import { momentLabel, publishStatus } from "./accounts"
import { guidePage } from "./guide-page"

const now = Date.UTC(2026, 10, 1)
const later = new Date(now + 86_400_000).toISOString()
const job = {
  ...{ id: "a", platform: "youtube", projectId: "film", file: "/a.mp4", title: "A", startedAt: 0, notes: [] },
  ...{ draft: { ...DEFAULT_YOUTUBE_DRAFT, visibility: "scheduled" }, account: { id: "UC", name: "Ada" } },
} as unknown as PublishJobView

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

test("the guide opens at a section that is named, and else at its top", () => {
  expect(guidePage("https://pelmor.example", "file-refused")).toBe(
    "https://pelmor.example/docs/publishing#file-refused",
  )
  expect(["", "Not One", undefined].map((name) => guidePage("", name))).toEqual(Array(3).fill("/docs/publishing"))
})
