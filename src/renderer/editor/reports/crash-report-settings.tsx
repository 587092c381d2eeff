/*
 * Draws the settings entry that turns crash reports on or off. The checkbox reads the shared
 * diagnostics, and setCrashReports puts the main process's answer back into them.
 */
import { Show } from "solid-js"
import { Setting, SettingControls, SettingNote } from "../commands/settings/setting"
import { Checkbox } from "../ui/fields/checkbox"
import { diagnostics, setCrashReports } from "./diagnostics"

/**
 * diagnostics() is null until the first answer arrives. Till then the box is unticked and
 * disabled, and the note stays away because it waits for a definite false.
 */
export function CrashReportSettings() {
  return (
    <Setting title="Crash Reports" words="sentry errors telemetry diagnostics send">
      <p>
        When something breaks, send the error, the app version, your system and the recent log to Pelmor's developers.
        Folders, names, keys and email addresses are removed first, and media and projects are never sent.
      </p>
      <SettingControls>
        <Checkbox
          checked={diagnostics()?.crashReports ?? false}
          disabled={!diagnostics()?.available}
          onChange={setCrashReports}
        >
          Send crash and error reports
        </Checkbox>
      </SettingControls>
      <Show when={diagnostics()?.available === false}>
        <SettingNote>This build of Pelmor has no address to send reports to.</SettingNote>
      </Show>
    </Setting>
  )
}
