import { type Accessor, createSignal } from "solid-js"

/** The tool in hand. */
export interface Tools {
  tool: Accessor<string>
  setTool(tool: string): void
  /** Space is held down: the Hand tool, for as long as it is. */
  spaceHand: Accessor<boolean>
  setSpaceHand(isHeld: boolean): void
}

export function createTools(): Tools {
  const [tool, setTool] = createSignal("move")
  const [spaceHand, setSpaceHand] = createSignal(false)
  return {
    tool,
    setTool: (tool) => void setTool(tool),
    spaceHand,
    setSpaceHand: (isHeld) => void setSpaceHand(isHeld),
  }
}
