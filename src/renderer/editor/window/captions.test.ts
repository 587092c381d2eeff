/*
 * Runs the caption command in a real editor with small speech models and reads the result from the
 * film's source file. Each test opens its own film in the shared editor, starts the command
 * through `captionSpeech`, and then waits for `<captions` to be written. Between them they cover a
 * cut after the captions exist, a cut while the sound is still being read, and the choice of clips
 * to caption.
 */
import { readFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { installSmallModels } from "../../../main/models/small-models"
import { TWO_VOICES } from "../../../main/speech/test-speech"
import { pressKeys, startTestEditor, type TestEditor } from "./test-editor"

let on: TestEditor
beforeAll(async () => {
  on = await startTestEditor()
  // The models go into the home folder of this editor, so they have to be there before the first
  // test asks for captions.
  await installSmallModels(join(on.home, "models"))
})
afterAll(() => on.close())

const FILM = `export default () => (
  <stage id="a">
    <scene id="main" width={1920} height={1080}>
      <audio id="talk" src="talk.flac" />
    </scene>
  </stage>
)
`

/**
 * Finds the command through the search and accepts its dialog with Enter as it stands. It returns
 * before any captions exist, so callers have to wait for them.
 */
async function captionSpeech(page: Page): Promise<void> {
  await pressKeys(page, "Control+k")
  await page.keyboard.type("caption speech")
  await pressKeys(page, "Enter")
  await page.waitForSelector("dialog[aria-label='Caption Speech']")
  await pressKeys(page, "Enter")
}

test("one command captions what is said, and both halves of a cut keep their words", async () => {
  const { page, file } = await on.openFilm(FILM, { "talk.flac": ["-i", TWO_VOICES.path] })
  const source = () => readFile(file, "utf8")
  await captionSpeech(page)
  await vi.waitFor(async () =>
    expect(await source()).toContain('<captions src="transcripts/talk.json" follow="talk" preset="whisper"'),
  )
  // The path in the source is relative to the assets folder, where the transcript itself lies.
  const { segments } = JSON.parse(await readFile(join(dirname(file), "assets/transcripts/talk.json"), "utf8"))
  expect(segments[0].words[0]).toMatchObject({ text: "the" })

  // Nine seconds falls inside the talk, so the cut leaves two clips with words of their own.
  await page.evaluate(() => __pelmorEditor.project()!.playback.setTime(9))
  await pressKeys(page, "Escape", "Control+b")
  await vi.waitFor(async () => expect((await source()).match(/<captions/g)).toHaveLength(2))
  // The ids that the two captions follow. The first half keeps "talk"; the second has an id of its
  // own, which must belong to an audio clip.
  const [first, second] = Array.from((await source()).matchAll(/follow="(\w+)"/g), ([, id]) => id)
  expect(first).toBe("talk")
  expect(await source()).toContain(`<audio id="${second}"`)
})

test("a clip that is cut while it is read gets captions for both halves", async () => {
  // The loop option repeats the speech three more times, four in all, so that reading it takes
  // longer.
  const { page, file } = await on.openFilm(FILM.replace("talk.flac", "long.flac"), {
    "long.flac": ["-stream_loop", "3", "-i", TWO_VOICES.path],
  })
  await captionSpeech(page)
  // Nothing is awaited between the command and the cut, because the cut has to come before the
  // captions do.
  await page.evaluate(() => __pelmorEditor.project()!.playback.setTime(9))
  await pressKeys(page, "Control+b")
  await vi.waitFor(async () => expect((await readFile(file, "utf8")).match(/<audio/g)).toHaveLength(2))
  await vi.waitFor(async () => expect((await readFile(file, "utf8")).match(/<captions/g)).toHaveLength(2))
})

test.each([
  ["the picture of a J cut gets the captions of its own sound", ["index.tsx:picture"]],
  ["of all that is heard, only speech gets captions", []],
])("%s", async (_name, selected) => {
  // The sound starts at 0 and the picture at 2, from second 2 of the same file, so the two are in
  // step. The music is a plain tone without speech.
  const clips = `<video id="picture" src="talk.mp4" muted start={2} end={9} sourceIn={2} />
      <audio id="talk" src="talk.mp4" end={9} />
      <audio id="music" src="music.wav" end={12} />`
  const { page, file } = await on.openFilm(FILM.replace('<audio id="talk" src="talk.flac" />', clips), {
    "talk.mp4": ["-y", "-f", "lavfi", "-i", "testsrc=s=64x36:r=25:d=9", "-i", TWO_VOICES.path, "-shortest"],
    "music.wav": ["-y", "-f", "lavfi", "-i", "sine=d=12"],
  })
  // The first case selects the picture, which is muted; the second selects nothing, so all clips
  // are open to the command.
  await page.evaluate((sources) => __pelmorEditor.project()!.selection.set(sources), selected)
  await captionSpeech(page)
  await vi.waitFor(async () => expect(await readFile(file, "utf8")).toContain("<captions"))
  // Compares the whole list, so captions on the picture or the music would fail as well.
  expect((await readFile(file, "utf8")).match(/follow="\w+"/g)).toEqual(['follow="talk"'])
})
