import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import { ffmpeg } from "../../src/main/media/ffmpeg"

/** Each block of clips takes this many seconds. */
const BLOCK_S = 3

/** Writes a film of that many clips: footage with sound, each under a title, and music below. */
export async function writeLongTimeline(root: string, clips: number): Promise<void> {
  await ffmpeg(["-y", "-f", "lavfi", "-i", "testsrc=s=160x90:r=25:d=4", "-f", "lavfi", "-i", "sine=d=4", "-pix_fmt", "yuv420p", join(root, "assets", "shot.mp4")]) // biome-ignore format: short
  await ffmpeg(["-y", "-f", "lavfi", "-i", "sine=300:d=4", join(root, "assets", "note.wav")])
  const lines = Array.from({ length: clips }, (_, i) => {
    const start = Math.floor(i / 3) * BLOCK_S
    const times = `start={${start}} end={${start + BLOCK_S}}`
    if (i % 3 === 0) return `<video id="c${i}" src="shot.mp4" ${times} width={1280} height={720} />`
    if (i % 3 === 1) return `<text id="c${i}" ${times} fontSize={48} color="white">Title ${i}</text>`
    return `<audio id="c${i}" src="note.wav" ${times} />`
  })
  await writeFile(
    join(root, "index.tsx"),
    `export default function Film() {
  return (
    <stage id="stage">
      <scene id="main" name="Main" width={1280} height={720} fps={25} active>
${lines.map((line) => `        ${line}`).join("\n")}
      </scene>
    </stage>
  )
}
`,
  )
}
