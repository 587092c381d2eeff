import type { Tool } from "../../lanes/tools"
import type { EditorProject } from "../../project/editor-project"

/** The tool that a press uses: the hand, for as long as Space is held. */
export const usedTool = ({ spaceHand, tool }: Pick<EditorProject, "spaceHand" | "tool">): Tool =>
  spaceHand() ? "hand" : (tool() as Tool)
