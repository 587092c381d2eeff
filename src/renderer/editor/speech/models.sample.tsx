import type { EditorProject } from "../project/editor-project"
import { SPEECH } from "./room"

/** The settings of speech. They ask the app, which is there with a project. */
export const settings = (_project: EditorProject) => (
  <div style={{ padding: "24px", display: "grid", gap: "12px", "max-width": "640px" }}>
    {SPEECH.settings!.rows.map(({ title, view: Row }) => (
      <section>
        <h3>{title}</h3>
        <Row />
      </section>
    ))}
  </div>
)
