/*
 * Checks the library's rules as plain functions, without drawing anything: the order of bins,
 * counts, search, sorting, and the texts of names and columns. The tests share a small tree of
 * three bins and four files, or make files of their own with `file`.
 */
import { expect, test } from "vitest"
import type { AssetKind, AssetProbe } from "../../../../shared/media/assets"
import type { Asset, Bin } from "../../../../shared/media/library"
import { columnText } from "./files/columns"
import { numberedEnd } from "./files/file-texts"
import { binPath, countIn, listRows } from "./order/bin-tree"
import { countLabel, kindsIn, searchAssets } from "./order/search"
import { nextSort, readSort, sortAssets, writeSort } from "./order/sort-assets"

/**
 * "Day 10" would come before "Day 2" if compared as text, so the pair shows that numbers are
 * sorted by value.
 */
const bins: Bin[] = [
  { id: "a", name: "Day 10" },
  { id: "b", name: "Day 2" },
  { id: "in", name: "Inside", parent: "a" },
]
/**
 * The path doubles as id and source. An empty bin is left out like a missing one, which lets later
 * tests pass "" to reach the kind.
 */
const file = (path: string, bin?: string, kind: AssetKind = "video", probed?: AssetProbe): Asset => ({
  ...{ id: path, path, source: path, kind },
  ...(bin && { bin }),
  ...(probed && { probed }),
})
/**
 * The accent here is a separate combining character, while the search below types it as one
 * capital letter; both have to meet.
 */
const assets = [file("out.mp4"), file("in/one.mp4", "in"), file("two.mp3", "a", "audio"), file("cafe\u0301.mp4", "b")]
const paths = (found: Asset[]) => found.map(({ path }) => path)

test("a list shows bins first, by number, and what is in the open ones", () => {
  const rows = listRows(bins, assets, undefined, new Set(["a", "in"]))
  expect(rows.map(({ bin, asset, depth }) => `${depth} ${bin?.name ?? asset?.path}`)).toEqual([
    ...["0 Day 2", "0 Day 10", "1 Inside", "2 in/one.mp4", "1 two.mp3", "0 out.mp4"],
  ])
  expect(binPath(bins, "in").map(({ id }) => id)).toEqual(["a", "in"])
  // Counts include nested bins: "a" has two.mp3 itself and in/one.mp4 through "in", which makes 2,
  // and undefined counts all 4.
  const count = countIn(bins, assets)
  expect([undefined, "a", "b", "in"].map(count)).toEqual([4, 2, 1, 1])
})

// In the last case the dot breaks the run of digits, so 97 stays and 29 doesn't.
test.each([
  ["interview.mp4", ""],
  ["A001_C0042.mov", "0042.mov"],
  ["take 12", "12"],
  ["life 29.97.mp4", "97.mp4"],
])("of the long name %s, '%s' stays in view", (name, end) => {
  expect(numberedEnd(name)).toBe(end)
})

// Each case gives bin, query, kind and the paths found. The second shows that case and outer
// blanks don't matter.
test.each([
  ["a", "", "all", ["in/one.mp4", "two.mp3"]],
  ["a", " IN/ ", "all", ["in/one.mp4"]],
  ["a", "", "audio", ["two.mp3"]],
  [undefined, "CAF\u00c9", "all", ["cafe\u0301.mp4"]],
] as const)("in %s a search for '%s' of kind %s finds %j", (bin, query, kind, found) => {
  expect(paths(searchAssets(bins, assets, { bin, query, kind }))).toEqual(found)
})

test("files sort by what is known of them, the others last whichever way", () => {
  // The still has the shortest duration yet comes last both ways. The two files of 15 seconds stay
  // in order of name even when descending.
  const timed = [
    file("still.png", undefined, "image", { duration: 1 }),
    file("34.mp4", undefined, "video", { duration: 34 }),
    file("60.mp3", undefined, "audio", { duration: 60 }),
    file("15 b.mp4", undefined, "video", { duration: 15 }),
    file("15 a.mp4", undefined, "video", { duration: 15 }),
  ]
  const sorted = (text: string) => paths(sortAssets(timed, readSort(text)))
  expect(sorted("duration")).toEqual(["15 a.mp4", "15 b.mp4", "34.mp4", "60.mp3", "still.png"])
  expect(sorted("-duration")).toEqual(["60.mp3", "34.mp4", "15 a.mp4", "15 b.mp4", "still.png"])
  expect(sorted("nonsense")[0]).toBe("15 a.mp4")
  expect(writeSort(nextSort(readSort("modified"), "modified"))).toBe("-modified")
  expect(writeSort(nextSort(readSort("-modified"), "fps"))).toBe("fps")
})

test("a column says what is known", () => {
  // Has no codec and no time of change, so those two columns are expected blank.
  const film = file("a.mp4", undefined, "video", {
    width: 1920,
    height: 1080,
    fps: 29.97,
    sampleRate: 44100,
    channels: 2,
  })
  expect((["size", "fps", "audio", "codec", "modified"] as const).map((key) => columnText(film, key))).toEqual([
    ...["1920 × 1080", "29.97 fps", "44.1 kHz Stereo", "", ""],
  ])
})

// A selection takes precedence over the number shown, and kinds come in a fixed order, not that of
// the files.
test("counts and kinds read as people say them", () => {
  expect(countLabel(1, { selected: 0 })).toBe("1 item")
  expect(countLabel(4, { shown: 2, selected: 0 })).toBe("2 of 4 items")
  expect(countLabel(4, { shown: 2, selected: 3 })).toBe("3 of 4 selected")
  expect(kindsIn([file("a", "", "image"), file("b", "", "video"), file("c", "", "image")])).toEqual(["video", "image"])
})
