/*
 * Gathers what can be done with one skill into a single object that the rows and menus share. The
 * skill comes as a function and is read when an action runs, so actions apply to the skill it
 * gives at that moment. Work on files is phrased as operations and sent through one helper that
 * adds the skill's name, while moving, copying and deleting go straight to the skills object. The
 * only state is what the viewer shows.
 */
import { createSignal } from "solid-js"
import { askAgent } from "../../../chat/session/agent-request"
import { openProject } from "../../../project/open-project"
import { ask } from "../../../ui/dialog/ask"
import type { MenuEntry } from "../../../ui/menu/entries"
import { attempt } from "../../../ui/toast"
import { isReadOnly, OWN_SCOPES, scopePhrase, scopeTitle } from "../scopes"
import type { Skill, Skills } from "../skills"
import { studyRequest } from "./agent-requests"
import { mediaKind, sortFiles } from "./skill-files"
import type { Viewed } from "./viewer"

export type SkillActions = ReturnType<typeof createSkillActions>

/** What can be done with one skill and what lies in it. */
export function createSkillActions(skill: () => Skill, skills: Skills) {
  const { project } = skills
  const { main } = project
  /** What shows above the page. */
  const [viewed, setViewed] = createSignal<Viewed>()
  // False for library and built-in skills. Their menus offer a copy in place of moving and
  // deleting, and their files get no Remove row.
  const isOwn = () => !isReadOnly(skill().scope)
  const fullPath = (path: string) => `${skill().dir}/${path}`

  // The name is spread in first, so an operation that had a name of its own would override it.
  const change = (doing: string, operations: readonly object[]) =>
    skills.change(
      doing,
      operations.map((operation) => ({ name: skill().name, ...operation })),
    )

  const addFiles = async (sources: readonly string[]) => {
    // Picking nothing ends here, before a change without operations is sent.
    if (sources.length === 0) return
    const operations = sources.map((source) => ({ action: "add_reference", source }))
    await change("Adding references…", operations)
  }

  // Asks once for the whole set and sends it as one change: a reference with notes, an overview
  // and two strips makes five remove_file operations.
  async function remove(what: string, paths: readonly string[]): Promise<void> {
    const isSure = await ask({ title: `Remove ${what} from ${skill().name}?`, confirm: "Remove", danger: true })
    const operations = paths.map((filePath) => ({ action: "remove_file", filePath }))
    if (isSure) await change("Removing…", operations)
  }

  async function removeSkill(): Promise<void> {
    const { name, scope } = skill()
    const isSure = await ask({
      title: `Delete the skill ${name}?`,
      body: `It counts for ${scopePhrase(scope, skills.workspace())}. Its folder is kept in skills-archive.`,
      confirm: "Delete",
      danger: true,
    })
    // The skill leaves the list only after a yes; a refusal ends here with nothing changed.
    if (isSure) await skills.remove(skill())
  }

  /** Whose films it is for; another choice moves it. */
  const scopes = (): MenuEntry[] =>
    OWN_SCOPES.map((to) => ({
      label: scopeTitle(to, skills.workspace()),
      checked: to === skill().scope,
      // Choosing the scope that the skill already has stops at the comparison, so no move is
      // started.
      run: () => void (to !== skill().scope && skills.move(skill(), to)),
    }))

  return {
    isOwn,
    fullPath,
    viewed,
    close: () => void setViewed(undefined),
    /** Shows files of one kind, one after another. */
    view: (title: string, ...paths: string[]) =>
      void setViewed({ title, kind: mediaKind(paths[0]!)!, paths: paths.map(fullPath) }),
    read: (path?: string) => skills.open(skill().name, path),
    addFiles,
    // The main process answers with the chosen paths, which then take the same way as other added
    // files.
    pickFiles: () => attempt(async () => addFiles(await main.invoke("project:pick-files"))),
    // A link is added by the same operation as a file on disk, with the address as its source.
    addLink: (source: string) => change("Downloading the video…", [{ action: "add_reference", source }]),
    /** Videos that no agent can follow yet: they read what a study finds. */
    unstudied: () => sortFiles(skill().files).references.filter(({ kind, notes }) => kind === "video" && !notes),
    study(files: readonly { path: string }[]) {
      // This operation takes the path as file, whereas remove_file takes it as filePath.
      const operations = files.map(({ path }) => ({ action: "study_reference", file: path }))
      return change("Studying the references…", operations)
    },
    // The style is written by an agent in the chat, so this goes to askAgent and not through
    // change.
    askForStyle: () => askAgent(project.id, studyRequest(skill().name, skill().scope)),
    openExample: (slug: string) =>
      attempt(async () => {
        // The copy has to exist first, since its project id comes back from this call and is what
        // openProject needs.
        const { id } = await main.invoke("skills:open-example", project.id, skill().name, slug)
        await openProject(id)
      }, "Could not open the example"),
    /** The last rows of a file's menu. */
    removal: (what: string, paths: readonly string[]): MenuEntry[] =>
      isOwn() ? [{ separator: true }, { label: "Remove...", run: () => void remove(what, paths) }] : [],
    // A skill of one's own gets Applies To, Show in Folder, a separator and Delete. A library or
    // built-in one gets just Copy to My Skills and Show in Folder.
    menu(): MenuEntry[] {
      const showFolder = () => void attempt(() => main.invoke("app:show-item", skill().path))
      return [
        isOwn()
          ? { label: "Applies To", items: scopes() }
          : { label: "Copy to My Skills", run: () => void skills.copy(skill().name) },
        { label: "Show in Folder", run: showFolder },
        ...(isOwn() ? [{ separator: true as const }, { label: "Delete...", run: () => void removeSkill() }] : []),
      ]
    },
  }
}
