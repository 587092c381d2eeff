import { ErrorBoundary, type JSX, Show } from "solid-js"
import { filmIsComing } from "../project/picture/film-first"
import { Button } from "../ui/buttons/button"
import { Empty } from "../ui/notices/empty"

/** A part of the window that fails by itself: in its place it says so, and can be opened again, while all others work on. */
export function Guarded(props: { name: string; comesFirst?: boolean; children: JSX.Element }) {
  return (
    <ErrorBoundary
      fallback={(error, openAgain) => {
        // For the log, which hears of what nobody catches.
        reportError(error)
        return (
          <Empty
            icon="error"
            title={`${props.name} stopped with an error.`}
            action={<Button onClick={openAgain}>Open Again</Button>}
          >
            {error instanceof Error ? error.message : String(error)}
          </Empty>
        )
      }}
    >
      <Show when={props.comesFirst || !filmIsComing()}>{props.children}</Show>
    </ErrorBoundary>
  )
}
