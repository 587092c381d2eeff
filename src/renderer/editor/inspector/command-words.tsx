import type { JSX } from "solid-js"
import { run } from "../commands/command"
import { keysOf } from "../commands/keys/bindings"
import { Button } from "../ui/buttons/button"

/** A button that says in words what its command does, and by its tip which keys do the same. */
export function CommandWords(props: { command: string; children: JSX.Element }) {
  return (
    <Button tip={String(props.children)} data-keys={keysOf(props.command)} onClick={() => run(props.command)}>
      {props.children}
    </Button>
  )
}
