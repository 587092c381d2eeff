/*
 * Ties each pair of dock and panel id to a function that builds the panel's component for a
 * project. Nothing is built until such a function is called. A panel added to the layout needs an
 * entry here under the same dock and id.
 */
import type { JSX } from "solid-js"
import { Inspector } from "../inspector/inspector"
import type { Dock } from "../layout/panels"
import { FilesPanel } from "../panels/code/files-panel"
import { ColorPanel } from "../panels/color/color-panel"
import { EffectControlsPanel } from "../panels/effect-controls/effect-controls-panel"
import { EffectsPanel } from "../panels/effects/effects-panel"
import { HistoryPanel } from "../panels/history/history-panel"
import { InfoPanel } from "../panels/info/info-panel"
import { LayersPanel } from "../panels/layers/layers-panel"
import { LibraryPanel } from "../panels/library/library-panel"
import { MarkersPanel } from "../panels/markers/markers-panel"
import { MetadataPanel } from "../panels/metadata/metadata-panel"
import { ScopesPanel } from "../panels/scopes/scopes-panel"
import { VersionsPanel } from "../panels/versions/versions-panel"
import type { EditorProject } from "../project/editor-project"

/** What draws each panel of `layout/panels.ts`, by its dock and id. */
const PANEL_VIEWS: Record<`${Dock}:${string}`, (project: EditorProject) => JSX.Element> = {
  "left:layers": (project) => <LayersPanel project={project} />,
  "left:assets": (project) => <LibraryPanel project={project} />,
  "left:effects": (project) => <EffectsPanel project={project} />,
  "left:files": (project) => <FilesPanel project={project} />,
  "left:markers": (project) => <MarkersPanel project={project} />,
  "left:history": (project) => <HistoryPanel project={project} />,
  "left:versions": (project) => <VersionsPanel project={project} />,
  "left:scopes": (project) => <ScopesPanel project={project} />,
  "right:properties": (project) => <Inspector project={project} />,
  "right:effects": (project) => <EffectControlsPanel project={project} />,
  "right:color": (project) => <ColorPanel project={project} />,
  "right:info": (project) => <InfoPanel project={project} />,
  "right:metadata": (project) => <MetadataPanel project={project} />,
}

/**
 * The dock is part of the key because an id may stand in both: `left:effects` gives the effects
 * panel and `right:effects` the effect controls. Ids are plain strings, so the compiler accepts
 * one that the table lacks, and the lookup then gives undefined.
 */
export const panelView = (dock: Dock, id: string) => PANEL_VIEWS[`${dock}:${id}`]
