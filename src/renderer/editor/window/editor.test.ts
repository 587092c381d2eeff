/*
 * Takes the editor through a person's work in a real window: making a project, playing, typing,
 * changing the source from outside, closing, crashing and opening again. The helpers write a film
 * into `file` and wait for its colour in the middle of the picture, which shows that the new
 * source has been built and drawn. The tests build on each other and must run in order: the first
 * creates the project and sets `file`, and later ones count on the film that an earlier one left.
 * Some replace `page`, so the helpers read it anew at each call.
 */
import { existsSync } from "node:fs"
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest"
import { Sources } from "../../../main/library/sources"
import { ffmpeg } from "../../../main/media/ffmpeg"
import { makeMedia } from "../../../main/media/test-recipes"
import { pressKeys, startTestEditor, type TestEditor } from "./test-editor"

declare global {
  /** How many seconds of sound were planned, and where the playhead was as some broke off. */
  var sounds: { planned: number; broken: number[] }
  /** When captions ended in each new build. */
  var ends: (number | undefined)[]
}

let editor: TestEditor
let page: Page
let file: string

beforeAll(async () => {
  // The window opens without a project here; the first test makes one.
  editor = await startTestEditor()
  page = await editor.open()
})
afterAll(() => editor.close())

/**
 * One rectangle fills the whole scene, so its colour tells which version of the source is on show.
 * Later tests replace `</scene>` and `end={4}` in this text, and both have to stay as they are for
 * that.
 */
const film = (color: string) => `export default () => (
  <stage>
    <scene width={1600} height={900}>
      <rect id="sky" width={1600} height={900} fill="${color}" end={4} />
    </scene>
  </stage>
)
`
const time = () => page.evaluate(() => __pelmorEditor.project()!.playhead.time())
const text = () => page.evaluate(() => document.body.textContent)
/** The colour in the middle of the picture. */
const color = () =>
  page.evaluate(() => {
    const canvas = document.querySelector("canvas")!
    // Reads a single pixel. Its alpha is left out, and each part is padded to two digits, so 8
    // becomes 08 and the result compares with the colour in the source.
    const pixel = canvas.getContext("2d")!.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data
    return `#${[...pixel.subarray(0, 3)].map((part) => part.toString(16).padStart(2, "0")).join("")}`
  })
/**
 * Polls, because a change of the file reaches the picture only after a new build.
 */
const shows = (expected: string) => vi.waitFor(async () => expect(await color()).toBe(expected))
const press = (keys: string) => pressKeys(page, keys)

test("a new project follows its source, plays, and takes edits back", async () => {
  await (await page.waitForSelector("::-p-text(Start an edit)"))!.click()
  await press("Control+Alt+N")
  await page.waitForSelector("dialog input")
  // What stands there is selected, and typed over.
  await page.keyboard.type("First film")
  await press("Enter")
  await page.waitForSelector("canvas")
  await vi.waitFor(async () => expect(await text()).toContain("This scene is empty."))

  // The project just made is the first record, and its folder holds the source that all later
  // tests write.
  file = join(editor.projects.records[0]!.dir, "index.tsx")
  await writeFile(file, film("#204080"))
  await shows("#204080")

  await page.click('[aria-label="Play"]')
  await page.waitForFunction(() => __pelmorEditor.project()!.playhead.time() > 0.2)
  await page.click('[aria-label="Pause"]')
  // Flag and time are read in one go, so both belong to the same moment.
  const paused = await page.evaluate(() => [
    __pelmorEditor.project()!.playhead.playing(),
    __pelmorEditor.project()!.playhead.time(),
  ])
  await new Promise((later) => setTimeout(later, 100))
  // Compares two things at once: the `false` demands that playing had stopped when `paused` was
  // read, and the time must not have moved in the meantime.
  expect(await page.evaluate(() => [false, __pelmorEditor.project()!.playhead.time()])).toEqual(paused)

  await page.evaluate(() => {
    const project = __pelmorEditor.project()!
    // An edit from within the window, which has to reach both the picture and the file. The undo
    // below has to take it back in both as well.
    return project.edits.setProps(project.picture.node("index.tsx:sky")!, { fill: "#a03030" })
  })
  await shows("#a03030")
  expect(await readFile(file, "utf8")).toContain('fill="#a03030"')
  await press("Control+z")
  await shows("#204080")
  expect(await readFile(file, "utf8")).toContain('fill="#204080"')
  // The button tells which step it would take.
  await page.waitForSelector('[aria-label="Redo"][data-tip^="Redo: "]')
  await press("Control+Shift+Z")
  await shows("#a03030")
})

test("Space plays whatever the mouse has pressed last, and presses the button that the Tab key has reached", async () => {
  const bar = '[aria-label="Toggle Secondary Side Bar"]'
  const state = () =>
    page.evaluate(
      (bar) => [
        __pelmorEditor.project()!.playhead.playing(),
        document.querySelector(bar)!.getAttribute("aria-pressed"),
      ],
      bar,
    )
  // The click may leave the focus on the button, where Space would normally press it again. The
  // expected states show that it plays and pauses, and that the side bar stays as it is.
  await page.click(bar)
  const [, isOpen] = await state()
  await press("Space")
  expect(await state()).toEqual([true, isOpen])
  await press("Space")
  expect(await state()).toEqual([false, isOpen])
  // From the button before it, Tab reaches the one under test. Now Space must press it and leave
  // playback alone.
  await page.focus('[aria-label="Toggle Primary Side Bar"]')
  await press("Tab")
  await press("Space")
  expect(await state()).toEqual([false, isOpen === "true" ? "false" : "true"])
  // Takes the focus off the button, so that keys in later tests don't press it.
  await page.evaluate(() => (document.activeElement as HTMLElement).blur())
})

test("no key reaches the film from behind a dialog, or from a field that the search was opened over", async () => {
  // With the rectangle selected, a Delete that slips through would have something to remove, and
  // the number of steps would show it.
  await page.evaluate(() => __pelmorEditor.project()!.selection.set(["index.tsx:sky"]))
  const steps = () => page.evaluate(() => __pelmorEditor.project()!.edits.undoState().steps.length)
  const before = await steps()
  const dialogs = () => page.$$eval("dialog[open]", (open) => open.map((dialog) => dialog.ariaLabel))
  await press("Control+k")
  await page.keyboard.type("Workspace Settings")
  await press("Enter")
  await page.locator("dialog textarea").click()
  await page.keyboard.type("Sea")
  // Once it has saved, the button is grey and has lost the focus.
  await page.locator("dialog ::-p-text(Save)").click()
  // With the focus on the body no field swallows the keys any more, so only the open dialog keeps
  // them from the film.
  await page.waitForFunction(() => document.activeElement === document.body)
  // These would set a marker, delete the clip, open the search and ask for a new project.
  for (const keys of ["m", "Delete", "Control+k", "Control+Alt+n"]) await press(keys)
  expect(await dialogs()).toEqual(["Workspace Settings"])
  await press("Escape")
  await vi.waitFor(async () => expect(await dialogs()).toEqual([]))

  const name = '[aria-label="Properties"] input'
  await page.focus(name)
  // Opens the search and closes it with Escape, then opens and closes it with its own key. Each
  // time the focus has to return to the field, so that the last Delete edits text there and not
  // the film.
  for (const keys of ["Control+k", "Escape", "Control+k", "Control+k", "Delete"]) await press(keys)
  expect(await page.$eval(name, (field) => field === document.activeElement)).toBe(true)
  await page.evaluate(() => (document.activeElement as HTMLElement).blur())
  // An edit still under way could add its step after the count was taken.
  await page.evaluate(() => __pelmorEditor.project()!.edits.caughtUp())
  expect(await steps()).toBe(before)
})

test("the picture is drawn though there is something new on every frame", async () => {
  await page.evaluate(() => {
    const project = __pelmorEditor.project()!
    const change = () => {
      // Asks for the next frame before it does anything, and nothing ends it. It runs on through
      // the following tests until the page is closed.
      requestAnimationFrame(change)
      project.playhead.bump()
    }
    change()
  })
  await writeFile(file, film("#706020"))
  await shows("#706020")
})

test("sound plays on through a change of the source", async () => {
  // Also registered for the end, so that playback stops even when the test fails and the next one
  // begins at 0.
  const stop = () =>
    page.evaluate(() => {
      __pelmorEditor.project()!.playback.pause()
      __pelmorEditor.project()!.playback.setTime(0)
    })
  await stop()
  onTestFinished(stop)
  const media = {
    "tone.wav": ["-f", "lavfi", "-i", "sine=d=60"],
    "red.mp4": ["-f", "lavfi", "-i", "color=red:s=64x36:d=60", "-pix_fmt", "yuv420p"],
  }
  for (const [name, made] of Object.entries(media)) {
    const path = join(dirname(file), name)
    // A second try leaves them as they are: what is written anew is also played anew.
    if (!existsSync(path)) await ffmpeg([...made, path])
  }
  // Ends with the closing tag, because it takes the place of that tag in the film. Sound and scene
  // last 60 seconds, so playback doesn't run out while the builds change.
  const clips = `<video id="red" src="red.mp4" width={64} height={36} /><audio id="tone" src="tone.wav" /></scene>`
  const long = (color: string) => film(color).replace("</scene>", clips).replace("end={4}", "end={60}")
  await writeFile(file, long("#101010"))
  await shows("#101010")
  await page.evaluate(() => {
    // On a second try the methods are already wrapped. Wrapping them again would count each sound
    // twice, so only the counters are set back.
    const isCounted = "sounds" in globalThis
    globalThis.sounds = { planned: 0, broken: [] }
    if (isCounted) return
    const { start, stop } = AudioBufferSourceNode.prototype
    AudioBufferSourceNode.prototype.start = function (...when) {
      // Each buffer that is started counts as one.
      sounds.planned++
      start.apply(this, when)
    }
    AudioBufferSourceNode.prototype.stop = function () {
      // Notes where the playhead was, which tells on failure when the sound broke off.
      sounds.broken.push(__pelmorEditor.project()!.playhead.time())
      stop.call(this)
    }
  })
  const planned = () => page.evaluate(() => sounds.planned)
  await page.click('[aria-label="Play"]')
  // Sound has to be under way before the source changes, or there would be nothing to break off.
  await expect.poll(planned).toBeGreaterThan(1)
  // However long it takes until the new build has heard of their files.
  const { resolveSrc } = Sources.prototype
  // Delays each answer by a second and then gives the real one. The new build thus stays without
  // its files for a while, and the sound has to go on all the same.
  const slow = vi.spyOn(Sources.prototype, "resolveSrc").mockImplementation(async function (this: Sources, ...asked) {
    await new Promise((later) => setTimeout(later, 1000))
    return resolveSrc.apply(this, asked)
  })
  // Put back even on failure, so that later tests don't wait a second for every file.
  onTestFinished(() => void slow.mockRestore())
  await writeFile(file, long("#303030"))
  await shows("#303030")
  // The playhead has to get 0.3 seconds beyond where it was when the new picture came.
  await page.waitForFunction((from) => __pelmorEditor.project()!.playhead.time() > from + 0.3, {}, await time())
  const before = await planned()
  // Further sound must be planned by the new build. No stop alone could also mean that playback
  // had gone silent.
  await expect.poll(planned).toBeGreaterThan(before)
  expect(await page.evaluate(() => sounds.broken)).toEqual([])
})

test("captions keep the length of their words through a change of the source", async () => {
  await writeFile(join(dirname(file), "words.srt"), "1\n00:00:00,000 --> 00:00:02,000\nHello\n")
  // The captions have no end of their own, so they last as long as the words in their file: 2
  // seconds.
  const spoken = (color: string) => film(color).replace("</scene>", `<captions id="words" src="words.srt" /></scene>`)
  await writeFile(file, spoken("#204060"))
  await page.waitForFunction(() => {
    const project = __pelmorEditor.project()!
    const end = () => {
      const words = project.picture.node("index.tsx:words")
      return words && project.picture.spans()?.get(words)?.end
    }
    // Waits for the first build to know the length. The listener is added in the same call, so no
    // build can slip in between.
    if (end() !== 2) return false
    globalThis.ends = []
    // Records the end at the very moment of mounting. A length that was wrong at first and put
    // right later would be caught.
    project.build.onMounted(() => ends.push(end()))
    return true
  })
  await writeFile(file, spoken("#406020"))
  await page.waitForFunction(() => ends.length > 0)
  expect(await page.evaluate(() => ends)).toEqual([2])
})

test("what the list shows of a project follows its changes, whenever the window is closed", async () => {
  await writeFile(file, film("#101010").replace("end={4}", "end={7}"))
  // The summary is made after the change, so it is polled. The film now ends at 7 instead of 4.
  await expect.poll(() => editor.projects.records[0]!.summary?.duration).toBe(7)
})

test("a mistake in the source is shown until it is mended", async () => {
  // Without its closing tag the scene can't be compiled.
  await writeFile(file, film("#204080").replace("</scene>", ""))
  // The message names the file with the mistake.
  await vi.waitFor(async () => expect(await text()).toContain("index.tsx"))
  await writeFile(file, film("#308030"))
  await shows("#308030")
  expect(await text()).not.toContain("doesn't compile")
})

test("a project opens again as it was left", async () => {
  await (await page.waitForSelector('[aria-label="Projects"]'))!.click()
  // The row has a picture once its thumbnail is there.
  await page.waitForSelector("[role=listitem] img")
  // The last film written ends at 4 again, hence 0:04 and not the 7 seconds from before.
  await vi.waitFor(async () =>
    expect(await text()).toMatch(/First film1600 × 900 {2}· {2}16:9 {2}· {2}30 fps {2}· {2}0:04/),
  )
  // A new page starts with the list of projects, so the film is opened there with a double click.
  await page.close()
  page = await editor.open()
  await (await page.waitForSelector("[role=listitem]"))!.click({ count: 2 })
  await page.waitForSelector("canvas")
  await shows("#308030")
  await page.evaluate(() => __pelmorEditor.project()!.playback.setTime(1.2))
  // The settings cover the film while the window is reloaded. The project and its time have to
  // come back nevertheless.
  await pressKeys(page, "Control+,")
  await page.waitForSelector('[aria-label="Search settings"]')
  await page.reload()
  await page.waitForFunction(() => __pelmorEditor.project()?.playhead.time() === 1.2)
})

test("a project that the window ended with is not opened without a question", async () => {
  // The listener stands before the crash is caused, or the event could be missed.
  const ended = new Promise((resolve) => page.once("error", resolve))
  // This navigation can't succeed, so its rejection is swallowed.
  page.goto("chrome://crash").catch(() => {})
  await ended
  page = await editor.open()
  await page.waitForSelector("dialog ::-p-text(Open First film again?)")
  // The film must not have been opened behind the question, since it may be what ended the window.
  expect(await page.$("canvas")).toBeNull()
  await (await page.waitForSelector("dialog button::-p-text(Show Projects)"))!.click()
  // Opened by hand it appears without being asked about again.
  await (await page.waitForSelector("[role=listitem]"))!.click({ count: 2 })
  await shows("#308030")
})

test("what is being typed is kept when the window closes", async () => {
  // The text is as large as the picture and centred, so a double click in the middle hits it.
  const words = `<text id="title" width={1600} height={900} textAlign="center" textBaseline="middle" fontSize={300} color="white" end={4}>Old</text>`
  await writeFile(file, film("#204080").replace("</scene>", `${words}</scene>`))
  await page.waitForFunction(() => __pelmorEditor.project()!.picture.node("index.tsx:title"))
  await page.click("canvas", { count: 2 })
  await page.waitForSelector('[aria-label="Text"]')
  await page.keyboard.type("New")
  // A hidden browser takes the focus away before it closes a page; one that people see does not.
  await page.evaluate(() => dispatchEvent(new Event("beforeunload")))
  // Neither Enter nor a click has confirmed the text; leaving the page alone must write it.
  await expect.poll(() => readFile(file, "utf8")).toContain(">New</text>")
})

test("the browser's own keys do nothing, also while somebody types", async () => {
  const passed = await page.evaluate(() => {
    // `dispatchEvent` gives false once a handler has prevented the default. What remains in the
    // lists are therefore the keys that the browser would still act on.
    const press = (key: string, held: KeyboardEventInit = {}) =>
      (document.querySelector("input") ?? document.body).dispatchEvent(
        new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true, ...held }),
      )
    const control = ["f", "r", "w", "s", "c", "v"].filter((key) => press(key, { ctrlKey: true }))
    return [...control, ...["F5", "F7", "F12", "Home", "ArrowLeft"].filter((key) => press(key))]
  })
  // Home and ArrowLeft may pass or not, so they are left out of the result. Copy and paste must
  // get through, as text fields need them.
  expect(passed.filter((key) => !["Home", "ArrowLeft"].includes(key))).toEqual(["c", "v"])
})

test("whoever comes back from another page finds the timeline as they left it", async () => {
  const width = () => page.$eval('[data-tip$="0.00-4.00s"]', (clip) => clip.getBoundingClientRect().width)
  const whole = await width()
  // Three steps of zoom, enough to tell the width from that of a timeline fitted anew.
  await pressKeys(page, "=", "=", "=")
  await vi.waitFor(async () => expect(await width()).toBeGreaterThan(1.5 * whole))
  const before = await width()
  await pressKeys(page, "Control+,")
  await (await page.waitForSelector("::-p-text(Back to First film)"))!.click()
  await page.waitForSelector("canvas")
  await vi.waitFor(async () => expect(await width()).toBeCloseTo(before))
})

test("what was written over is told until the person has gone there or closed it", async () => {
  const { id } = editor.projects.records[0]!
  for (const button of ["Show Versions", "Close"]) {
    // Sends the message into the window as if an agent had just written over the file. It is sent
    // once for each way of ending the notice.
    editor.tell("project:edits-kept", id, { version: "v1", files: ["index.tsx"], agent: "Codex", isLost: true })
    const notice = (await page.waitForSelector(
      `::-p-xpath(//*[@role="status"][contains(., "Codex wrote over your edits")])`,
    ))!
    await (await notice.$(`::-p-aria([name="${button}"][role="button"])`))!.click()
    // Waits for this very element to go, so the second round can't find the first notice again.
    await page.waitForFunction((element) => !element.isConnected, {}, notice)
  }
  await page.waitForSelector("aside[aria-label=Versions]")
})

test("a window that opens with a film that can't be shown has all else", async () => {
  const folder = join(editor.home, "broken")
  await mkdir(folder)
  await writeFile(join(folder, "index.tsx"), "export default () => <stage")
  const { id } = await editor.projects.open(folder)
  editor.show(id)
  await page.waitForFunction((id) => __pelmorEditor.project()?.id === id, {}, id)
  // Showing the project is not enough: after the reload the window starts with the broken film,
  // without a good build before it.
  await page.reload()
  await page.waitForSelector("::-p-text(This composition did not compile.)")
  await page.waitForSelector('[aria-label="Timeline"] [data-part="bottom"]')

  await page.locator("[role=alert] ::-p-text(Ask the Agent)").click()
  const asked = () => page.$eval("[data-part=agent] textarea", (field) => (field as HTMLTextAreaElement).value)
  // The draft in the chat holds the message, an empty line, and then the file with its error.
  await vi.waitFor(async () =>
    expect(await asked()).toMatch(/^This composition did not compile\. .*\n\nindex\.tsx: .*$/),
  )
})

test("sound and small pictures of a film's files go with the film", async () => {
  const open = async (name: string, source: string) => {
    const folder = join(editor.home, name)
    await mkdir(folder)
    await writeFile(join(folder, "index.tsx"), source)
    const { id } = await editor.projects.open(folder)
    return { folder, id }
  }
  // A film without media, to return to after the other.
  const still = await open("still", film("#101010"))
  const talk = await open("talk", film("#101010").replace("</scene>", `<video src="talk.mp4" /></scene>`))
  await makeMedia(join(talk.folder, "talk.mp4"), "-f", "lavfi", "-i", "testsrc2=d=2", "-f", "lavfi", "-i", "sine=d=2")
  /** How many objects of that kind are still there, once what nobody holds is gone. */
  const held = async (kind: "AudioBuffer" | "HTMLImageElement") => {
    const prototype = await page.evaluateHandle((kind) => globalThis[kind].prototype as object, kind)
    // Finds the living objects in the page's heap by their prototype, including ones that no
    // variable of the page can reach by name.
    const all = await page.queryObjects(prototype)
    // Images that are part of the document are shown somewhere in the window and don't count as
    // held back.
    const count = await all.evaluate((all) => all.filter((each) => !(each instanceof Node && each.isConnected)).length)
    // The handles keep the objects alive themselves. Without letting go of them each count would
    // raise the next.
    await Promise.all([all.dispose(), prototype.dispose()])
    return count
  }
  const tools = await page.createCDPSession()
  const kept = async () => {
    // Collects first, so that only objects which something still refers to are counted.
    await tools.send("HeapProfiler.collectGarbage")
    return [await held("AudioBuffer"), await held("HTMLImageElement")]
  }
  // The measure before either film was shown; some objects may belong to the window itself.
  const before = await kept()
  const isMore = async () => (await kept()).map((count, i) => count > before[i]!)
  editor.show(talk.id)
  // First proves that the film brings both kinds of objects. Otherwise their absence later would
  // say nothing.
  await expect.poll(isMore).toEqual([true, true])
  editor.show(still.id)
  await expect.poll(isMore).toEqual([false, false])
})

test("a window that opens again shows the frame that it was left on, also of a film that was replaced meanwhile", async () => {
  // Two seconds of red, then two of the given colour, so the colour shown tells which half the
  // playhead is in.
  const clip = (color: string) => ["-f", "lavfi", "-i", `color=red:d=2[a];color=${color}:d=2[b];[a][b]concat`]
  const source = `export default () => (
    <stage><scene width={320} height={240}><video id="clip" src="clip.mp4" /></scene></stage>
  )`
  // Its own page and file, which hide the shared ones for this test.
  const { page, file } = await editor.openFilm(source, { "clip.mp4": clip("blue") })
  /** The strongest colour in the middle of the picture. */
  const hue = () =>
    page.evaluate(() => {
      const canvas = document.querySelector("canvas")
      const pixel = canvas?.getContext("2d")?.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data
      // The first channel above 100 wins. Without a canvas, as during a reload, there is none and
      // the poll goes on.
      return ["red", "green", "blue"].find((_, channel) => (pixel?.[channel] ?? 0) > 100)
    })
  // Second 3 lies in the latter half. Red after opening again would mean that the window started
  // from 0.
  await page.evaluate(() => __pelmorEditor.project()!.playback.setTime(3))
  await expect.poll(hue).toBe("blue")
  await page.reload()
  await expect.poll(hue).toBe("blue")
  const address = page.url()
  // Leaves the editor, so the clip is replaced while no window shows the film.
  await page.goto("about:blank")
  await makeMedia(join(dirname(file), "assets/clip.mp4"), ...clip("lime"))
  await page.goto(address)
  // Green is the new clip at the old time. Blue would be a kept picture of the old clip, and red
  // the wrong time.
  await expect.poll(hue).toBe("green")
})
