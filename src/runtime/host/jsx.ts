// `@pelmor/jsx`: the one module that every compiled project imports.

export { unescapeText } from "../scene/unescape-text"
export { __inspect, useResolution, useTicker } from "./hooks"
export { createHost, type Host, HostContext } from "./host"
export { mount } from "./mount"
export {
  createComponent,
  createElement,
  createTextNode,
  effect,
  insert,
  insertNode,
  memo,
  mergeProps,
  render,
  setProp,
  spread,
  use,
} from "./renderer"
