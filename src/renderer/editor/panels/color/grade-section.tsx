/*
 * Shows one section of the grade: a header that opens and closes it, a switch for its effect, and
 * the controls that fit its id. Being open and being on are separate: the first is state of the
 * panel, the second is read from the grade and changed through the caller's `toggle`. The body
 * exists only while the section is open, and sections without controls of their own get plain
 * sliders.
 */
import { For, Match, Show, Switch } from "solid-js"
import { LOOK_LABELS, LOOKS, MASK_LABELS, MASK_VIEWS } from "../../../../runtime/grade/choices"
import { GRADE_NUMBERS } from "../../../../runtime/grade/numbers"
import { type GradeSectionId, isSectionOn, type GradeSection as Section } from "../../../../runtime/grade/sections"
import { Icon } from "../../ui/icon"
import { ChoiceRow } from "./controls/choice-row"
import { GradeSlider } from "./controls/grade-slider"
import { Heading } from "./controls/heading"
import { Curves } from "./curves/curves"
import styles from "./grade-section.module.css"
import type { Grading } from "./grading"
import { isOpen, toggleOpen } from "./panel-state"
import { ColorWheels } from "./wheels/color-wheels"

/** One part of the grade, which can be switched off. Its values then stay, and can still be changed. */
export function GradeSection(props: { grading: Grading; section: Section; toggle: () => void }) {
  // Read once, so a section that is shown can't become another one; `grading` and `toggle` are
  // read through `props` where they are used.
  const { id, title } = props.section
  const isOn = () => isSectionOn(props.grading.props(), id)
  let section!: HTMLElement

  function turn(): void {
    // The signal changes at once, so the check below sees the new state, and the body is there
    // when the section is scrolled into view.
    toggleOpen(id)
    // What opens below the edge of the panel would not be seen.
    if (isOpen(id)) section.scrollIntoView({ block: "nearest" })
  }

  // The first button needs no listener, as its click bubbles to the header. `turn` on both would
  // open the section and close it again.
  return (
    <section ref={section} class={styles.section} aria-label={title}>
      <header on:click={turn}>
        <button type="button" aria-expanded={isOpen(id)} aria-label={`${isOpen(id) ? "Collapse" : "Expand"} ${title}`}>
          <Icon name={isOpen(id) ? "chevronDown" : "chevronRight"} size={14} />
        </button>
        <h3>{title}</h3>
        <button
          type="button"
          class={styles.switch}
          role="switch"
          aria-checked={isOn()}
          aria-label={`${title} on or off`}
          data-tip={`${title} on or off`}
          on:click={(event) => {
            // The switch sits in the header too, and without this its click would also open or
            // close the section.
            event.stopPropagation()
            props.toggle()
          }}
        />
      </header>
      <Show when={isOpen(id)}>
        <div class={styles.body} data-off={isOn() ? undefined : ""}>
          <Body id={id} grading={props.grading} />
        </div>
      </Show>
    </section>
  )
}

function Body({ id, grading }: { id: GradeSectionId; grading: Grading }) {
  // Functions, so that a row is made only in the branch that shows it.
  const look = () => <ChoiceRow grading={grading} prop="look" label="Look" names={LOOKS} labels={LOOK_LABELS} />
  const mask = () => (
    <ChoiceRow grading={grading} prop="hslShowMask" label="Show Mask" names={MASK_VIEWS} labels={MASK_LABELS} />
  )
  // For "hsl" the mask choice stands between two groups, so the numbers are asked for one group at
  // a time. A group named neither "Key" nor "Correction" would not show there.
  return (
    <Switch fallback={<Numbers id={id} grading={grading} />}>
      <Match when={id === "creative"}>
        {look()}
        <Numbers id={id} grading={grading} />
      </Match>
      <Match when={id === "curves"}>
        <Curves grading={grading} />
      </Match>
      <Match when={id === "wheels"}>
        <ColorWheels grading={grading} />
      </Match>
      <Match when={id === "hsl"}>
        <Numbers id={id} group="Key" grading={grading} />
        {mask()}
        <Numbers id={id} group="Correction" grading={grading} />
      </Match>
    </Switch>
  )
}

/** The numbers of a section, or of one group in it, each group below its name. */
function Numbers({ id, group, grading }: { id: GradeSectionId; group?: string; grading: Grading }) {
  // Without `group` all numbers of the section stay, in the order of the table. A heading comes
  // where the group differs from that of the number before: A, A, B gives headings above the first
  // and the third. Numbers of one group must therefore stand together, or its heading shows twice.
  const numbers = GRADE_NUMBERS.filter((number) => number.section === id && (!group || number.group === group))
  return (
    <For each={numbers}>
      {(number, i) => (
        <>
          <Show when={number.group !== numbers[i() - 1]?.group}>
            <Heading>{number.group}</Heading>
          </Show>
          <GradeSlider grading={grading} number={number} />
        </>
      )}
    </For>
  )
}
