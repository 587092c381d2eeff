import { tmpdir } from "node:os"
import type { AcpConfig } from "../drivers/acp/config"
import type { OfferedModels } from "../drivers/acp/offered-models"
import { AcpSession } from "../drivers/acp/session"
import { FolderGate } from "../folder-rule/gate"
import { QuestionBox } from "../question-box"
import type { Probed } from "./probe"

/** An address where nothing answers: the app's tools are not needed to look at a program. */
const NOWHERE = "http://127.0.0.1:9/mcp"

/** The models that a program offers a new session, which is closed again at once. Fails when none can start. */
export async function probeAcp(config: AcpConfig, { bin, env }: Probed): Promise<OfferedModels> {
  const cwd = tmpdir()
  const ignore = () => {}
  const session = new AcpSession(config, {
    ...{ bin, env, cwd, chatId: "probe", autoApprove: false, mcpUrl: NOWHERE, mcpToken: "" },
    ...{ instructions: "", skillCatalog: "", emit: ignore, onSessionId: ignore, log: ignore },
    gate: new FolderGate({ workspace: [cwd], readable: [] }),
    box: new QuestionBox(ignore),
  })
  await session.start()
  await session.close()
  return session.offered
}
