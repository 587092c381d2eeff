/*
 * Says where the log is kept and opens it by running the command help.logs; no log is read here.
 */
import { run } from "../../commands/command"
import { Setting } from "../../commands/settings/setting"
import { Button } from "../../ui/buttons/button"

export const LogSettings = () => (
  <Setting title="Logs" words="log file debug support">
    <p>
      Pelmor keeps a log on this computer. Help &gt; Report a Problem shows you what it would share before anything
      leaves.
    </p>
    <Button onClick={() => run("help.logs")}>Show Logs</Button>
  </Setting>
)
