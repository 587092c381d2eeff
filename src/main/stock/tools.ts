/*
 * Builds the tools with which an agent finds media, brings it into a project's library and reads
 * what a film owes for it. Each handler settles defaults and refusals, then hands the work to one
 * of the services it was given. The two downloads share a path: resolve the library, fetch the
 * file, announce the change, note the rights under the file's library path, and return what was
 * found. Without a project the file is still fetched, but nothing is noted. No state is kept here
 * between calls.
 */
import { join } from "node:path"
import { z } from "zod"
import { Failure, invalidInput } from "../../shared/failure"
import { optionalProjectId, projectIdField } from "../calls/fields"
import { writes } from "../calls/named-files"
import { type Tool, tool } from "../calls/tool"
import type { AssetLibrary } from "../library/asset-library"
import { requireProject } from "../projects/known-project"
import type { Projects } from "../projects/projects"
import type { Openverse } from "./openverse"
import type { YtDlp } from "./yt-dlp/yt-dlp"

/**
 * The handlers close over these four, so whoever builds the tools decides which instances all of
 * them share.
 */
interface Uses {
  projects: Projects
  assets: AssetLibrary
  stock: Openverse
  ytDlp: YtDlp
}

/**
 * Both downloads take this one field, so a folder is described and declared the same way in each.
 */
const folderField = writes(
  z.string().optional().describe("A folder of the project's library, such as music/rain, or an absolute one."),
)

/** Finding media that the person doesn't have yet. Its rights are noted where it lands. */
export const stockTools = ({ projects, assets, stock, ytDlp }: Uses): Tool[] => {
  // Leaving out the id is allowed and gives undefined for both values; the downloads then run
  // without a library root. A given id goes through requireProject before any download starts. A
  // project with dir /films/teaser gives the root /films/teaser/assets.
  const libraryOf = (projectId?: string) => {
    const project = projectId ? requireProject(projects, projectId) : undefined
    return { project: project?.id, libraryRoot: project && join(project.dir, "assets") }
  }
  return [
    tool({
      name: "media_stock_search",
      title: "Search free stock media",
      description:
        "Finds openly licensed sounds, pictures and videos that may be used in a film, without an account. Pass a result's id to media_stock_download. A first search can take a minute: when searching is true, do something else and call again with the same query.",
      example: { query: "forest at dawn", kind: "image" },
      input: {
        query: z.string().min(1).describe("A few plain words, for example rain on a window."),
        kind: z.enum(["audio", "image", "video"]).optional().describe("Defaults to audio."),
        license: z
          .enum(["commercial", "any"])
          .optional()
          .describe(
            '"any" also finds media that may not be used in a film that earns money. Defaults to "commercial".',
          ),
        limit: z.number().int().min(1).max(20).optional().describe("Defaults to 10."),
      },
      readOnly: true,
      // The schema only mentions the defaults in words; they take effect here. {query: "rain"}
      // reaches the search as audio, commercial and 10. Change a default in both places, or the
      // agent is told something else than what happens.
      run: ({ query, kind = "audio", license = "commercial", limit = 10 }) =>
        stock.search({ query, kind, license, limit }),
    }),
    tool({
      name: "media_stock_download",
      title: "Download free stock media",
      description:
        "Downloads a result of media_stock_search into a project's library, and notes its licence there; libraryPath is what a src plays. Where attributionRequired is true, the film has to name the maker: media_credits lists all of them.",
      example: { projectId: "teaser", id: "commons-7" },
      input: {
        id: z.string().min(1).describe("From media_stock_search."),
        folder: folderField,
        projectId: optionalProjectId,
      },
      async run({ id, folder, projectId }, { signal }) {
        const { project, libraryRoot } = libraryOf(projectId)
        // The download has to come first, as the path under which the rights are noted is known
        // only from its result.
        const found = await stock.download({ id, folder, libraryRoot, signal })
        // Rights are kept by project and library path, so both are needed. A file that has no
        // library path is returned without a note.
        if (project && found.libraryPath) {
          const { license, licenseUrl, attribution, attributionRequired, creator, provider, pageUrl } = found
          // Takes only what concerns rights out of the result. pageUrl becomes sourceUrl, the key
          // that media_download uses too, so that both kinds of record name their origin alike.
          const rights = {
            license,
            licenseUrl,
            attribution,
            attributionRequired,
            creator,
            provider,
            sourceUrl: pageUrl,
          }
          // The new file is announced before its rights are written. If writing them fails, the
          // call fails too, although the file is already there.
          projects.emit("assets", project)
          await assets.setAssetRights(project, found.libraryPath, rights, { agent: true })
        }
        return found
      },
    }),
    tool({
      name: "media_search",
      title: "Search online videos",
      description:
        "Finds videos on YouTube by keywords, or a creator's newest ones. Pass a result's url to media_download. What is found belongs to its makers: only use what the user has the right to.",
      example: { query: "rain on a window", limit: 5 },
      input: {
        query: z.string().min(1).optional().describe("Keywords."),
        creator: z.string().min(1).optional().describe("A channel's address, id or @handle, for its newest videos."),
        platform: z.string().optional().describe("Only youtube can be searched."),
        limit: z.number().int().min(1).max(50).optional().describe("Defaults to 5."),
      },
      readOnly: true,
      // The platform is a plain string in the schema, so another site's name gets as far as this
      // handler and is answered with a way on, rather than with a bare schema error.
      async run({ query, creator, platform = "youtube", limit = 5 }, { signal }) {
        if (platform !== "youtube") {
          throw new Failure(
            "unsupported",
            `Search covers only youtube, not ${platform}. Ask the user for a link, then use media_download.`,
          )
        }
        // The two tests are equal when both values are missing or both are given. With query
        // "rain" alone they are false and true, which passes; with a creator as well they are
        // false and false, which is refused.
        if ((query === undefined) === (creator === undefined)) {
          throw invalidInput("Pass exactly one of query (keywords) or creator (a channel), not both and not neither.")
        }
        return ytDlp.search({ query, creator, limit }, signal)
      },
    }),
    tool({
      name: "media_download",
      title: "Download online media",
      description:
        "Downloads the sound or the video of an online video into a project's library, as it is; libraryPath is what a src plays. Its licence is noted as unknown: only use what the user has the right to, and ask when you can't tell.",
      example: { projectId: "teaser", url: "https://www.youtube.com/watch?v=…", kind: "audio", folder: "music" },
      input: {
        url: z.url({ protocol: /^https?$/ }).describe("The page of the video."),
        kind: z.enum(["audio", "video"]).optional().describe("Defaults to audio."),
        folder: folderField,
        projectId: optionalProjectId,
      },
      async run({ url, kind = "audio", folder, projectId }, { signal }) {
        const { project, libraryRoot } = libraryOf(projectId)
        const found = await ytDlp.download({ url, kind, folder, libraryRoot, signal })
        if (project && found.libraryPath) {
          // The address comes from the result and not from the input: a short link may lead to a
          // page with another address, and the rights should name that page.
          const { sourceUrl } = found
          const provider = URL.canParse(sourceUrl) ? new URL(sourceUrl).host : null
          projects.emit("assets", project)
          await assets.setAssetRights(
            project,
            found.libraryPath,
            { license: "unknown", provider, sourceUrl },
            { agent: true },
          )
        }
        return found
      },
    }),
    tool({
      name: "media_credits",
      title: "List what a film owes",
      description:
        "Lists the rights of a project's media as far as they are known, and text: the credits that the film has to show, ready for a description or an end card.",
      example: { projectId: "teaser" },
      input: { projectId: projectIdField },
      readOnly: true,
      // Looks the project up first and passes on the id of the project found, not the raw input.
      run: ({ projectId }) => assets.credits(requireProject(projects, projectId).id),
    }),
  ]
}
