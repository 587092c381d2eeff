/*
 * Checks markers from the dialog to the report: timecodes are read into seconds, a draft is turned
 * into only the props that changed, markers are stepped through with half a frame of tolerance,
 * and the table is written out. The drafts all start from one shared marker, so each case shows
 * what a single change writes.
 */
import { expect, test } from "vitest"
import type { Marker } from "../../../../runtime/timing/markers"
import { draftOf, draftProps, type MarkerDraft, readTimecode } from "./marker-draft"
import { isFromLoop, markersAt, nextMarker, previousMarker } from "./markers"
import { markerCsv } from "./markers-report"

const NTSC = 30000 / 1001

const marker = (props: Partial<Marker>): Marker => ({
  source: `index.tsx:${props.id}`,
  keyed: false,
  time: 0,
  duration: 0,
  name: "",
  comment: "",
  label: "Green",
  color: "#36c24a",
  ...props,
})

// At the NTSC rate a timecode still counts 30 frames to the second: 00:00:24:08 is 24 * 30 + 8 =
// 728 frames, which are then divided by the true rate.
test.each([
  ["00:01:02:15", 30, 62.5],
  [" 01:00:00:00 ", 24, 3600],
  ["00:00:00:29", NTSC, 29 / NTSC],
  ["00:00:24:08", NTSC, 728 / NTSC],
  ["1:2", 30, undefined],
  ["00:00:60:00", 30, undefined],
  ["00:60:00:00", 30, undefined],
  ["00:00:00:30", 30, undefined],
  ["", 30, undefined],
])("the timecode %j at %f", (text, fps, seconds) => {
  expect(readTimecode(text, fps)).toBe(seconds)
})

test("markers are gone through by frames", () => {
  const [one, two, three] = [1, 2, 3].map((time) => marker({ id: `m${time}`, time })) as [Marker, Marker, Marker]
  const all = [one, two, three]
  expect(markersAt(all, 2.01, 30)).toEqual([two])
  // Half a frame at 30 fps is about 0.017 s, so 1.99 already counts as standing on the marker at
  // 2, and the next one is at 3.
  expect([1.99, 2, 3].map((time) => nextMarker(all, time, 30))).toEqual([three, three, undefined])
  expect([2.01, 2, 1].map((time) => previousMarker(all, time, 30))).toEqual([one, one, undefined])
  expect([one, two].map((each) => isFromLoop([one, two, { ...one, time: 5 }], each))).toEqual([true, false])
})

/**
 * 0.03 s is shown as frame 1, which would read back as 0.033. Texts are compared, not seconds, so
 * an untouched time isn't written.
 */
const before = draftOf(marker({ time: 0.03, duration: 2, name: "Old" }), 30)

test.each([
  ["nothing", {}, { props: {} }],
  ["a name that is gone, and a colour", { name: "", color: "red" }, { props: { name: undefined, color: "red" } }],
  ["no length any more", { duration: " " }, { props: { duration: undefined } }],
  ["another time", { time: "00:00:05:15" }, { props: { time: 5.5 } }],
  ["a time that can't be read", { time: "soon" }, { error: "Enter the time as HH:MM:SS:FF." }],
  [
    "a duration that can't be read",
    { duration: "2s" },
    { error: "Enter the duration as HH:MM:SS:FF, or leave it empty for a point marker." },
  ],
  ["no colour", { color: "reddish" }, { error: "Pick a colour." }],
] satisfies [string, Partial<MarkerDraft>, object][])("a marker's dialog writes %s", (_name, changes, written) => {
  expect(before).toMatchObject({ time: "00:00:00:01", duration: "00:00:02:00" })
  expect(draftProps({ ...before, ...changes }, 30, before)).toEqual(written)
})

test("the report keeps every text as it is, and none as a formula", () => {
  const note = marker({
    id: "a",
    time: 1.5,
    duration: 2,
    name: "=SUM(A1)",
    comment: 'one\r\nthe "second"',
    label: "Orange",
  })
  // Splits only at line breaks behind a closing quote, so the one within the comment stays. The
  // break that ends the last row leaves the empty string.
  const [header, ...rows] = markerCsv("Main, cut", [note], 30).split(/(?<=")\r\n/)
  expect(header).toMatch(/^"Scene","Marker ID",.*"Frame Rate"$/)
  expect(rows).toEqual([
    `"Main, cut","a","'=SUM(A1)","one\r\nthe ""second""","Orange","00:00:01:15","00:00:03:15","60","1.5","2","30"`,
    "",
  ])
  expect(markerCsv("Main", [marker({ time: 728 / NTSC })], NTSC)).toMatch(/"00:00:24:08","00:00:24:08".*"29.97"\r\n$/)
})
