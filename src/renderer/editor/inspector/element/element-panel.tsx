/*
 * Puts together the panel of one selected element: a head with its name, then the sections meant
 * for its tag, then its children and the commands. A keyframe gets a panel of its own in place of
 * the sections. The sections come as data from sections.ts. PropsSection leaves out what their
 * conditions rule out, and RowFields draws a row as a view or as a plain field. The fields reach
 * the element through the provider around the panel.
 */
import { createMemo, createSignal, For, Show } from "solid-js"
import { isClipPath, type SceneNode } from "../../../../runtime/scene/node"
import { PAINT_TAGS, STYLE_TAGS } from "../../../../shared/source/tags"
import { displayName, tagIcon } from "../../elements/names"
import { Button, IconButton } from "../../ui/buttons/button"
import { TextField } from "../../ui/fields/text/text-field"
import { Icon } from "../../ui/icon"
import { CommandWords } from "../command-words"
import { KeyframePanel } from "../keyframe/keyframe-panel"
import { useProperties } from "../properties"
import { text } from "../props/prop"
import { PropField } from "../props/prop-field"
import { createShownElement, ShownElementProvider } from "../props/shown-element"
import { Buttons, Section } from "../section"
import { Animations } from "./children/animations"
import { Effects } from "./children/effects"
import { Inside } from "./children/inside"
import { Keyframes } from "./children/keyframes"
import styles from "./element-panel.module.css"
import { LoopNote } from "./loop-note"
import { MORE_SECTION, type Row, SECTIONS, type SectionDef } from "./sections"
import { VIEWS } from "./views/views"

const NAME = text("name", "Name")

/** All that can be set of one element. The panel stays as it is for another one of the same kind. */
export function ElementPanel(props: { node: SceneNode }) {
  const panel = useProperties()
  const { own, set, project } = panel
  // Read once and not followed: the icon, the sections and the branches below all rest on it. The
  // panel can be handed another node of the same tag, but a node of another tag needs a new panel.
  const { tag } = props.node
  // Handed over as a function, so that the fields follow when the panel gets another node.
  const element = createShownElement(panel, () => props.node)
  const name = createMemo(() => {
    own(props.node)
    return displayName(props.node)
  })
  // The conditions are plain tests on a node. Calling own first ties them to the element, so that
  // they are checked again when it changes.
  const isThere = (test: (node: SceneNode) => boolean) => {
    own(props.node)
    return test(props.node)
  }
  // A function, as it has two places: last for a scene, and before the commands for other
  // elements.
  const more = () => (
    <Show when={MORE_SECTION.tags.has(tag)}>
      <PropsSection node={props.node} section={MORE_SECTION} />
    </Show>
  )
  return (
    <ShownElementProvider value={element}>
      <header class={styles.title}>
        <Icon name={tagIcon(tag)} />
        <h2>{name()}</h2>
        <IconButton icon="close" label="Deselect" onClick={() => project.selection.select(null)} />
      </header>
      <LoopNote nodes={[props.node]} />
      <Show when={tag !== "keyframe"} fallback={<KeyframePanel node={props.node} />}>
        <div class={styles.name}>
          <TextField
            label="Name"
            value={element.props.name as string | undefined}
            placeholder={own(props.node) && displayName(props.node, false)}
            onChange={(next) => set(props.node, NAME, next)}
          />
        </div>
        <For each={SECTIONS.filter(({ tags }) => tags.has(tag))}>
          {(section) => <PropsSection node={props.node} section={section} />}
        </For>
        <Show when={tag === "scene"}>
          <Inside node={props.node} />
          {more()}
        </Show>
        <Show when={tag !== "scene" && tag !== "keyframeTrack" && tag !== "animation"}>
          <Show when={!isPartOfLook(tag)}>
            <Animations node={props.node} />
            <Show when={tag !== "audio"}>
              <Effects node={props.node} />
            </Show>
          </Show>
          <Inside node={props.node} />
          <Keyframes node={props.node} />
          {more()}
          <footer class={styles.actions}>
            <Buttons>
              <CommandWords command="edit.duplicate">Duplicate</CommandWords>
              <Show when={tag === "group"}>
                <CommandWords command="clip.ungroup">Ungroup</CommandWords>
              </Show>
              <CommandWords command="edit.delete">Delete</CommandWords>
              <Show when={(isPartOfLook(tag) || isThere(isClipPath)) && props.node.parent?.source}>
                {(holder) => (
                  <Button onClick={() => project.selection.select(holder())}>
                    Select {displayName(props.node.parent!)}
                  </Button>
                )}
              </Show>
            </Buttons>
          </footer>
        </Show>
      </Show>
    </ShownElementProvider>
  )
}

/** Nothing animates or filters a paint, a style or a note by itself. */
const isPartOfLook = (tag: string) => PAINT_TAGS.has(tag) || STYLE_TAGS.has(tag) || tag === "marker"

/** Sections that somebody has opened stay open from element to element. */
const [opened, setOpened] = createSignal<ReadonlySet<string>>(new Set())

function PropsSection(props: { node: SceneNode; section: SectionDef }) {
  const { own } = useProperties()
  const { title, action, isShown, isFolded, hasLongLabels } = props.section
  // Rows depend on the tag alone and are asked for once. What differs between two nodes of one
  // tag, or changes while one is shown, is left to the isShown of each row.
  const rows = props.section.rows(props.node.tag)
  const isThere = (test: (node: SceneNode) => boolean) => {
    own(props.node)
    return test(props.node)
  }

  // Makes a new set each time, as a Solid signal compares by identity and would not notify of a
  // set changed in place. Titles are the keys, so two folded sections with the same title would
  // open together.
  function toggle(isOpen: boolean): void {
    setOpened(new Set(isOpen ? [...opened(), title] : [...opened()].filter((other) => other !== title)))
  }

  // Only a folded section is steered by the opened set. Others get undefined for isOpen, so a
  // toggle of theirs changes the set but not what they are given.
  return (
    <Show when={!isShown || isThere(isShown)}>
      <Section
        title={title}
        hasLongLabels={hasLongLabels}
        actions={action && VIEWS[action](props)}
        isOpen={isFolded ? opened().has(title) : undefined}
        onToggle={toggle}
      >
        <For each={rows}>
          {(row) => (
            <Show when={!row.isShown || isThere(row.isShown)}>
              <RowFields node={props.node} row={row} />
            </Show>
          )}
        </For>
      </Section>
    </Show>
  )
}

function RowFields(props: { node: SceneNode; row: Row }) {
  const { row } = props
  // A row with the view key is drawn by its entry in VIEWS, which gets both node and row. Any
  // other row is a Prop, and its field finds the node through the provider.
  return "view" in row ? VIEWS[row.view](props) : <PropField prop={row} />
}
