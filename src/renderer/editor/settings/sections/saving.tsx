import { Setting } from "../../commands/settings/setting"

/** Nothing to set: it says where the work is kept. */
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
