/*
 * Leads to the list of shortcuts by running the command help.shortcuts, so that no second list has
 * to be kept here.
 */
import { run } from "../../commands/command"
import { Setting } from "../../commands/settings/setting"
import { Button } from "../../ui/buttons/button"

export const KeyboardSettings = () => (
  <Setting title="Keyboard Shortcuts" words="keys keyboard shortcuts hotkeys bindings">
    <p>Every shortcut, grouped by menu and searchable. Help &gt; Keyboard Shortcuts opens the same list.</p>
    <Button onClick={() => run("help.shortcuts")}>Show Keyboard Shortcuts</Button>
  </Setting>
)
