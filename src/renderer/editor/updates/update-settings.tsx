import { Show } from "solid-js"
import { Setting, SettingControls, SettingNote } from "../commands/settings/setting"
import { Button } from "../ui/buttons/button"
import { Checkbox } from "../ui/fields/checkbox"
import { checkForUpdates, setAutoUpdates, updates } from "./updates"

/** Whether the app looks for new versions by itself. */
export function UpdateSettings() {
  const reason = () => {
    const status = updates()?.status
    return status?.kind === "disabled" ? status.reason : undefined
  }
  const isOff = () => !updates() || reason() !== undefined
  return (
    <Setting title="Updates" words="update upgrade new version release check automatic">
      <p>
        Pelmor looks for a new release with its makers when it starts and every few hours. Nothing about you or your
        projects is sent.
      </p>
      <SettingControls>
        <Checkbox checked={updates()?.auto ?? false} disabled={isOff()} onChange={setAutoUpdates}>
          Check for updates automatically
        </Checkbox>
        <Button disabled={isOff()} onClick={checkForUpdates}>
          Check for Updates…
        </Button>
      </SettingControls>
      <Show when={reason()}>{(reason) => <SettingNote>{reason()}</SettingNote>}</Show>
    </Setting>
  )
}
