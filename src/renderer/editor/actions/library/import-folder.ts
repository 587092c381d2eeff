import { type AssetKind, kindOf } from "../../../../shared/media/assets"

const FOLDERS: Partial<Record<AssetKind, string>> = { video: "footage", audio: "audio", image: "images" }

/** The folder of `assets` that an imported file goes to; empty for its root. */
export const folderFor = (path: string): string => FOLDERS[kindOf(path)] ?? ""
