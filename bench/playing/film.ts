import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { Page } from "puppeteer-core"
import type { TestEditor } from "../../src/renderer/editor/window/test-editor"
import { makeSampleFilm } from "../../src/renderer/test-view/sample-film"

/** A film of footage, a title and music in the editor's home; gives its folder. */
export async function makeFilm({ home }: TestEditor): Promise<string> {
  const film = join(home, "Film")
  await makeSampleFilm(film)
  await writeFile(
    join(film, "index.tsx"),
    `export default () => (
      <stage>
        <scene id="main" name="Main" width={1280} height={720} fps={25} active>
          <video src="shore.mp4" width={1280} height={720} />
          <text x={80} y={560} fontSize={64} color="white" end={10}>The long shore</text>
          <audio src="music.wav" end={10} />
        </scene>
      </stage>
    )`,
  )
  return film
}

/** Plays the film from its start; gives how many frames of it came to the screen each second. */
export function play(page: Page, seconds: number): Promise<number> {
  return page.evaluate(async (seconds) => {
    const project = __pelmorEditor.project()!
    project.playback.setTime(0)
    project.playback.play()
    const drawn = new Set<number>()
    const end = performance.now() + 1000 * seconds
    while (performance.now() < end) {
      await new Promise(requestAnimationFrame)
      drawn.add(Math.floor(project.playhead.time() * project.picture.fps()))
    }
    project.playback.pause()
    return drawn.size / seconds
  }, seconds)
}
