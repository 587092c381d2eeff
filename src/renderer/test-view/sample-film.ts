import { createHash } from "node:crypto"
import { cp, mkdtemp, rename, rm, stat } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { ffmpeg } from "../../main/media/ffmpeg"

const SOURCE = "src/renderer/test-view/sample-project"

const FOOTAGE = {
  "shore.mp4": "gradients=s=640x360:r=25:d=10:speed=0.02:c0=0x1b3a5c:c1=0x7fa8b8:c2=0xe8c9a0:n=3:seed=4",
  "dusk.mp4": "gradients=s=640x360:r=25:d=8:speed=0.03:c0=0x2a1b3d:c1=0xa34a3f:c2=0xf0a860:n=3:seed=9",
  "music.wav": "aevalsrc='0.3*sin(2*PI*220*t)*(0.6+0.4*sin(2*PI*0.7*t))+0.2*sin(2*PI*330*t)*abs(sin(PI*t))':d=14",
  "waves.wav": "anoisesrc=d=9:c=pink:a=0.5:seed=1,tremolo=f=0.3:d=0.9",
}

/** A small film with clips of every kind, in a folder of its own. */
export async function makeSampleFilm(folder: string): Promise<void> {
  await cp(SOURCE, folder, { recursive: true })
  await cp(await footage(), join(folder, "assets"), { recursive: true })
}

/** The folder of the footage, which is made once and kept for the next film. */
async function footage(): Promise<string> {
  const recipe = createHash("sha256").update(JSON.stringify(FOOTAGE)).digest("hex").slice(0, 12)
  const kept = join(tmpdir(), `pelmor-sample-footage-${recipe}`)
  if (await stat(kept).catch(() => undefined)) return kept
  const made = await mkdtemp(join(tmpdir(), "pelmor-footage-"))
  const make = ([name, source]: [string, string]) => {
    const format = name.endsWith(".mp4") ? ["-pix_fmt", "yuv420p"] : []
    return ffmpeg(["-f", "lavfi", "-i", source, ...format, join(made, name)])
  }
  await Promise.all(Object.entries(FOOTAGE).map(make))
  // Somebody else may have been quicker.
  await rename(made, kept).catch(() => rm(made, { recursive: true }))
  return kept
}
