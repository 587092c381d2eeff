import { createSignal } from "solid-js"

const [size, setSize] = createSignal({ width: 1440, height: 900 })

/** The window's inner size in pixels, for layout that is worked out in code. */
export const windowWidth = () => size().width
export const windowHeight = () => size().height

if (typeof window !== "undefined") {
  const read = () => setSize({ width: innerWidth, height: innerHeight })
  addEventListener("resize", read)
  read()
}
