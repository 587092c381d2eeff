/*
 * Draws two sections side by side, each with a count that lives outside its Guarded, so the button
 * that resets it outlasts a failure.
 */
import { createSignal, For } from "solid-js"
import { Button } from "../ui/buttons/button"
import { Guarded } from "./guarded"

/** Two panels that count, of which each fails at three. */
export const guarded = () => (
  <div style={{ display: "flex", height: "300px" }}>
    <For each={["Left", "Right"]}>
      {(name) => {
        const [count, setCount] = createSignal(0)
        return (
          <section style={{ flex: "1" }} aria-label={name}>
            <Guarded name={name}>
              <Button onClick={() => setCount(count() + 1)}>{`${name} ${lessThanThree(count())}`}</Button>
            </Guarded>
            <Button onClick={() => setCount(0)}>{`${name} anew`}</Button>
          </section>
        )
      }}
    </For>
  </div>
)

/**
 * Runs while the label is computed, so its error reaches the ErrorBoundary around it.
 */
function lessThanThree(count: number): number {
  if (count === 3) throw new Error("Three is too many.")
  return count
}
