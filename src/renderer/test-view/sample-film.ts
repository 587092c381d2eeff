import { cp, mkdir } from "node:fs/promises"
import { join } from "node:path"
import { ffmpeg } from "../../main/media/ffmpeg"

const SOURCE = "src/renderer/test-view/sample-project"

const FOOTAGE: Record<string, string> = {
  "shore.mp4": "gradients=s=640x360:r=25:d=10:speed=0.02:c0=0x1b3a5c:c1=0x7fa8b8:c2=0xe8c9a0:n=3:seed=4",
  "dusk.mp4": "gradients=s=640x360:r=25:d=8:speed=0.03:c0=0x2a1b3d:c1=0xa34a3f:c2=0xf0a860:n=3:seed=9",
  "music.wav": "aevalsrc='0.3*sin(2*PI*220*t)*(0.6+0.4*sin(2*PI*0.7*t))+0.2*sin(2*PI*330*t)*abs(sin(PI*t))':d=14",
  "waves.wav": "anoisesrc=d=9:c=pink:a=0.5:seed=1,tremolo=f=0.3:d=0.9",
}

/** A small film with clips of every kind, in a folder of its own. */
export async function makeSampleFilm(folder: string): Promise<void> {
  await cp(SOURCE, folder, { recursive: true })
  const assets = join(folder, "assets")
  await mkdir(assets, { recursive: true })
  const make = ([name, source]: [string, string]) =>
    ffmpeg([
      "-y",
      "-f",
      "lavfi",
      "-i",
      source,
      ...(name.endsWith(".mp4") ? ["-pix_fmt", "yuv420p"] : []),
      join(assets, name),
    ])
  await Promise.all(Object.entries(FOOTAGE).map(make))
}
