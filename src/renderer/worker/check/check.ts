// What would go wrong with an element or a scene on screen or in an export.

import { parseColor } from "../../../runtime/color"
import { cutParts, frameRateOf, isCut, type SceneNode } from "../../../runtime/scene/node"
import { strayDuration } from "../../../runtime/timing/findings"
import { rateMismatch, sceneRate } from "../../../runtime/timing/frame-rate"
import { markerProblems, strayMarkers } from "../../../runtime/timing/markers"
import type { Spans } from "../../../runtime/timing/spans"
import { invalidInput } from "../../../shared/failure"
import { exactRate } from "../../../shared/frame-rate"
import { round } from "../../../shared/numbers"
import type { FilmOrder } from "../../../shared/worker/films"
import type { FilmCheck, Range } from "../../../shared/worker/findings"
import { enclosingScene } from "../../host/mount"
import { type NarrationEnd, narrationEnd, narrationEndSentence } from "../../plan/narration-end"
import { lostData } from "../../plan/offline-media"
import {
  type ExactMount,
  issuesIn,
  isWithin,
  lengthOf,
  SOON_MS,
  settleCaptions,
  settleData,
  withMount,
  workAreaOf,
} from "../exact-frame"
import { gapsIn } from "./coverage"
import { cutIssues } from "./cut-issues"
import { findFadingIn } from "./fading-in"
import { error, type Finding, issuesFrom, rounded, warning } from "./finding"
import { unknownProps } from "./known-props"
import { type Survey, survey } from "./survey"

/**
 * Settles everything that can still change the timeline, surveys the subtree over its window, and
 * gathers the findings of the separate checks into one list.
 */
export function check({ id, ...film }: FilmOrder & { id: string }): Promise<FilmCheck> {
  return withMount(film, async (mount) => {
    await settleData(mount, SOON_MS)
    const root = mount.world.find(id)
    // Captions without an end last as long as their words.
    await settleCaptions(mount, root.tag === "scene" ? root : (enclosingScene(root) ?? root), SOON_MS)
    await mount.media.inspect(root)
    const isFadingIn = await findFadingIn(mount, root)
    // Spans are read only now, because captions that have settled may have changed how long things
    // last.
    const spans = mount.spans()
    const span = spans.get(root)
    if (!span)
      throw invalidInput(`"${id}" is not on a timeline`, { advice: "Pass a scene, or an element that plays in one." })
    const isScene = root.tag === "scene"
    const [start, end] = isScene ? workAreaOf(root, spans) : [span.start, span.end]
    // Times count from the scene's start, or from that of the element.
    const base = isScene ? 0 : start
    // An element that plays from 4 to 9 gets the window 0 to 5, and the survey shifts its times by
    // -4. A scene whose work area is 2 to 10 keeps 2 to 10.
    const window = { start: start - base, end: end - base }
    // A cut clip is surveyed as the parts that play it, not as one stretch.
    const roots = isCut(root) ? cutParts(root) : [root]
    const found = survey(
      roots,
      isCut(root) ? 1 : 0,
      { offset: -base, scale: 1 },
      window,
      spans,
      mount.media,
      isFadingIn,
    )
    // The order here is the order in which issues are told: issuesFrom keeps the first of equal
    // ones in its place.
    const issues = [
      ...blackSpans(found, window, root),
      ...found.findings,
      ...unknownProps(root),
      ...(isScene ? sceneFindings(mount, root, spans) : []),
      ...(await shaderFindings(mount, found.gpuPaints)),
      ...issuesIn(root, spans).map(({ node, message }) => error("sync-failed", message, node)),
      ...(await cutIssues(mount, root)),
    ]
    return { stats: statsOf(mount, root, spans, found, window), issues: issuesFrom(issues) }
  })
}

/** The picture as a whole comes first: nothing at all, or stretches without any. */
function blackSpans({ covered, captioned, hasSound }: Survey, window: Range, root: SceneNode): Finding[] {
  // Captions without a picture are meant where there is none at all, or a colour behind them. Black is none.
  const isPicture = covered.length === 0 || isColoured(root.props.fill)
  // Captions fill gaps only under that condition; otherwise a stretch with captions alone still
  // counts as black.
  const pictures = isPicture ? [...covered, ...captioned] : covered
  if (pictures.length === 0) {
    return [
      hasSound
        ? warning("no-visuals", "Nothing in this subtree draws (it holds audio only)")
        : error("no-visuals", "Nothing in this subtree draws"),
    ]
  }
  // Gaps shorter than one frame are left out.
  const gaps = gapsIn(window, pictures, 1 / frameRateOf(root))
  // A gap that reaches the window's end is taken off the list, since it gets a message of its own
  // and must not be counted among the others.
  const last = gaps.at(-1)?.end === window.end ? gaps.pop() : undefined
  // Ranges are told from the window's start. With a work area of 2 to 10 and pictures at 2 to 5
  // and 6 to 8, the gap is told as 3 to 4 and the black end as 6 to 8.
  const black = (message: string, ranges: Range[]): Finding => ({
    ...error("black-frames", message),
    ranges: ranges.map(({ start, end }) => rounded({ start: start - window.start, end: end - window.start })),
  })
  return [
    ...(gaps.length > 0 ? [black(`${gaps.length} span(s) where nothing visual is scheduled`, gaps)] : []),
    ...(last ? [black(endsInBlack(last), [last])] : []),
  ]
}

function isColoured(fill: unknown): boolean {
  // A fill that is no text, such as a record, counts as coloured without a closer look; an unset
  // one doesn't.
  if (typeof fill !== "string") return fill !== undefined
  const [red, green, blue, alpha] = parseColor(fill)
  // Black has no channel above 0 and a transparent colour has alpha 0, so the product is 0 for
  // both.
  return Math.max(red, green, blue) * alpha > 0
}

const endsInBlack = ({ start, end }: Range) =>
  `It ends in black: no picture is scheduled for the last ${round(end - start)} s, while sound or captions go on. End them with the picture, or show something until then`

/**
 * Gathers what concerns the scene as a whole. Stray markers are sought on the entire stage, so
 * they turn up whichever scene is checked. Marker findings carry an address in node instead of an
 * element in about, and issuesFrom takes either.
 */
function sceneFindings({ media, world, lostData: lost }: ExactMount, scene: SceneNode, spans: Spans): Finding[] {
  const length = lengthOf(scene, spans)
  const stray = strayDuration(scene, length)
  const mismatch = rateMismatch(scene, spans, media)
  // Narration is followed through all scenes, but reported only when the scene it names is the one
  // being checked and some of it goes unheard.
  const narration = narrationEnd(media, world.scenes(), spans)
  return [
    ...(lost === undefined ? [] : [error("source-error", lostData(lost, scene).reason, scene)]),
    ...(stray ? [warning("timing-warning", stray, scene)] : []),
    ...(narration && narration.scene === scene && narration.unheard > 0 ? [unheard(narration)] : []),
    ...(mismatch ? [warning("frame-rate-mismatch", mismatch, scene)] : []),
    ...[...markerProblems(scene, length), ...strayMarkers(world.stage)].map(({ node, message }) => ({
      ...warning("source-warning", message),
      node,
    })),
  ]
}

function unheard(narration: NarrationEnd): Finding {
  const until = `Have its clip, all that holds it and the work area last until ${round(narration.end, 2)} s`
  // Among timing warnings issuesFrom compares only the words before the first comma, without their
  // numbers. Rewording this sentence can change which warnings are merged.
  return warning("timing-warning", `${narrationEndSentence(narration)} ${until}`, narration.scene)
}

/**
 * Asks about one paint after another, so the findings keep the order of the survey; a paint
 * without a problem adds nothing.
 */
async function shaderFindings({ media }: ExactMount, paints: readonly SceneNode[]): Promise<Finding[]> {
  const findings: Finding[] = []
  for (const paint of paints) {
    const problem = await media.shaderProblem(paint)
    if (problem) findings.push(error("shader-error", problem, paint))
  }
  return findings
}

/**
 * The duration is that of the window, which for a scene is its work area and not its full length.
 * The frame rate is given for scenes alone, and sync only when something inside the root was
 * synced.
 */
function statsOf({ media }: ExactMount, root: SceneNode, spans: Spans, found: Survey, window: Range) {
  const { nodes, byKind, depth } = found
  const { fps, from, footage } = sceneRate(root, spans, media)
  const synced = [...spans.synced].filter(([node]) => isWithin(node, root))
  return {
    nodes,
    byKind,
    depth,
    duration: round(window.end - window.start),
    ...(root.tag === "scene" && { frameRate: { fps: round(exactRate(fps).value), from, footage: footage?.src } }),
    ...(synced.length > 0 && {
      sync: synced.map(([node, { to, offset, confidence }]) => ({
        node: node.source,
        to: to.source,
        offset: round(offset),
        confidence: round(confidence),
        start: round(spans.get(node)?.start ?? 0),
      })),
    }),
  }
}
