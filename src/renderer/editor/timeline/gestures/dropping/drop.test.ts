/*
 * Checks that the preview of a drop and the drop itself agree. Each case opens a small film, asks
 * landingOf where two files would go, adds them with addAssets and compares the lanes and times.
 * The timelines are opened once and shared by the cases.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import type { Asset } from "../../../../../shared/media/library"
import { addAssets, landingOf } from "../../../actions/add-assets"
import { openTimelines } from "../../test-timeline"

let timelines: Awaited<ReturnType<typeof openTimelines>>
beforeAll(async () => {
  timelines = await openTimelines()
})
afterAll(() => timelines.close())

const clip = (id: string, start: number, end: number) =>
  `<video id="${id}" src="a.mp4" start={${start}} end={${end}} />`
const FILMS = {
  free: clip("a", 0, 3),
  full: clip("a", 0, 9),
  "two lanes": clip("a", 0, 9) + clip("b", 1, 8),
  "under a caption": `${clip("a", 0, 9)}<captions id="words" start={0} end={9} />`,
}

test.each([
  ["free", 4, 1, ["V1", "V1"]],
  ["free", 2, 1, ["V1", "V1"]],
  ["free", 4, 3, ["V3", "V3"]],
  ["full", 4, 1, ["V2", "V2"]],
  ["full", 8, 1, ["V1", "V1"]],
  ["two lanes", 4, 1, ["V2", "V2"]],
  ["two lanes", 7, 2, ["V2", "V2"]],
  ["under a caption", 4, 1, ["V2", "V2"]],
] as const)("into the film that is %s, at %d s on V%d, files land where they show", async (film, time, lane, lanes) => {
  const { project, lying, does } = await opened(film)
  // Asked before the files are added, as adding them changes the film that the answer depends on.
  const shown = landingOf(project, ["new.mp4", "new.mp4"], time, { video: lane })!
  await does(() => addAssets(project, ["new.mp4", "new.mp4"], time, { video: lane }))
  // Relies on addAssets leaving the new clips selected, which tells them from those of the film.
  const added = new Set(project.selection.nodes().map(({ id }) => id))
  const landed = lying().filter(({ id, lane }) => added.has(id) && lane.startsWith("V"))
  expect(landed.map(({ lane, start, end }) => ({ lane, start, end }))).toEqual(
    shown.clips.map(({ lane, start, end }) => ({ lane: `V${lane}`, start, end })),
  )
  // The comparison above would also pass if preview and drop were wrong in the same way; the
  // table's lanes rule that out.
  expect(landed.map(({ lane }) => lane)).toEqual(lanes)
})

async function opened(film: keyof typeof FILMS) {
  const timeline = await timelines.open(FILMS[film])
  const { project } = timeline
  const file = { path: "new.mp4", kind: "video", probed: { duration: 2, width: 640, height: 360 } } as Asset
  // Every path now gives the same video of 2 s, so two files take up 4 s in a row.
  Object.assign(project.libraries, { knownAsset: () => file })
  return { project, lying: () => timeline.lying(), does: (edit: () => unknown) => timeline.does(edit) }
}
