import { mkdir } from "node:fs/promises"
import { join } from "node:path"
import { afterEach, beforeEach, expect, vi } from "vitest"
import type { Plan } from "../../shared/plan/plan"
import { DEFAULT_YOUTUBE_DRAFT, type YouTubeDraft } from "../../shared/publish/draft"
import { hasEnded } from "../../shared/publish/job"
import { localIso } from "../../shared/publish/schedule"
import { testFolder } from "../media/test-media"
import { fileCipher } from "../secrets"
import { Publishing, type PublishingUses } from "./publishing"
import type { NewPublish } from "./queue/queue"
import { startTestService, type TestService } from "./test-service"

/** The app's publishing with a connected channel of the stand-in, anew for each test. */
export function testPublishing() {
  const media = testFolder()
  let made = 0
  const on = {
    media,
    service: undefined! as TestService,
    publishing: undefined! as Publishing,
    /** The profile and the project's folder in one. */
    home: "",
    film: "",
    plan: {} as Plan,
    exported: undefined! as () => Promise<string>,

    /** As each start of the app builds it. */
    start: (more: Partial<PublishingUses> = {}): Publishing =>
      new Publishing({
        userData: on.home,
        cipher: fileCipher(join(on.home, "key")),
        open: (address) => on.service.allow(address),
        waitForExport: async () => ({ file: await on.exported() }),
        projectDir: () => on.home,
        plan: async () => on.plan,
        setPlan: async (_project, patch) => Object.assign(on.plan, patch),
        publishTime: async () => "18:00",
        urls: on.service.urls,
        pace: { retry: { tries: 8, baseMs: 20, maxMs: 500 }, pollMs: 50 },
        ...more,
      }),

    async publish(draft: Partial<YouTubeDraft> = {}, more: Partial<NewPublish> = {}): Promise<string> {
      const { id, name } = (await on.publishing.store.get("youtube"))!.profile
      return on.publishing.publisher.start({
        ...{ platform: "youtube", projectId: "film", file: on.film, account: { id, name } },
        draft: { ...DEFAULT_YOUTUBE_DRAFT, title: "Launch", ...draft },
        ...more,
      }).id
    },

    jobOf: async (id: string) => (await on.publishing.publisher.list()).find((job) => job.id === id)!,

    async ended(id: string) {
      await expect.poll(async () => hasEnded(await on.jobOf(id))).toBe(true)
      return on.jobOf(id)
    },
  }

  beforeEach(async () => {
    vi.stubEnv("PELMOR_YOUTUBE_CLIENT_ID", "client")
    vi.stubEnv("PELMOR_YOUTUBE_CLIENT_SECRET", "secret")
    on.service = await startTestService()
    on.home = join(media.path, `home-${++made}`)
    await mkdir(on.home, { recursive: true })
    on.film = await media.make("film.mp4", "-f", "lavfi", "-i", "testsrc=s=320x180:d=2", "-c:v", "libx264")
    on.plan = {}
    on.publishing = on.start()
    await on.publishing.connect("youtube")
  })
  afterEach(async () => {
    await on.publishing.stop()
    await on.service.close()
    vi.unstubAllEnvs()
  })
  return on
}

export const scheduledAt = (at: number) => ({ visibility: "scheduled" as const, publishAt: localIso(at) })
