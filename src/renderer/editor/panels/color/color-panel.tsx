/*
 * Shows and edits the colour grade of the selected clip. The clip leads to a target, and the
 * target decides what shows: a note when there is none, a button that adds a grade when the clip
 * has none yet, or else the sections of the grade. Grade gives those sections one shared Grading
 * object, through which they read values, write them at once, or hold a gesture until it is done
 * or cancelled.
 */
import { createMemo, createSignal, For, onCleanup, onMount, Show } from "solid-js"
import { GRADE_SECTIONS } from "../../../../runtime/grade/sections"
import { clipTitle } from "../../actions/selection/clip-at-work"
import type { EditorProject } from "../../project/editor-project"
import type { SourceEdits } from "../../project/edits/source-edits"
import type { Picture } from "../../project/picture/picture"
import { Button } from "../../ui/buttons/button"
import { Empty } from "../../ui/notices/empty"
import styles from "./color-panel.module.css"
import {
  addGrade,
  beginGrade,
  clipToGrade,
  type Graded,
  type GradeTarget,
  gradeKeyState,
  gradeProblem,
  gradeProps,
  gradeTarget,
  isGraded,
  setGrade,
  toggleGrade,
  toggleGradeKey,
  toggleSection,
} from "./grade"
import { GradeSection } from "./grade-section"
import type { Grading } from "./grading"

/** The colours of the clip at work. */
export function ColorPanel(props: { project: EditorProject }) {
  const { project } = props
  // Of a cut clip it is the part that plays, which is looked up with each frame and seldom another one.
  const clip = createMemo(() => clipToGrade(project))
  // The memo above may run with each frame but passes on only a different clip, so a new frame
  // alone doesn't make this one run again on its account.
  const target = createMemo(() => gradeTarget(project, clip()))
  // Kept in a constant because the type guard narrows a value, not the result of another call to
  // target().
  const graded = () => {
    const now = target()
    return isGraded(now) ? now : undefined
  }
  return (
    <Show when={target()} fallback={<Empty>(no clip selected)</Empty>}>
      {(target) => (
        <div class={styles.panel}>
          <TopBar picture={project.picture} edits={project.edits} target={target()} />
          <Show
            when={graded()}
            fallback={
              <Empty
                action={<Button onClick={() => addGrade(project.edits, target())}>Add Color Grade to clip</Button>}
              />
            }
          >
            {(graded) => <Grade project={project} target={graded()} />}
          </Show>
        </div>
      )}
    </Show>
  )
}

/**
 * The fx button needs a grade to turn off, so it is missing until the clip has one. A grade
 * without a hidden prop counts as on.
 */
function TopBar(props: { picture: Picture; edits: SourceEdits; target: GradeTarget }) {
  const title = () => clipTitle(props.picture, props.target.clip)
  return (
    <header class={styles.bar}>
      <h3 data-tip={title()}>{title()}</h3>
      <Show when={isGraded(props.target) && props.target}>
        {(graded) => (
          <button
            type="button"
            aria-pressed={!graded().grade.props.hidden}
            aria-label="Color grade on or off"
            data-tip="Color grade on or off"
            onClick={() => toggleGrade(props.edits, graded())}
          >
            fx
          </button>
        )}
      </Show>
    </header>
  )
}

const NARROWEST = 120
const PADDING = 24

/**
 * The Show around it isn't keyed, so one Grade can live on while its target changes from one
 * graded clip to another. Whatever depends on the target has to read it from props each time.
 */
function Grade(props: { project: EditorProject; target: Graded }) {
  const { project } = props
  // Counts until the observer first reports the real width.
  const [width, setWidth] = createSignal(320)
  let box!: HTMLDivElement
  // box is assigned as the JSX is built, so it can't be observed any earlier.
  onMount(() => {
    const observer = new ResizeObserver(() => setWidth(box.clientWidth))
    observer.observe(box)
    onCleanup(() => observer.disconnect())
  })

  /** What is held when the panel goes is let go, so that the picture is as the source has it. */
  let held: { cancel: () => void } | undefined
  onCleanup(() => held?.cancel())

  const grading: Grading = {
    props: createMemo(() => gradeProps(project.picture, props.target)),
    begin(label) {
      const gesture = beginGrade(project, props.target, label)
      // Wraps both ways to end a gesture so that held is emptied first. Otherwise the cleanup
      // would cancel a gesture that is already done.
      const end = (finish: () => void) => () => {
        held = undefined
        finish()
      }
      held = gesture
      return { set: gesture.set, done: end(gesture.done), cancel: end(gesture.cancel) }
    },
    set: (values, label) => setGrade(project, props.target, values, label),
    // The state is worked out when keys is called, so a section has to call it again to see a
    // change.
    keys: (prop) => ({
      state: gradeKeyState(project.picture, props.target, prop),
      toggle: () => void toggleGradeKey(project, prop),
    }),
    // A box 320 wide leaves 296 for a plot; from 144 down the plot stays at 120.
    plotWidth: () => Math.max(NARROWEST, width() - PADDING),
  }
  const problem = () => {
    const { grade } = props.target
    // The preview fails and recovers as it draws.
    project.playhead.calm()
    // A hidden grade reports no problem. For one that shows, the shader's error counts, along with
    // whether the browser offers WebGPU.
    return grade.props.hidden
      ? undefined
      : gradeProblem(project.picture.mount()?.media.shaderError(grade), "gpu" in navigator)
  }

  return (
    <>
      <Show when={problem()}>
        <p class={styles.problem} role="alert">
          {problem()}
        </p>
      </Show>
      <div
        ref={box}
        class={styles.sections}
        data-locked={project.timeline.isLocked(props.target.clip) ? "" : undefined}
      >
        <For each={GRADE_SECTIONS}>
          {(section) => (
            <GradeSection
              grading={grading}
              section={section}
              toggle={() => toggleSection(project.edits, props.target, section.id)}
            />
          )}
        </For>
      </div>
    </>
  )
}
