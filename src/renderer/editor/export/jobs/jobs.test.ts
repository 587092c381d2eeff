/*
 * Checks what is said about an export and how its record is kept. Two tables feed hand-built
 * records to the functions that word a status and a failure, which need no setup. The last test
 * builds the job list on a fake main process that answers with two jobs and hands over its
 * listeners, so the test itself decides when an update or a removal arrives. Its steps build on
 * one another and run on fake timers.
 */
import { expect, test, vi } from "vitest"
import { masterNotes } from "../../../../main/export/mix/loudness-notes"
import { CUT_OFF, type JobView } from "../../../../shared/export/job"
import type { Main } from "../../project/main"
import { createExportJobs } from "./export-jobs"
import { failureSentence, jobStatus } from "./job-status"

/**
 * The start is the epoch, so a clock of 20,000 ms means that 20 seconds have passed. At a progress
 * of 0.5 as much again is left, which gives the "about 0:20 left" of the first row.
 */
const job = (jobId: string, more: Partial<JobView> = {}): JobView => ({
  jobId,
  projectId: "film",
  scene: "main",
  path: `/film/exports/${jobId}.mp4`,
  state: "rendering",
  progress: 0.5,
  startedAt: new Date(0).toISOString(),
  ...more,
})
const done = (lufs: number, truePeak: number, target: number, plainNotes?: string[]) =>
  job("a", { state: "done", audio: { lufs, truePeak, target, plainNotes } })

/**
 * The message is empty, so the expected text has to be built from the numbers: 2.3 becomes "+2.3
 * dBFS" and the range [1, 2] becomes "1-2 s".
 */
const CLIPPING = {
  issues: [
    {
      code: "audio-clipping" as const,
      severity: "warning" as const,
      message: "",
      ranges: [[1, 2]] as [number, number][],
    },
  ],
  ...{ peakDb: 2.3, lufs: -14, beds: [] },
}

test.each([
  [job("a"), "Rendering · 50% · about 0:20 left"],
  [job("a", { progress: 0.01 }), "Rendering · 1%"],
  [job("a", { stage: { kind: "loudness", progress: 0.42 } }), "Measuring the loudness · 42%"],
  [job("a", { state: "encoding", progress: 0.98 }), "Finishing the file · 98%"],
  [done(-14, -3.1, -14), "Done · -14 LUFS · -3.1 dBTP"],
  [done(-9.5, -1.4, -8), "Done · -9.5 LUFS (aimed at -8) · -1.4 dBTP"],
  [done(-14, -1.1, -14, ["The mix peaks"]), "Done · -14 LUFS · -1.1 dBTP. Check the sound: The mix peaks."],
  [
    done(-14, -1.1, -14, masterNotes(CLIPPING, { gainDb: 0, ceilingDb: -1 }, -14, "person")),
    /peaks at \+2\.3 dBFS \(1-2 s\)\. The limiter .* Lower the clips there, and export again\.$/,
  ],
  [done(-14, 0.5, -14), /^Done, but the sound clips: it peaks at \+0\.5 dBTP\./],
  [
    job("a", { state: "done", offline: [{ src: "b", name: "b.mp4", clips: [], reason: "" }] }),
    "Done, with a Media Offline slate: 1 clip is offline: b.mp4.",
  ],
])("an export says where it is (%#)", (job, expected) => {
  // A string may occur anywhere in the status, while the regular expressions use ^ or $ where its
  // beginning or end matters.
  expect(jobStatus(job, 20_000)).toMatch(expected)
})

// A known kind of failure decides the sentence before the error text does: "interrupted" drops
// "Reworded.", whereas "disk" passes its error on unchanged.
test.each<[Partial<JobView>, string]>([
  [{}, "The export failed without a reason. Try again, and check the app log if it fails again."],
  [{ error: "Scene is gone" }, "The export failed: Scene is gone."],
  [{ failure: { why: "interrupted" }, error: "Reworded." }, `${CUT_OFF}.`],
  [{ failure: { why: "disk" }, error: "The disk of /films is full." }, "The disk of /films is full."],
  [
    { failure: { why: "encoder", reason: "Unknown encoder 'libx265'" } },
    "ffmpeg could not write the file: Unknown encoder 'libx265'. Check the settings and the folder, then try again.",
  ],
  [
    { failure: { why: "forbidden", path: "/System" } },
    "Pelmor may not write to /System. Choose a folder you own, then export again.",
  ],
])("a failure is a sentence (%#)", (failed, expected) => {
  expect(failureSentence(failed)).toBe(expected)
})

test("jobs keep their places while they go on, and what has ended leaves Program after a while", async () => {
  // The clock is replaced before the list is created, so that timers it starts can be moved on by
  // hand.
  vi.useFakeTimers()
  const heard: Record<string, (value: never) => void> = {}
  const main = {
    invoke: async () => [job("old", { state: "failed" }), job("a")],
    on: (event: string, listener: (value: never) => void) => {
      heard[event] = listener
    },
  } as unknown as Main
  const jobs = createExportJobs(main)
  // Moves no time, but lets the promise of the first list resolve before anything is read from it.
  await vi.advanceTimersByTimeAsync(0)
  const tell = (job: JobView) => heard["jobs:update"]!(job as never)
  const names = (list: readonly JobView[]) => list.map(({ jobId }) => jobId).join(" ")
  const film = { id: "film" }
  expect([names(jobs.of(film)), names(jobs.shownOverProgram(film))]).toEqual(["a old", "a"])

  tell(job("b"))
  // With b in front, index 1 holds a. The next update has to change this very object, so the
  // reference taken here reads 0.6 afterwards.
  const row = jobs.all()[1]
  tell(job("a", { progress: 0.6 }))
  expect([names(jobs.of(film)), jobs.all()[1] === row, row?.progress]).toEqual(["b a old", true, 0.6])

  tell(job("a", { state: "done" }))
  tell(job("b", { state: "failed" }))
  // Nine seconds are enough for the finished a to leave Program, while the failed b stays. The
  // full list still holds both.
  vi.advanceTimersByTime(9000)
  expect([names(jobs.of(film)), names(jobs.shownOverProgram(film))]).toEqual(["b a old", "b"])
  heard["jobs:removed"]!(["b"] as never)
  expect(names(jobs.of(film))).toBe("a old")
  vi.useRealTimers()
})
