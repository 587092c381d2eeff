import { Show } from "solid-js"
import type { Profile } from "../../../../../main/publish/accounts"
import styles from "./account.module.css"

/** The channel's picture, or its empty place. */
export const Avatar = (props: { profile: Profile }) => (
  <Show when={props.profile.avatar} fallback={<span class={styles.avatar} />}>
    {(picture) => <img class={styles.avatar} src={picture()} alt="" />}
  </Show>
)
