/*
 * Shows the error of the first failed generation in the mounted picture's media, and nothing where
 * none has failed or it carries no error.
 */
import { Show } from "solid-js"
import { useProperties } from "../../properties"
import { Note } from "../../section"

/** Why captions without a file show no words. */
export function TranscriptNote() {
  const { project } = useProperties()
  const failed = () => {
    project.picture.content()
    return project.picture.mount()?.media.generations.find(({ state }) => state === "failed")
  }
  return <Show when={failed()?.error}>{(error) => <Note>{error()}</Note>}</Show>
}
