const FOLDERS: Readonly<Record<string, string>> = {
  footage: "mp4 mov m4v webm mkv",
  audio: "mp3 m4a wav aac ogg flac opus",
  images: "png jpg jpeg webp gif svg avif",
}

/** The folder of `assets` that an imported file goes to; empty for its root. */
export function folderFor(path: string): string {
  const extension = /\.([^./\\]+)$/.exec(path)?.[1]?.toLowerCase() ?? ""
  return Object.keys(FOLDERS).find((folder) => FOLDERS[folder]!.split(" ").includes(extension)) ?? ""
}
