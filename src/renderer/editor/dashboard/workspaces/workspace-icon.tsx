import { initial, tint } from "./identity"
import styles from "./workspace-icon.module.css"

/** A workspace's emoji, or the first letter of its name on a colour of its own. */
export function WorkspaceIcon(props: { id?: string; name: string; icon: string; size?: number }) {
  const size = () => props.size ?? 20
  return (
    <span
      class={styles.icon}
      aria-hidden="true"
      style={{
        width: `${size()}px`,
        height: `${size()}px`,
        "font-size": `${Math.round(size() * (props.icon ? 0.78 : 0.55))}px`,
        background: props.icon ? undefined : tint(props.id),
      }}
    >
      {props.icon || initial(props.name)}
    </span>
  )
}
