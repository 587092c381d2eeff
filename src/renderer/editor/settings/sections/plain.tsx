// Settings that keep nothing of their own: they explain, or lead to what a command does.

import { run } from "../../commands/command"
import { Setting } from "../../commands/settings/setting"
import { Button } from "../../ui/buttons/button"

/**
 * Text alone, with no control and no state. The words are what a search finds it by, so somebody
 * who types "recover" or "crash" is led here although the title has neither.
 */
export const SavingSettings = () => (
  <Setting
    title="Autosave and Backups"
    words="autosave save backup recover crash version versions history undo restore branch"
  >
    <p>
      Pelmor saves as you work. Every change is written to the project's <code>index.tsx</code> the moment you make it,
      so there is no Save command and nothing to recover after a crash.
    </p>
    <p>
      Undo and the History panel step back through this session's changes. The Versions panel keeps the project's whole
      history: a version before and after every agent turn, and any you save by name. Restore one at any time, or start
      a branch to try another direction. Footage is kept once, so no version ever loses a clip.
    </p>
  </Setting>
)

/**
 * The button and the Help menu lead to the same list, so a new shortcut needs no change here.
 */
export const KeyboardSettings = () => (
  <Setting title="Keyboard Shortcuts" words="keys keyboard shortcuts hotkeys bindings">
    <p>Every shortcut, grouped by menu and searchable. Help &gt; Keyboard Shortcuts opens the same list.</p>
    <Button onClick={() => run("help.shortcuts")}>Show Keyboard Shortcuts</Button>
  </Setting>
)

/**
 * The text names Report a Problem, but the button runs help.logs, which is a command of its own.
 * Menu paths write their arrow as an entity, since JSX text can't hold a bare one.
 */
export const LogSettings = () => (
  <Setting title="Logs" words="log file debug support">
    <p>
      Pelmor keeps a log on this computer. Help &gt; Report a Problem shows you what it would share before anything
      leaves.
    </p>
    <Button onClick={() => run("help.logs")}>Show Logs</Button>
  </Setting>
)
