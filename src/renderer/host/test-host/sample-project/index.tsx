/*
 * Draws a six-second day: a video cut to 4 + 2 seconds, three chapter titles, a bar that widens
 * with the ticker's time, and a good night in the last second.
 */
import { useTicker } from "@pelmor/jsx"
import { Show } from "solid-js"
import { Chapter } from "./chapter"

/** @inspect color */
const sky = "#88bbff"

/**
 * `i * 2` starts them at 0, 2 and 4.
 */
const chapters = ["Morning", "Noon", "Evening"]

export default function Day() {
  const { time } = useTicker()
  return (
    <stage>
      <scene width={1920} height={1080}>
        <rect width={1920} height={1080} fill={sky} end={6} />
        <video
          src="assets/day.mp4"
          keep={[
            [0, 4],
            [10, 12],
          ]}
        />
        {chapters.map((name, i) => (
          <Chapter name={name} start={i * 2} />
        ))}
        <rect width={(time() / 6) * 1920} height={8} end={6} />
        <Show when={time() >= 5}>
          <text start={5} end={6}>
            Good night
          </text>
        </Show>
      </scene>
    </stage>
  )
}
