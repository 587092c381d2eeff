import { mkdir, mkdtemp, rm, utimes, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterEach, beforeEach, vi } from "vitest"
import { Projects } from "../projects/projects"
import { Workspaces } from "../workspaces/workspaces"
import { AssetLibrary } from "./asset-library"
import { SharedLibraries } from "./scoped/shared-libraries"
import { Sources } from "./sources"

/** Real projects with their libraries, new for each test. */
export class TestProjects {
  home = ""
  workspaces!: Workspaces
  projects!: Projects
  assets!: AssetLibrary
  sources!: Sources
  libraries!: SharedLibraries
  /** What was moved to the trash. */
  trashed: string[] = []

  /** The path of a file outside of every project, as on a drive of its own. */
  readonly outside = (path: string) => join(this.home, "card", path)

  async write(path: string, text: string): Promise<string> {
    await mkdir(dirname(path), { recursive: true })
    await writeFile(path, text)
    return path
  }

  async open(): Promise<void> {
    this.home = await mkdtemp(join(tmpdir(), "pelmor-library-"))
    vi.stubEnv("HOME", this.home)
    const trash = async (path: string) => {
      this.trashed.push(path)
      await rm(path, { recursive: true })
    }
    this.trashed = []
    const { workspaces } = Object.assign(this, { workspaces: new Workspaces(this.home) })
    this.projects = new Projects({ workspaces, docsDir: "/docs", jsxTypesDir: "/types", trash })
    await this.projects.load()
    this.assets = new AssetLibrary(this.projects, trash)
    this.sources = new Sources(this.projects)
    this.libraries = new SharedLibraries(this.projects, workspaces, this.sources, trash)
    this.projects.assetLibrary = this.assets
    this.sources.records = this.assets
  }

  async close(): Promise<void> {
    this.projects.closeAll()
    this.libraries.close()
    vi.unstubAllEnvs()
    await rm(this.home, { recursive: true, maxRetries: 5 })
  }
}

export function testProjects(): TestProjects {
  const on = new TestProjects()
  beforeEach(() => on.open())
  afterEach(() => on.close())
  return on
}

/** Gives a file an hour-old time, as one that nobody works on. */
export const settle = (path: string) => utimes(path, new Date(), Date.now() / 1000 - 3600)
