/*
 * Builds the texts of two requests to an agent: one has a skill's style written from its
 * references, the other has the making of the open film kept as a skill. Both functions only put a
 * string together, choosing a phrase by scope from a table; callers pass the result to askAgent.
 * The tables are typed by scope, so a new scope doesn't compile until it has a phrase.
 */
import type { OwnScope, Scope } from "../scopes"

// What the panel proposes to ask of an agent. The person reads it, changes it, and sends it.

const KINDS: Record<Scope, string> = {
  project: "skill of this project",
  workspace: "skill of this workspace",
  global: "skill shared by all my workspaces",
  library: "skill installed from the library",
  builtin: "built-in skill",
}

/** Has the style of a skill written from its references. */
export function studyRequest(name: string, scope: Scope): string {
  // A shared skill is the same from every project.
  const where = scope === "global" ? "" : " (pass this project's id)"
  // For scope "workspace" the text says "It is a skill of this workspace." and asks for the
  // project's id; for "global" it says "It is a skill shared by all my workspaces." and leaves the
  // id out. The phrases in KINDS follow "It is a", so each has to read on from there.
  return `Write the style of my skill "${name}" from its references. It is a ${KINDS[scope]}.

1. Read its SKILL.md with the skill tool${where}. For each video in references/, read its sidecar (.md) and open its overview and every motion strip in its .frames/ folder. Run study_reference first for any video that has no sidecar.
2. Fill in each section of SKILL.md from what you see, as rules another agent can follow: Pacing (shot lengths and cut rate), Captions and type, Motion, Color and look, Sound, and Structure and hook.
3. Motion matters most: for each title, caption, graphic or transition in the strips, say what moves, from where, how long it takes, how it eases and whether it overshoots, and write the Pelmor markup that makes it (an <animation> preset with its duration, or <keyframeTrack> with easing such as "snappy" or "cubicBezier(…)").
4. Name the reference each rule comes from. Keep the frontmatter, and make the description say when to use the skill.

Save it with the skill tool's rewrite, then tell me in a few lines what you wrote.`
}

/**
 * Each phrase completes "Keep it" and is followed by a full stop. The scope in brackets is the
 * literal value, so it has to stay in step with OWN_SCOPES.
 */
const KEPT: Record<OwnScope, string> = {
  project: "in this project (scope project)",
  workspace: "in this project's workspace (scope workspace), so every video of this channel can follow it",
  global: "for all my workspaces (scope global)",
}

/** Has the way in which the open film was made kept as a skill. */
export function saveRequest(scope: OwnScope): string {
  // Tools such as user_edits, chat_search and add_motion are named in plain text, so the compiler
  // won't notice if one of them is renamed.
  return `Save how this video was made as a skill, so the next one is made the same way. Keep it ${KEPT[scope]}.

1. Read the project's source, my own changes with user_edits, and what I asked for in earlier chats about it (chat_search). Check the skills list first, and update a skill that already covers this kind of video rather than starting another.
2. Write the procedure and the rules I followed: pacing, captions, the look, sound, structure, and the corrections I made along the way.
3. Keep every animation worth reusing with add_motion: titles, captions, transitions, punch-ins and graphics. Then describe each under a Motion heading, linking its file in motion/.
4. Name the skill for the kind of video, not this one, and make its description say when to use it.

Before writing, tell me the name you will use and what the skill will say, in a few lines.`
}
