import { IconButton } from "../ui/buttons/button"
import type { IconName } from "../ui/icon"
import { commandOf, isEnabled, labelOf, run } from "./command"
import { keysOf } from "./keys/bindings"

/** A button that does what a command does: named, lit and greyed as its row in the menus is. */
export function CommandButton(props: {
  command: string
  icon?: IconName
  iconSize?: number
  fill?: boolean
  /** Says more than the command's name. */
  tip?: string
}) {
  const command = () => commandOf(props.command)!
  return (
    <IconButton
      icon={props.icon ?? command().icon!}
      iconSize={props.iconSize}
      fill={props.fill}
      label={labelOf(command())}
      tip={props.tip}
      keys={keysOf(props.command)}
      pressed={command().isChecked?.()}
      disabled={!isEnabled(command())}
      onClick={() => run(props.command)}
    />
  )
}
