import { type Accessor, createSignal, onCleanup, onMount } from "solid-js"
import type { Size } from "../../../runtime/draw/box"

/** How much room an element of a view has within it, as that changes. Until the view stands, it has `before`. */
export function createElementSize(element: () => Element, before: Size = { width: 0, height: 0 }): Accessor<Size> {
  const [size, setSize] = createSignal(before)
  onMount(() => {
    const observer = new ResizeObserver(([entry]) => {
      const { width, height } = entry!.contentRect
      setSize({ width, height })
    })
    observer.observe(element())
    onCleanup(() => observer.disconnect())
  })
  return size
}
