import { stat } from "node:fs/promises"
import { join } from "node:path"
import { isRecord } from "../../shared/is-record"
import type { Label } from "../../shared/plan/labels"
import { applyPlanPatch, PLAN_KEYS, type Plan, type PlanPatch, readPlan } from "../../shared/plan/plan"
import { versionOf } from "../files/content/file-version"
import { ifUnreadable, ifUnusable } from "../files/if-missing"
import { missingFolder } from "../files/project/missing-folder"
import { type PackageJson, readPackageJson, updatePackageJson } from "../files/project/package-json"
import type { ProjectRecord } from "../registry/registry"

// Each project's plan, read from its package.json: a list of projects costs one look at each file.

export class Plans {
  /** By project folder, with the version of the file that the plan was read from. */
  readonly #read = new Map<string, { stamp: string; plan: Plan | undefined }>()

  async planOf(dir: string): Promise<Plan | undefined> {
    return (await this.look(dir))?.plan
  }

  /** Looks at a project's package.json; answers nothing where there is none. */
  async look(dir: string): Promise<{ plan: Plan | undefined } | undefined> {
    const stamp = await stampOf(dir)
    if (!stamp) {
      this.#read.delete(dir)
      return undefined
    }
    const known = this.#read.get(dir)
    if (known?.stamp === stamp) return known
    try {
      const pkg = await readPackageJson(dir).catch(ifUnusable<PackageJson>({}))
      const read = { stamp, plan: readPlan(pkg.plan) }
      this.#read.set(dir, read)
      return read
    } catch (error) {
      // It may be whole, so what was read last goes on, and the next look reads it.
      return ifUnreadable({ plan: known?.plan })(error)
    }
  }

  /** Whether the plan is another one than when it was last read. */
  async hasChanged(dir: string): Promise<boolean> {
    const before = JSON.stringify(this.#read.get(dir)?.plan)
    return JSON.stringify(await this.planOf(dir)) !== before
  }

  /** Changes what the patch names, and answers the new plan. */
  async set(project: ProjectRecord, patch: PlanPatch, labels: readonly Label[]): Promise<Plan> {
    const { plan } = await this.rewrite(project, (old) => {
      const next = applyPlanPatch(readPlan(old), patch, labels)
      return Object.fromEntries(PLAN_KEYS.filter((key) => patch[key] !== undefined).map((key) => [key, next[key]]))
    })
    return plan ?? {}
  }

  /**
   * Rewrites a project's plan. `change` gives the new values of the keys that it touches, undefined for one that goes,
   * or nothing to leave all as it is. Every other key, known or not, keeps its value and its place.
   */
  async rewrite(
    { name, dir }: ProjectRecord,
    change: (plan: Record<string, unknown>) => Plan | undefined,
  ): Promise<{ plan: Plan | undefined; isWritten: boolean }> {
    const mustExist = missingFolder(name, "its plan was not changed")
    const { pkg, text } = await updatePackageJson(
      dir,
      (pkg) => {
        const old = isRecord(pkg.plan) ? pkg.plan : {}
        const touched = change(old)
        if (!touched) return false
        const inOrder = PLAN_KEYS.filter((key) => key in touched).map((key) => [key, touched[key]])
        const all = Object.entries({ ...old, ...Object.fromEntries(inOrder) })
        const plan = Object.fromEntries(all.filter(([, value]) => value !== undefined))
        if (JSON.stringify(plan) === JSON.stringify(old)) return false
        if (Object.keys(plan).length > 0) pkg.plan = plan
        else delete pkg.plan
      },
      { mustExist },
    )
    const plan = readPlan(pkg.plan)
    const stamp = text && (await stampOf(dir))
    if (stamp) this.#read.set(dir, { stamp, plan })
    return { plan, isWritten: text !== undefined }
  }
}

async function stampOf(dir: string): Promise<string | undefined> {
  const file = await stat(join(dir, "package.json")).catch(ifUnreadable(undefined))
  return file && versionOf(file)
}
