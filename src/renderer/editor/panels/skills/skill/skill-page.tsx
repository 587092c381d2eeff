/*
 * Draws one skill as a page: what it is for and where it applies, then its references, motion,
 * examples and remaining files, then a footer with their count and size. The groups come from one
 * memo over sortFiles, so the sections follow when the skill is read anew. One SkillActions object
 * is made here and handed down to the sections and rows, and what it reports as viewed opens in
 * the Viewer. Its isOwn() decides whether files can be dropped, picked, linked or studied, and
 * whether the text is offered for editing or only for reading.
 */
import { createMemo, createSignal, For, type JSX, Show } from "solid-js"
import { counted } from "../../../../../shared/numbers"
import { droppedPaths, hasFiles } from "../../../actions/library/drop-files"
import { Button, IconButton } from "../../../ui/buttons/button"
import { Checkbox } from "../../../ui/fields/checkbox"
import { MenuButton } from "../../../ui/menu/menu-button"
import { hiddenBy, scopePhrase } from "../scopes"
import type { Skill, Skills } from "../skills"
import { blurb, size } from "../texts"
import { ExampleRow, MotionRow, OtherRow, ReferenceRow } from "./file-rows"
import { LinkField } from "./link-field"
import { createSkillActions, type SkillActions } from "./skill-actions"
import { type Reference, sortFiles } from "./skill-files"
import styles from "./skill-page.module.css"
import { Viewer } from "./viewer"

/** One skill: whose it is, and all that it holds. */
export function SkillPage(props: { skill: Skill; skills: Skills }) {
  // Destructuring reads a prop once. That suits skills, which the panel keeps for as long as it is
  // mounted, but props.skill must be read through props each time.
  const { skills } = props
  // Gets a function instead of the skill itself: the panel keeps this page when a new read brings
  // a changed Skill object, and a value taken here would go stale.
  const actions = createSkillActions(() => props.skill, skills)
  const files = createMemo(() => sortFiles(props.skill.files))

  // Takes files only for a skill of one's own; otherwise the event goes on untouched to whoever
  // listens above. The default must be prevented before the await, because the browser acts once
  // the handlers have returned. The dragover handler below prevents its default under the same
  // condition, without which the browser would not let a drop happen here.
  async function drop(event: DragEvent): Promise<void> {
    if (!actions.isOwn() || !hasFiles(event)) return
    event.preventDefault()
    event.stopPropagation()
    await actions.addFiles(await droppedPaths(event))
  }

  return (
    <div
      class={styles.page}
      on:dragover={(event) => actions.isOwn() && hasFiles(event) && event.preventDefault()}
      on:drop={drop}
    >
      <header>
        <IconButton icon="chevronLeft" label="Back to Skills" onClick={() => skills.show("list")} />
        <h3 data-tip={props.skill.name}>{props.skill.name}</h3>
        <MenuButton icon="more" iconSize={15} title="More Skill Actions" atEnd items={actions.menu} />
      </header>
      <About skill={props.skill} skills={skills} actions={actions} />
      <Show when={actions.isOwn() || files().references.length > 0}>
        <References references={files().references} actions={actions} isBusy={skills.busy() !== undefined} />
      </Show>
      <Section title="Motion" rows={files().motion}>
        {(motion) => <MotionRow {...motion} actions={actions} />}
      </Section>
      <Section title="Examples" rows={files().examples}>
        {(example) => <ExampleRow {...example} actions={actions} />}
      </Section>
      <Section title="Files" rows={files().other}>
        {(file) => <OtherRow {...file} actions={actions} />}
      </Section>
      <Show when={props.skill.files.length}>
        {(count) => (
          <footer>
            {counted(count(), "file")} · {size(files().bytes)}
          </footer>
        )}
      </Show>
      <Show when={actions.viewed()} keyed>
        {(item) => <Viewer item={item} close={actions.close} />}
      </Show>
    </div>
  )
}

/**
 * Joins two sources: name and scope come from the skill that was read, while the description and
 * what may hide it come from its row in the list.
 */
function About(props: { skill: Skill; skills: Skills; actions: SkillActions }) {
  const { skills, actions } = props
  const name = () => props.skill.name
  // Undefined until the list has been loaded, or when it holds no skill of this name. The uses
  // below then fall back to an empty description and an empty object.
  const row = () => skills.rows()?.find((row) => row.name === name())
  return (
    <div class={styles.about}>
      <p>{blurb(row()?.description ?? "")}</p>
      <small>{capital(scopePhrase(props.skill.scope, skills.workspace()))}</small>
      <Show when={hiddenBy(row() ?? {}, skills.workspace())}>{(what) => <small>{what()}</small>}</Show>
      <Checkbox checked={skills.isUsed(name())} onChange={(isOn) => void skills.use(name(), isOn)}>
        Use in This Project
      </Checkbox>
      <div class={styles.buttons}>
        <Button onClick={() => actions.read()}>{actions.isOwn() ? "Edit Text" : "Read Text"}</Button>
        <Show when={!actions.isOwn()}>
          <Button
            kind="primary"
            tip="Change your copy; it counts in place of this one"
            onClick={() => skills.copy(name())}
          >
            Copy to My Skills
          </Button>
        </Show>
      </div>
    </div>
  )
}

/**
 * An empty phrase stays empty, since charAt(0) gives "" there.
 */
const capital = (phrase: string) => phrase.charAt(0).toUpperCase() + phrase.slice(1)

/**
 * The section has a heading even without references, so that the owner of an empty skill sees the
 * hint and the add buttons. Its bottom button depends on how many videos are unstudied: with 2 it
 * reads "Study 2 Videos", and with 0, which Show takes as false, the fallback offers to write the
 * style instead. Without a video, neither appears.
 */
function References(props: { references: readonly Reference[]; actions: SkillActions; isBusy: boolean }) {
  const { actions } = props
  const [isLinking, setLinking] = createSignal(false)
  const unstudied = () => actions.unstudied()
  return (
    <section aria-label="References">
      <h4>
        References
        <Show when={actions.isOwn()}>
          <span>
            <IconButton icon="link" iconSize={15} label="Add a video by its link" onClick={() => setLinking(true)} />
            <IconButton icon="plus" iconSize={15} label="Add files" onClick={actions.pickFiles} />
          </span>
        </Show>
      </h4>
      <Show when={isLinking()}>
        <LinkField
          cancel={() => setLinking(false)}
          add={(link) => {
            // The field closes at once, as nothing here waits for the link to be added.
            setLinking(false)
            void actions.addLink(link)
          }}
        />
      </Show>
      <For
        each={props.references}
        fallback={<p class={styles.hint}>Drop videos here whose style agents shall follow.</p>}
      >
        {(reference) => <ReferenceRow {...reference} actions={actions} />}
      </For>
      <Show when={actions.isOwn() && props.references.some(({ kind }) => kind === "video")}>
        <div class={styles.buttons}>
          <Show
            when={unstudied().length}
            fallback={
              <Button
                icon="sparkle"
                tip="An agent writes the skill's text from what the study found. The request goes into a new chat, for you to send."
                onClick={actions.askForStyle}
              >
                Write Style…
              </Button>
            }
          >
            {(count) => (
              <Button
                tip="Measures cuts, movement and loudness, for agents to read"
                disabled={props.isBusy}
                onClick={() => actions.study(unstudied())}
              >
                Study {count() === 1 ? "1 Video" : `${count()} Videos`}
              </Button>
            )}
          </Show>
        </div>
      </Show>
    </section>
  )
}

/**
 * Leaves out the heading too when there are no rows. Row is inferred from the rows given, so the
 * child function gets the matching type for motion, examples or plain files.
 */
function Section<Row>(props: { title: string; rows: readonly Row[]; children: (row: Row) => JSX.Element }) {
  return (
    <Show when={props.rows.length > 0}>
      <section aria-label={props.title}>
        <h4>{props.title}</h4>
        <For each={props.rows}>{props.children}</For>
      </section>
    </Show>
  )
}
