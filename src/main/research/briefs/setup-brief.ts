import { accountLines, fenced, list, mentioned, SETUP_SKILL } from "./brief-text"
import { identityIsEmpty, type WorkspaceFacts } from "./workspace-facts"

const MAX_ASSETS = 40

export interface SetupFacts extends Pick<WorkspaceFacts, "name" | "identity" | "accounts"> {
  /** Addresses of its library. */
  assets: string[]
  /** A line for each thing that its texts mention. */
  mentions: string[]
}

/** What an agent is told that writes a workspace's identity together with its person. */
export function setupBrief({ name, identity, accounts, assets, mentions }: SetupFacts): string {
  const beginning = identityIsEmpty(identity)
    ? "workspace.md is empty: start from the first question."
    : "workspace.md already says something: start by confirming it, then fill what is missing or vague."
  return [
    `Set up this workspace with the user, here in the chat. Read the ${SETUP_SKILL} skill first (with the skill tool, or your own skill loader) and follow it: interview the user one or two questions at a time, look at the channels they name with the youtube tool so that you can suggest answers instead of asking blind, link their accounts and import their brand files with the workspace tool, then write workspace.md with its action set_identity and show it to them.`,
    `Workspace: ${name}\nLinked accounts:\n${accountLines(accounts)}\nBrand files already in the workspace's asset library:\n${list(assets.slice(0, MAX_ASSETS))}`,
    fenced("workspace.md", identity),
    beginning,
    ...mentioned(mentions),
    'Write workspace.md about the creator and their channel ("Weeknight vegetarian cooking for students, explained by somebody who burns things too."), never about Pelmor, its files or "the workspace". Talk to the user plainly, and name a file only when you show them where to edit it.',
  ].join("\n\n")
}
