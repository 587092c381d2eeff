/*
 * Lists the keyframe tracks of an element, with a diamond for each key and a button that removes
 * the whole track. A click on a diamond selects its key and moves the playhead there. An element
 * without tracks shows nothing, not even the heading.
 */
import { For, Show } from "solid-js"
import type { SceneNode } from "../../../../../runtime/scene/node"
import { keyTexts, keyTime } from "../../../lanes/keyframes/key-edits"
import { IconButton } from "../../../ui/buttons/button"
import { Icon } from "../../../ui/icon"
import { useProperties } from "../../properties"
import { Section } from "../../section"
import styles from "./keyframes.module.css"

/** The element's animated props with all their keys. */
export function Keyframes(props: { node: SceneNode }) {
  const { own, project, write } = useProperties()
  const tracks = () => {
    own(props.node)
    return props.node.childrenOf("keyframeTrack")
  }

  function show(key: SceneNode): void {
    // The panel is the key's own once that is selected.
    const time = project.picture.sceneTimeOfLocal(props.node, keyTime(key))
    project.selection.select(key.source)
    // Undefined means that the key's time has no place in the scene: the key is selected all the
    // same and the playhead stays. The test is not for truth, as 0 is a time like others.
    if (time !== undefined) project.playback.setTime(time)
  }

  return (
    <Show when={tracks().length > 0}>
      <Section title="Keyframes">
        <For each={tracks()}>
          {(track) => (
            <div class={styles.track}>
              <span>{String(own(track).property ?? "")}</span>
              <span class={styles.keys}>
                <For each={track.childrenOf("keyframe")}>
                  {(key) => {
                    // A function, as For keeps the button while the same key node is in the list.
                    // The label and tip are then worked out anew when the key's time or value
                    // changes.
                    const title = () => {
                      own(key)
                      const { time, value } = keyTexts(key)
                      return `${time} → ${value}`
                    }
                    return (
                      <button
                        type="button"
                        aria-label={title()}
                        data-tip={title()}
                        aria-pressed={project.selection.isSelected(key.source)}
                        onClick={() => show(key)}
                      >
                        <Icon name="diamond" size={11} fill={project.selection.isSelected(key.source)} />
                      </button>
                    )
                  }}
                </For>
              </span>
              <IconButton
                icon="close"
                label="Remove the track"
                iconSize={14}
                onClick={() => track.source && write([{ kind: "remove", source: track.source }])}
              />
            </div>
          )}
        </For>
      </Section>
    </Show>
  )
}
