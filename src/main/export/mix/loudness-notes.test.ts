/*
 * Feeds made-up readings to masterNotes and audioWarnings and matches the sentences they return,
 * so no sound is rendered or measured. Each row overrides just the values that matter on top of a
 * harmless base, and lists one pattern per expected sentence in order. An empty list means that
 * nothing may be said.
 */
import { expect, test } from "vitest"
import type { ExportedAudio } from "../../../shared/export/job"
import { audioWarnings, masterNotes } from "./loudness-notes"
import type { MixReading } from "./meter-mix"
import type { MixIssue } from "./mix-meter"

const clipping: MixIssue = { code: "audio-clipping", severity: "error", message: "", ranges: [[54.6, 54.7]] }

// The two clipping rows differ only in gain. At 0 dB the peak stays at 1.94, over the -1 ceiling;
// at -3 dB it lands at -1.06, just under it, and the note goes.
test.each<[name: string, reading: Partial<MixReading>, gainDb: number, notes: RegExp[]]>([
  ["that needs nothing", {}, 2, []],
  ["that clips", { issues: [clipping], peakDb: 1.94 }, 0, [/^Before levelling, .* at \+1\.9 dBFS \(54\.6-54\.7 s\), /]],
  ["whose clipping goes with its gain", { issues: [clipping], peakDb: 1.94 }, -3, []],
  ["that is too quiet", { lufs: -40 }, 20, [/^The mix is -40 LUFS, so reaching -14 LUFS would take \+26 dB, /]],
])("a mix %s", (_name, reading, gainDb, notes) => {
  const heard = { issues: [], peakDb: -6, lufs: -16, beds: [], ...reading }
  expect(masterNotes(heard, { gainDb, ceilingDb: -1 }, -14)).toEqual(notes.map((note) => expect.stringMatching(note)))
})

// A file may miss its target by 1 LU: -13 against -14 passes, -12.5 does not. A gain of 20 is the
// most allowed, so that row's warning ends without advice.
test.each<[name: string, audio: Partial<ExportedAudio>, warnings: RegExp[]]>([
  ["as asked for", { lufs: -13 }, []],
  ["at the mix's own level", { target: null, lufs: -30 }, []],
  ["over full scale", { target: null, truePeak: 0.5 }, [/^The sound peaks at \+0\.5 dBTP, .* Export with a loudness/]],
  ["over full scale all the same", { truePeak: 0.5 }, [/^The sound peaks at .* playback\. Lower the loudest clips \(/]],
  ["too loud", { lufs: -12.5 }, [/^The file is -12\.5 LUFS, not .* asked for: check the mix for a loud passage\.$/]],
  ["too quiet", { lufs: -18 }, [/^The file is -18 LUFS, .* asked for: the limiter held its peaks down, /]],
  ["raised as far as it may be", { lufs: -20, gainDb: 20, notes: ["Why."] }, [/^Why\.$/, /LUFS asked for\.$/]],
])("a file that is %s", (_name, audio, warnings) => {
  const written = { lufs: -14, truePeak: -1, target: -14, gainDb: 3, ...audio }
  expect(audioWarnings(written)).toEqual(warnings.map((warning) => expect.stringMatching(warning)))
})
