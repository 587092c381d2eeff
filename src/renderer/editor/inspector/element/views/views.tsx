/*
 * Maps the view names to the components that draw them, so that a section can ask for a control by
 * name. Each component takes one node, and the Record type makes a name without a component a type
 * error.
 */
import type { Component } from "solid-js"
import type { SceneNode } from "../../../../../runtime/scene/node"
import { ShadowAngle } from "../children/shadow-angle"
import type { ViewName } from "../sections"
import { BackgroundButton } from "./background-button"
import { ActiveScene, FormatField } from "./frame"
import { TextContent } from "./text-content"
import { TextFonts } from "./text-fonts"
import { CutNote, FollowNote, StartField } from "./timing"
import { TranscriptNote } from "./transcript-note"
import { TransitionFields } from "./transition"
import { TurnButtons } from "./turn-buttons"

/** What the table of sections names where a control for one prop isn't enough. */
export const VIEWS: Record<ViewName, Component<{ node: SceneNode }>> = {
  format: FormatField,
  activeScene: ActiveScene,
  turn: TurnButtons,
  start: StartField,
  cut: CutNote,
  follow: FollowNote,
  transition: TransitionFields,
  content: TextContent,
  transcript: TranscriptNote,
  // TextFonts takes a list, so the single node is wrapped in one.
  fonts: (props) => <TextFonts nodes={[props.node]} />,
  background: BackgroundButton,
  shadowAngle: ShadowAngle,
}
