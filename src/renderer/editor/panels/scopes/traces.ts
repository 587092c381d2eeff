/** What the scopes show of one frame, as pictures to be drawn as they are. */
export interface ScopeTraces {
  waveform: ImageBitmap
  vectorscope: ImageBitmap
}

/** To the thread that counts. */
export interface CountRequest {
  id: number
  frame: ImageBitmap
}

/** Without traces where the frame couldn't be counted. */
export interface CountAnswer {
  id: number
  traces?: ScopeTraces
}
