import type { Tool } from "../../lanes/tools"
import type { Tools } from "../../project/selection/tools"

/** The tool that a press uses: the hand, for as long as Space is held. */
export const usedTool = (tools: Tools): Tool => (tools.spaceHand() ? "hand" : (tools.tool() as Tool))
