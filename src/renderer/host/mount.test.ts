/*
 * Runs small compiled projects in a browser page and compares the tree, times, props and pixels
 * that a mount gives with fixed expectations. Source is compiled on the test's side, and the code
 * string goes through `page.evaluate` to `host`, which opens the mount; plain values come back to
 * be compared. One page serves the whole run, so a test destroys its mount and undoes what it
 * patched in the page. After the clock or a surface's box changes, the tree is read only once
 * `sync()` has resolved or a change was announced.
 */
import { readFile, rm } from "node:fs/promises"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { compileProject } from "../../main/compiler/compile"
import { compileScene, compileSource, copySample, SAMPLE, startTestHost, type TestHost } from "./test-host/open"

let browser: TestHost
let page: TestHost["page"]

beforeAll(async () => {
  browser = await startTestHost()
  page = browser.page
})
afterAll(() => browser.close())

test("a project folder becomes a tree with addresses and times, and nothing but ids lands in its files", async () => {
  // Compiling writes ids into the source files, so it gets a copy, and `SAMPLE` stays as the text
  // to compare with.
  const sample = await copySample()
  const { code, stamped } = await compileProject(sample)
  expect(stamped.sort()).toEqual(["chapter.tsx", "index.tsx"])
  for (const file of stamped) {
    const text = await readFile(join(sample, file), "utf8")
    // With the six-character ids cut out, each file must equal its original exactly, so any other
    // edit fails here.
    expect(text.replace(/ id="\w{6}"/g, "")).toBe(await readFile(join(SAMPLE, file), "utf8"))
  }
  await rm(sample, { recursive: true })
  const outline = await page.evaluate(async (code) => {
    const mount = await host.runProject({ ok: true, code })
    const outline = host.outline(mount)
    mount.destroy()
    return outline
  }, code)
  // Without a g flag the first pattern blanks only the id after the file name, so suffixes like
  // `~0` and the times survive. The second cuts the line from its first brace on.
  const brief = outline.map((line) => line.replace(/:\w{6}/, ":…").replace(/ {.*/, ""))
  // Times count from the parent's start: the second group, with i = 1, plays 2–4 s in its scene,
  // yet its text plays 0–2 s.
  expect(brief).toEqual([
    "<stage> index.tsx:…",
    "  <scene> index.tsx:… 0–6 s",
    "    <rect> index.tsx:… 0–6 s",
    "    <video> index.tsx:… 0–6 s",
    "    <video> index.tsx:…~0 0–4 s",
    "    <video> index.tsx:…~1 4–6 s",
    ...["Morning", "Noon", "Evening"].flatMap((name, i) => [
      `    <group> chapter.tsx:… ${i * 2}–${i * 2 + 2} s`,
      "      <text> chapter.tsx:… 0–2 s",
      `        "${name}"`,
    ]),
    "    <rect> index.tsx:… 0–6 s",
    '    ""',
  ])
})

test("elements come and go with the clock, and keep their order", async () => {
  const code = await compileScene(
    `const names = () => (time() < 2 ? ["a", "b"] : ["b", "a"])`,
    `<Show when={time() < 1}><rect id="early" /></Show>
     <For each={names()}>{(name) => <rect id={name} />}</For>
     <Show when={time() >= 1}><text id="late">{frame()} &lt; {time() < 2 ? "one" : "two"}</text></Show>`,
  )
  const seen = await page.evaluate(async (code) => {
    const mount = await host.runProject({ ok: true, code })
    // Taken while it is in the tree, because it can't be found by id once the clock passes 1 s.
    // Its parent must be null at the end, and `destroy()` doesn't detach nodes, so only the
    // removal can have done that.
    const early = mount.world.find("early") as { parent?: unknown }
    const trees: unknown[] = [host.written(mount.scene())]
    for (const time of [1.5, 2.5]) {
      mount.host.setTime(time)
      await mount.sync()
      trees.push(host.written(mount.scene()))
    }
    mount.destroy()
    return [...trees, early.parent]
  }, code)
  // The frame numbers follow from 30 frames a second: 1.5 s gives 45 and 2.5 s gives 75.
  expect(seen).toEqual(["main(early a b )", "main( a b late(45  <  one))", "main( b a late(75  <  two))", null])
})

test("an element that moves to another parent is in one place only", async () => {
  // `box` is created once and handed to one group or the other: to `b` at 1 and 3 s, to `a` at 2
  // s. Its x shows that the moved node still follows the clock.
  const code = await compileScene(
    `const box = <rect id="box" x={time()} />
     const rest = <rect id="rest" />`,
    `<group id="a">{time() % 2 ? [] : [box]}</group><group id="b">{time() % 2 ? [box, rest] : [rest]}</group>`,
  )
  const seen = await page.evaluate(async (code) => {
    const mount = await host.runProject({ ok: true, code })
    const trees: unknown[] = []
    for (const time of [1, 2, 3]) {
      mount.host.setTime(time)
      await mount.sync()
      trees.push(host.written(mount.scene()), mount.world.byTag("rect").find(({ id }) => id === "box")?.props.x)
    }
    mount.destroy()
    return trees
  }, code)
  expect(seen).toEqual(["main(a b(box rest))", 1, "main(a(box) b(rest))", 2, "main(a b(box rest))", 3])
})

test("the clock reaches the composition by itself, and what it renders comes back", async () => {
  const code = await compileScene("", `<rect x={time() * 10} />`)
  const x = await page.evaluate(async (code) => {
    // Changes are announced during `run` too, so this does nothing until the promise below puts
    // its own `resolve` here.
    let tell = () => {}
    const mount = host.openMount({}, () => tell())
    await mount.run({ ok: true, code })
    const spans = mount.spans()
    const changed = new Promise<void>((resolve) => {
      tell = resolve
    })
    // No `sync()` follows: the new time has to be pushed to the realm, and the patch that answers
    // has to announce itself.
    mount.host.setTime(4)
    await changed
    const [rect] = mount.world.byTag("rect")
    // A new x moves nothing in time, so `spans()` has to return the very object it returned
    // before.
    const isSame = mount.spans() === spans
    mount.destroy()
    return [rect!.props.x, isSame]
  }, code)
  expect(x).toEqual([40, true])
})

test("constants of the inspector show what the user set, before and after the start", async () => {
  const code = await compileSource(`
    /** @inspect number */
    const size = 10
    /** @inspect number */
    const fade = 1
    export default () => <stage><scene><rect width={size} opacity={fade} /></scene></stage>`)
  const seen = await page.evaluate(async (code) => {
    // `size` is given before the start and travels with the first message to the realm; `fade` is
    // set below, while the project runs.
    const mount = host.openMount({ "index.tsx:size": 40 })
    await mount.run({ ok: true, code })
    const { props } = mount.world.byTag("rect")[0]!
    const values = [props.width, props.opacity]
    mount.host.inspect.get("index.tsx:fade")![1](0.5)
    await mount.sync()
    values.push(props.width, props.opacity)
    // These stay the values written in the code, 10 and 1, even though 40 and 0.5 are shown.
    const defaults = Object.fromEntries(mount.host.inspectDefaults)
    mount.destroy()
    return [values, defaults]
  }, code)
  expect(seen).toEqual([[40, 1, 40, 0.5], { "index.tsx:size": 10, "index.tsx:fade": 1 }])
})

test("props kept for single elements of a loop outlast every change, and others can't have any", async () => {
  const code = await compileScene(
    "",
    `{["a", "b"].map((name) => <rect id={name} x={time()} />)}<rect id="c" x={time()} />
    {["b"].map((name) => <rect id={name} x={time()} />)}`,
  )
  const seen = await page.evaluate(async (code) => {
    const mount = host.openMount()
    // The longer key names the second `b` by its place and wins over the plain id, so the two get
    // 60 and 50. The entry for `c`, which stands outside any loop, has no effect.
    const kept = { b: { x: 50 }, c: { x: 50 }, "b (rect 2 in main)": { x: 60 } }
    await mount.run({ ok: true, code, overrides: { "index.tsx": kept } })
    const places = () => mount.world.byTag("rect").map(({ props }) => props.x)
    const first = places()
    mount.host.setTime(7)
    await mount.sync()
    // The clock writes x = 7 to every rect, so 50 and 60 survive only because kept props are laid
    // on again after each patch.
    const second = places()
    mount.destroy()
    return [first, second]
  }, code)
  expect(seen).toEqual([
    [0, 50, 0, 60],
    [7, 50, 7, 60],
  ])
})

test.each([
  [undefined, "two"],
  ["", "two"],
  ["one", "one"],
  ["title", `"title" is a <text>, not a scene; it plays in scene "one", so pass that id.`],
  ["stage", `"stage" is a <stage>, not a scene.`],
  ["none", `No element has id "none"`],
])("asked for the scene %s, a mount gives %s", async (id, answer) => {
  const code = await compileSource(`export default () =>
    <stage id="stage"><scene id="one"><text id="title" /></scene><scene id="two" active /></stage>`)
  const seen = await page.evaluate(
    async (code, id) => {
      const mount = await host.runProject({ ok: true, code })
      try {
        // Turns null into undefined but lets the empty string through, which `scene()` treats like
        // no id: the active scene, `two`, answers.
        return mount.scene(id ?? undefined).id
      } catch (error) {
        return (error as Error).message
      } finally {
        mount.destroy()
      }
    },
    code,
    id,
  )
  expect(seen).toBe(answer)
})

test("a capture waits for held work, and asks only where there may be some", async () => {
  const code = await compileScene(
    `const [word, setWord] = createSignal("loading")
     const load = (word) => new Promise((end) => setTimeout(end, 30)).then(() => setWord(word))
     hold(load("loaded"))
     createEffect(() => { if (time() === 1) hold(() => load("late")) })`,
    `<text>{word()}</text>`,
  )
  // A failed compile that still carries code is run; `freshMount` gives up only when there is no
  // code at all.
  browser.loopback.calls.handle("project:compile", () => ({ ok: false, code, error: "The newest build failed." }))
  const seen = await page.evaluate(async () => {
    const { postMessage } = MessagePort.prototype
    let asked = 0
    // Counts the requests about held work on their way to the realm. It has to be a `function`,
    // since `this` is the port that the real method needs.
    MessagePort.prototype.postMessage = function (this: MessagePort, message: { type: string }) {
      if (message.type === "holds") asked++
      postMessage.call(this, message)
    }
    const mount = await host.openFreshMount("any")
    const look = () => `${mount.world.byTag("text")[0]!.textContent()}, asked ${asked} times`
    // The entries are evaluated from left to right, so the first look comes before the wait and
    // the last one after it.
    const seen = [look(), await mount.settleHolds(), look()]
    // At 0.5 s the sync reports nothing pending, so `settleHolds()` returns false without a
    // message and the count stays 1. At 1 s the effect holds new work, and the count becomes 2.
    for (const time of [0.5, 1]) {
      mount.host.setTime(time)
      await mount.sync()
      seen.push(await mount.settleHolds(), look())
    }
    mount.destroy()
    // Later tests use the same page, so the real method has to be put back.
    MessagePort.prototype.postMessage = postMessage
    return seen
  })
  expect(seen).toEqual([
    "loading, asked 0 times",
    ...[false, "loaded, asked 1 times"],
    ...[false, "loaded, asked 1 times"],
    ...[false, "late, asked 2 times"],
  ])
})

test("what a project draws into a surface shows here, at the size that drawing gives it", async () => {
  const code = await compileScene(
    `const draw = (surface) => createEffect(() => {
       const { element } = surface
       const context = element.getContext("2d")
       context.fillStyle = time() < 1 ? "#ff0000" : "#0000ff"
       context.fillRect(0, 0, element.width, element.height)
     })`,
    `<surface ref={draw} width={99.6} height={50} />`,
  )
  const seen = await page.evaluate(async (code) => {
    const mount = await host.runProject({ ok: true, code })
    const surface = mount.world.byTag("surface")[0]!
    // Copies the top left pixel onto a canvas of its own, so the surface's element isn't asked for
    // a context.
    const look = () => {
      const shown = surface.element as HTMLCanvasElement
      const context = new OffscreenCanvas(1, 1).getContext("2d")!
      context.drawImage(shown, 0, 0)
      return [shown.width, shown.height, [...context.getImageData(0, 0, 1, 1).data].join()]
    }
    await mount.sync()
    const first = look()
    mount.host.setTime(2)
    // Stands in for a draw that gave the surface this box; the next `sync()` takes it to the
    // realm.
    mount.world.surfaceBox!(surface, 200, 100)
    await mount.sync()
    const second = look()
    // The clock stands still here, so the new size alone has to make the project draw again, still
    // in blue.
    mount.world.surfaceBox!(surface, 300, 100)
    await mount.sync()
    const third = look()
    mount.destroy()
    return [first, second, third]
  }, code)
  expect(seen).toEqual([
    [100, 50, "255,0,0,255"],
    [200, 100, "0,0,255,255"],
    [300, 100, "0,0,255,255"],
  ])
})

test("lists kept in a store reach the host; what can't leave the project is named and left out", async () => {
  const warnings: string[] = []
  page.on("console", (line) => warnings.push(line.text()))
  // The spread below copies only the outer list, so the inner pairs still come from the store.
  // `draw` is a function on the instance itself, which structured cloning refuses.
  const code = await compileScene(
    `const [state] = createStore({ keep: [[0, 1], [2, 3]] })
     class Chart { draw = () => {} }`,
    `<video id="a" keep={[...state.keep]} /><rect id="b" fill="blue" onClick={() => {}} chart={new Chart()} />`,
  )
  // A handle keeps the mount running in the page between calls, so the warning has time to arrive
  // before it is destroyed.
  const mount = await page.evaluateHandle((code) => host.runProject({ ok: true, code }), code)
  const seen = await mount.evaluate((mount) => mount.scene().children.map(({ props: { __source, ...props } }) => props))
  expect(seen).toEqual([{ keep: [[0, 1], [2, 3]] }, { fill: "blue" }]) // biome-ignore format: a list
  // The realm's process tells of them by itself.
  const expected = expect.stringMatching(/^\[composition\] these props .* were left out: chart$/)
  // Console lines arrive on their own time, hence the polling. The list must hold exactly one
  // line, so `onClick` has to be dropped without a word.
  await vi.waitFor(() => expect(warnings).toEqual([expected]))
  await mount.evaluate((mount) => mount.destroy())
})
