/*
 * Checks the WAV reader against a small file built by hand: 44 bytes of header and room for four
 * samples, of which the last two stay zero. Each refused file differs from it in one way, or is no
 * WAV file at all.
 */
import { describe, expect, test } from "vitest"
import { readPcm16Wav } from "./wav"

describe("a WAV file", () => {
  const wav = ({ channels = 1, rate = 16_000, size = 8 } = {}) => {
    const file = Buffer.alloc(52)
    file.write("RIFF", 0)
    file.write("WAVEfmt ", 8)
    file.writeUInt32LE(16, 16)
    file.writeUInt16LE(1, 20)
    file.writeUInt16LE(channels, 22)
    file.writeUInt32LE(rate, 24)
    file.writeUInt16LE(16, 34)
    file.write("data", 36)
    file.writeUInt32LE(size, 40)
    file.writeInt16LE(16_384, 44)
    file.writeInt16LE(-32_768, 46)
    return file
  }

  // The second size is far more than the file holds; the reader then takes the 8 bytes that are
  // there.
  test.each([8, 0xffffffff])("of %i bytes is read to its end", (size) => {
    expect([...readPcm16Wav(wav({ size })).samples]).toEqual([0.5, -1, 0, 0])
  })

  test.each([
    [wav({ rate: 44_100 }), "Audio must be sampled at 16000 Hz (got 44100 Hz)."],
    [wav({ channels: 2 }), "Audio must be mono 16-bit PCM (got 2 channels and 16 bits)."],
    [wav().subarray(0, 30), "WAV chunk extends past the end of the file."],
    [Buffer.from("OggS"), "Audio is not a RIFF WAV file."],
  ])("that is none of ours is refused", (file, message) => {
    expect(() => readPcm16Wav(file)).toThrow(message)
  })
})
