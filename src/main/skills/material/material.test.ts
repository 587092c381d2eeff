/*
 * Checks the motion markup, the study of a reference video, the colour comparison and the copying
 * of a project as an example. The first three tests work on literal strings and numbers, so their
 * expected values can be worked out by hand. The last one builds a project in a temporary folder,
 * renders two short films with ffmpeg, copies the project and then reads the copy back.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { expect, test } from "vitest"
import { ffmpeg } from "../../media/ffmpeg"
import { colorChange } from "../../media/frames/color-change"
import { probe } from "../../media/probe"
import { copyExample, exampleFiles } from "./copy-example"
import { motionMarkup, motionName } from "./motion-markup"
import { type Sample, stripTimes, study } from "./study"
import { studyNotes } from "./study-notes"

// The three ids use double quotes, single quotes and a template literal in braces, which are the
// forms the id pattern covers. `text={id}` has to survive, because there `id` is a value and not
// an attribute.
test("an element's markup loses its ids and its media, and says when it moves", () => {
  const markup = `<group id="a1" name='x'>
  <video id='b2' src="footage/client/drone.mp4" />
  <text id={\`c3\`} text={id}><animation type="slideUp" easing="snappy" /></text>
</group>`
  const windows = [{ what: "slideUp in", start: 0.5, end: 1.1 }]
  expect(motionMarkup(markup, { source: "index.tsx:a1", start: 0.5, end: 4, windows })).toBe(`{/*
  Motion from index.tsx:a1, on screen 0.5s to 4s of its scene.
  - slideUp in: 0.5s to 1.1s (0.6s)
  Media sources were replaced: point src at your own files (drone.mp4).
  Paste it inside a scene, then capture it and compare with the strip beside this file.
*/}
<group name='x'>
  <video src="REPLACE-WITH-YOUR-drone.mp4" />
  <text text={id}><animation type="slideUp" easing="snappy" /></text>
</group>
`)
  // A hyphen goes in where a capital follows a small letter, and runs of other characters shrink
  // to one hyphen. "@" leaves nothing once the outer hyphens are trimmed, so the fallback "motion"
  // is used.
  expect(["index.tsx:titlePop", "a:title_pop", "a:lower_third 2", "a:@"].map(motionName)).toEqual([
    "title-pop",
    "title-pop",
    "lower-third-2",
    "motion",
  ])
})

/**
 * Change by time in seconds: two jumps high enough to be cuts, then a gentle swell that peaks at 4
 * s. Times not listed count as 0.
 */
const bump: Record<string, number> = { 1: 0.6, 2.5: 0.6, 3.8: 0.01, 3.9: 0.03, 4: 0.05, 4.1: 0.03, 4.2: 0.01 }
const samples = Array.from({ length: 60 }, (_, i): Sample => ({ time: i / 10, change: bump[i / 10] ?? 0 }))

test("a study finds the cuts, and the movement between them", () => {
  // The edges 0, 1, 2.5 and 6 give shots of 1, 1.5 and 3.5 s. Smoothed over three samples, the
  // swell reaches about 0.037 at 4 s, above the 0.012 that a motion moment needs.
  const result = study(samples, 6)
  expect(result).toMatchObject({ cuts: [1, 2.5], shots: [1, 1.5, 3.5] })
  expect(result.moments.map(({ kind, time }) => [kind, time])).toEqual([
    ["cut", 1],
    ["cut", 2.5],
    ["motion", 4],
  ])
  // A strip is centred on its moment, so 4 s gives twelve times from 3.5 to about 4.417.
  const strip = stripTimes(result.moments[2]!, 6)
  expect([strip.length, strip[0], strip.at(-1)! < 4.5]).toEqual([12, 3.5, true])
  // Near the end the strip slides back instead of running over: 5.9 s starts at 5, not at 5.4.
  expect(stripTimes({ kind: "motion", time: 5.9, amount: 1 }, 6).every((time) => time < 6)).toBe(true)
  // The samples at 0.5 and 0.7 s both change enough for a cut, but they are only 0.2 s apart, less
  // than the 0.25 s gap, so the second is dropped.
  const flash = [0, 0.5, 0.7].map((time) => ({ time, change: 0.5 }))
  expect(study(flash.slice(1), 2).cuts).toEqual([0.5])

  const notes = studyNotes({
    ...{ file: "hook.mp4", duration: 6, studied: 6, width: 1080, height: 1920, fps: 30, loudness: -14.2, result },
    strips: [{ moment: result.moments[2]!, file: "hook.mp4.frames/03.png" }],
  })
  // Splitting the notes first makes `toContain` compare whole lines, so extra text at either end
  // of a line fails too.
  for (const line of [
    "- Length: 6 s, 1080×1920 (9:16), 30 fps",
    "- Cuts: 2 (20 a minute)",
    "- Shots: median 1.5 s, shortest 1 s, longest 3.5 s",
    "- Loudness: -14.2 LUFS integrated",
    "- 4 s, movement without a cut: a title, caption, graphic or camera move: hook.mp4.frames/03.png",
  ]) {
    expect(notes.split("\n")).toContain(line)
  }
})

test("colours of the same brightness are a cut, and a change nobody sees is none", () => {
  // Four cells of one colour, as red, green and blue from 0 to 1.
  const solid = (...color: number[]) => Float32Array.from({ length: 12 }, (_, i) => color[i % 3]! / 255)
  const red = solid(176, 48, 48)
  expect(colorChange(red, solid(32, 96, 64))).toBe(1)
  expect(colorChange(red, red)).toBe(0)
  expect(colorChange(red, solid(178, 49, 48))).toBeLessThan(0.01)
})

test("a project becomes an example with its footage and a preview, and without its author's machine", async () => {
  const home = await mkdtemp(join(tmpdir(), "pelmor-example-"))
  const film = join(home, "film")
  // Paths start at the temporary home, not at the film, so that a file can also be placed outside
  // the project.
  const put = async (path: string, content = "") => {
    await mkdir(dirname(join(home, path)), { recursive: true })
    await writeFile(join(home, path), content)
  }
  await put("film/index.tsx", "export default () => <stage />")
  await put("film/package.json", '{"name":"film","projectId":"abc","main":"index.tsx"}')
  for (const path of [".gitignore", "assets/voiceover/vo.wav"]) await put(`film/${path}`)
  // None of these may reach the example.
  for (const path of ["node_modules/x", ".pelmor/cache/x", "skills/s/SKILL.md", ".DS_Store"]) await put(`film/${path}`)
  await put("film/.pelmor/media/clip.0123456789abcdef.mp4", "footage")
  await put("id_rsa", "secret")
  // Targets resolve from `film/assets`. The first stays in the project, the second names a file
  // that isn't there, and the third climbs out to the key beside the project.
  const links = {
    "clip.mp4": "../.pelmor/media/clip.0123456789abcdef.mp4",
    "unlisted.mp4": "vo.wav",
    "key.mp4": "../../id_rsa",
  }
  for (const [name, target] of Object.entries(links)) await symlink(target, join(film, "assets", name))
  // `key.mp4` is listed here on purpose: being in the manifest must not be enough to copy a file
  // from outside the project.
  const manifest = "assets:\n  - path: clip.mp4\n    kind: video\n    source: /home/ana/clip.mp4\n  - path: key.mp4\n"
  await put("film/assets.yml", manifest)
  await mkdir(join(film, "exports"))
  const make = (name: string, color: string) =>
    ffmpeg(["-f", "lavfi", "-i", `color=${color}:s=1280x960:r=10:d=3`, join(film, "exports", name)])
  // The blue film is written last, which makes it the newest export and the one the preview should
  // show.
  await make("a.mp4", "red")
  await make("b.mp4", "blue")

  expect((await exampleFiles(film)).map(({ path }) => path)).toEqual(
    [".gitignore", "assets.yml", "assets/clip.mp4", "assets/voiceover/vo.wav", "index.tsx", "package.json"].sort(
      (a, b) => a.localeCompare(b),
    ),
  )
  const target = join(home, "example")
  expect(await copyExample(film, target, new AbortController().signal)).toMatchObject({ files: 6, preview: true })
  const read = (path: string) => readFile(join(target, path), "utf8")
  // The link has become a real file with the footage in it, and `projectId` is gone from the
  // package.
  expect([await read("assets/clip.mp4"), JSON.parse(await read("package.json"))]).toEqual([
    "footage",
    { name: "film", main: "index.tsx" },
  ])
  expect(await read("assets.yml")).not.toContain("ana")
  expect(await probe(join(target, "preview.mp4"))).toMatchObject({ width: 960, height: 720 })
  // Shrinks the poster to a single pixel of three bytes, so index 2 is its blue: a high value
  // means that the poster came from `b.mp4`.
  const pixel = await ffmpeg([
    "-i",
    join(target, "preview.jpg"),
    "-vf",
    "scale=1:1,format=rgb24",
    "-f",
    "rawvideo",
    "pipe:1",
  ])
  expect(pixel[2]).toBeGreaterThan(200)

  await expect(copyExample(home, join(home, "other"), new AbortController().signal)).rejects.toThrow("has no index.tsx")
  // The refused copy leaves no `other` folder behind.
  expect((await readdir(home)).sort()).toEqual(["example", "film", "id_rsa"])
  await rm(home, { recursive: true })
})
