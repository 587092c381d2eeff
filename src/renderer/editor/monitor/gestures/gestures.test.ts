/*
 * Drags elements with a real pointer and compares where they show on the monitor, and what the
 * source says, with where the pointer went. Most films are hard cases for this: groups that are
 * turned, scaled or flipped, keyframes, and an animation on the first frame. One monitor serves
 * all tests, so each shows its own film first. The source is awaited after a drag, before places
 * that depend on the written result are measured.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { openMonitor, type TestMonitor } from "../test-monitor"

let monitor: TestMonitor
beforeAll(async () => {
  monitor = await openMonitor()
})
afterAll(() => monitor.close())

/** Turned and scaled by groups, with a neighbour beside it that the groups turn about, too. */
const NESTED = `<group id="outer" x={500} y={200} rotation={30} scale={1.5}>
        <rect id="near" x={260} y={20} width={60} height={60} fill="#305070" />
        <group id="inner" x={40} y={60} scaleX={0.8} scaleY={0.8} rotation={-75}>
          <rect id="box" x={20} y={10} width={80} height={40} rotation={10} fill="#c04040" />
          <rect id="beside" x={150} y={90} width={30} height={30} fill="#40c040" />
        </group>
      </group>`

/** How the picture of \`box\` is turned and how much larger than its numbers it is. */
const TURN = ((30 - 75 + 10) * Math.PI) / 180
/**
 * Both groups' scales together: at a zoom of 1 the box, 80 wide, shows 96 pixels wide.
 */
const SCALE = 1.5 * 0.8

/**
 * Mirrored left to right and turned by 180 degrees, the outer group comes out upside down. The
 * inner one loses its turn.
 */
const FLIPPED = NESTED.replace("rotation={30}", "scaleX={-1} rotation={180}").replace("rotation={-75}", "")

test.each([
  ["turned", NESTED, 0.5],
  ["turned", NESTED, 1],
  ["turned", NESTED, 4],
  ["flipped and upside down", FLIPPED, 1],
])(
  "in a group that is %s, what is dragged stays under the pointer, and the rest where it is",
  async (_name, film, zoom) => {
    await monitor.show(film)
    await monitor.look("box", zoom)
    // The neighbours are measured before the drag too: a group's middle depends on all that it
    // holds, so dragging the box could shift them.
    const [before, near, beside] = [
      await monitor.middle("box"),
      await monitor.middle("near"),
      await monitor.middle("beside"),
    ]
    const to = { x: before.x + 90, y: before.y - 50 }
    await monitor.drag(before, to, ["Control"])
    // Matches only when x is no longer 20, so it waits for the drag to be written and can't be met
    // by the film as it was.
    await monitor.written(/id="box" x=\{(?!20\})-?\d+\} y=\{-?\d+\} width/)
    // Places are whole numbers: half of one, as it shows, is as near as it gets.
    const half = 0.75 * SCALE * zoom + 0.5
    const [after, ...others] = [
      await monitor.middle("box"),
      await monitor.middle("near"),
      await monitor.middle("beside"),
    ]
    expect(Math.hypot(after!.x - to.x, after!.y - to.y)).toBeLessThan(half)
    // Neighbours get less leeway than the box: at a zoom of 4 they may be off by 1 pixel, the box
    // by 0.75 * 1.2 * 4 + 0.5 = 4.1.
    for (const [i, was] of [near, beside].entries()) {
      expect(Math.hypot(others[i]!.x - was.x, others[i]!.y - was.y)).toBeLessThan(0.2 * zoom + 0.2)
    }
  },
)

test.each([0.5, 1, 4])("at %f times its size, a corner follows the pointer and the other stays", async (zoom) => {
  await monitor.show(NESTED)
  await monitor.look("box", zoom)
  // Goes from the middle of the box by half its size, turned by TURN; 1 gives the bottom right
  // corner and -1 the top left. At a zoom of 1 the halves are 48 and 24 pixels, which puts the
  // first corner about 53.1 to the right of the middle and 7.9 above it.
  const cornerOf = async (share: 1 | -1) => {
    // The size is read from the source each time, so after the drag the corners are those of the
    // new size.
    const [, width, height] = /id="box".* width=\{(\d+)\} height=\{(\d+)\}/.exec(await monitor.source())!.map(Number)
    const middle = await monitor.middle("box")
    const [w, h] = [(share * width! * SCALE * zoom) / 2, (share * height! * SCALE * zoom) / 2]
    return {
      x: middle.x + Math.cos(TURN) * w - Math.sin(TURN) * h,
      y: middle.y + Math.sin(TURN) * w + Math.cos(TURN) * h,
    }
  }
  const [pulled, still] = [await cornerOf(1), await cornerOf(-1)]
  const to = { x: pulled.x + 70, y: pulled.y + 60 }
  await monitor.drag(pulled, to)
  await monitor.written(/id="box" .*width=\{(?!80)/)
  const [now, kept] = [await cornerOf(1), await cornerOf(-1)]
  const near = 1.5 * SCALE * zoom + 0.5
  expect(Math.hypot(now.x - to.x, now.y - to.y)).toBeLessThan(near)
  expect(Math.hypot(kept.x - still.x, kept.y - still.y)).toBeLessThan(near)
})

test("what is dragged near the middle of the frame lies on it, and is written in whole numbers", async () => {
  await monitor.show(`<rect id="box" x={100} y={100} width={400} height={200} fill="#c04040" />`)
  const [from, frame] = [await monitor.middle("box"), await monitor.middle("main")]
  await monitor.drag(from, { x: frame.x + 4, y: frame.y - 5 })
  // Exactly centred: (1920 - 400) / 2 = 760 and (1080 - 200) / 2 = 440, though the pointer stopped
  // 4 and 5 pixels beside the middle.
  await monitor.written('id="box" x={760} y={440} width')
})

test("a frame is pulled as it was seen at the press, though the view follows it", async () => {
  await monitor.show(`<rect id="box" width={400} height={200} fill="#c04040" />`)
  await monitor.page.evaluate(() => __pelmorEditor.project()!.selection.select("index.tsx:main"))
  const { x, y } = await monitor.middle("main")
  // Half of the 976 pixels that the fitted frame is wide.
  const edge = x + 488
  await monitor.drag({ x: edge, y }, { x: edge - 244, y }, ["Control"])
  // 244 pixels are a quarter of the frame's width as it showed at the press, so 1920 shrinks to
  // 1440. Reckoned with a view that changes during the drag, it would be another number.
  await monitor.written(/id="main".* width=\{144[01]\} height=\{1080\}/)
})

test("a drag of what has keyframes moves it under the pointer, and makes a key at the playhead", async () => {
  await monitor.show(`<rect id="box" y={300} width={100} height={100} fill="#c04040" end={8}>
        <keyframeTrack id="track" property="x">
          <keyframe id="first" time={0} value={100} />
          <keyframe id="last" time={4} value={900} />
        </keyframeTrack>
      </rect>`)
  // Halfway between the two keys, where x is 500. The drag of 61 pixels is 120 units at 976 /
  // 1920, hence the key of 620 below.
  await monitor.page.evaluate(() => __pelmorEditor.project()!.playback.setTime(2))
  const from = await monitor.middle("box")
  const to = { x: from.x + 61, y: from.y }
  await monitor.drag(from, to, ["Control"])
  // Checked here and again once the key is written, so that a jump between the two would show.
  expect(Math.abs((await monitor.middle("box")).x - to.x)).toBeLessThan(1)
  await monitor.written(/<keyframe(?=[^>]* time=\{2\})(?=[^>]* value=\{620\})/)
  expect(Math.abs((await monitor.middle("box")).x - to.x)).toBeLessThan(1)
})

test("what grows from nothing is moved and pulled on its first frame as it will stand, and not what lies below", async () => {
  const box = `id="box" x={400} y={300} width={400} height={200} fill="#c04040"`
  await monitor.show(`<rect id="below" width={1920} height={1080} fill="#305070" />
      <rect ${box}><animation id="in" type="spin" /></rect>`)
  await monitor.page.evaluate(() => __pelmorEditor.project()!.selection.select("index.tsx:box"))
  const from = await monitor.middle("box")
  // Pixels for one unit of the frame: the middles lie at 960 and at 400 + 200 = 600, so 360 units
  // apart.
  const pixel = ((await monitor.middle("main")).x - from.x) / (1920 / 2 - 600)
  const to = { x: from.x + 100 * pixel, y: from.y }
  await monitor.drag(from, to, ["Control"])
  await monitor.written(/id="box" x=\{(499|500|501)\}/)
  // The right edge of the moved box, half of its width of 400 away from the middle.
  const edge = { x: to.x + 200 * pixel, y: to.y }
  await monitor.drag(edge, { x: edge.x + 100 * pixel, y: edge.y }, ["Control"])
  expect(await monitor.written(/id="box" .*width=\{(499|500|501)\}/)).toContain('id="below" width={1920}')
})

test("a way through the picture is known in groups that are turned and scaled", async () => {
  await monitor.show(NESTED)
  const way = await monitor.page.evaluate(() => {
    const project = __pelmorEditor.project()!
    return project.canvas()!.wayIn(project.picture.node("index.tsx:box")!, { x: 30, y: 0 })
  })
  // The turn of the box itself is left out, as its place counts in the inner group. At -45 degrees
  // a way of 30 to the right becomes about 17.7 in both x and y, after division by 1.2.
  const turn = ((30 - 75) * Math.PI) / 180
  expect(way.x).toBeCloseTo((30 * Math.cos(turn)) / SCALE)
  expect(way.y).toBeCloseTo((-30 * Math.sin(turn)) / SCALE)
})

test("a click and a quick drag move a group, and don't go into it", async () => {
  await monitor.show(
    `<group id="names"><rect id="card" x={300} y={300} width={400} height={200} fill="#c04040" /></group>`,
  )
  const { x, y } = await monitor.middle("card")
  const { mouse } = monitor.page
  await mouse.click(x, y)
  // A second press right after the click counts as a double click, but here it moves on before it
  // is let go.
  await mouse.down({ clickCount: 2 })
  await mouse.move(x + 60, y + 40, { steps: 4 })
  await mouse.up({ clickCount: 2 })
  // The group was written without an x, so this waits for the drag to give it one, and not the
  // card.
  await monitor.written(/id="names" x=/)
  expect(await monitor.selected()).toEqual(["names"])
})
