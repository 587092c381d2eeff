// What it costs to read a scene's lanes anew after one of its clips has moved.
import { keepClips } from "../src/renderer/editor/lanes/derive/keep-clips"
import { clip, derive } from "../src/renderer/editor/lanes/test-scene"
import { median, timed } from "./figures/measure"

/** Films with sound, each under a title, and music below. */
const film = (count: number) =>
  Array.from({ length: count }, (_, i) => {
    const at = Math.floor(i / 3) * 3
    const tag = (["video", "text", "audio"] as const)[i % 3]!
    return clip(tag, `clip${i}`, at, at + 3)
  })

for (const count of [100, 1_000, 10_000]) {
  const clips = film(count)
  const moving = clips[Math.floor(count / 2)]!
  let tracks = derive(clips)
  const times: number[] = []
  for (let round = 0; round < 60; round++) {
    moving.props.from = Number(moving.props.from) + (round % 2 === 0 ? 0.5 : -0.5)
    times.push(
      await timed(() => {
        tracks = keepClips(tracks, derive(clips, { prev: tracks.lanes }))
      }),
    )
  }
  console.log(`${count} clips: ${median(times.slice(20)).toFixed(2)} ms`)
}
