/**
 * Computes a tune sample by sample and puts a WAV header before it. The header states the length
 * of the sound, so melody fills the sound first and then calls headFor.
 */
const SAMPLES_A_SECOND = 22_050;
/**
 * Comes to 11025; it must stay whole, as it sizes the buffer.
 */
const SAMPLES_A_NOTE = SAMPLES_A_SECOND / 2;
const HEAD_LENGTH = 44;

/** A WAV file of plucked notes, given in semitones above the middle C. */
export function melody(notes: number[]): Buffer {
  const sound = Buffer.alloc(notes.length * SAMPLES_A_NOTE * 2);
  notes.forEach((note, position) => {
    // Twelve semitones double the pitch: 0 gives 261.63 Hz, 12 gives 523.26.
    const pitch = 261.63 * 2 ** (note / 12);
    for (let sample = 0; sample < SAMPLES_A_NOTE; sample++) {
      // Fades to almost nothing, with 3000 left halfway, and stays within 16 bits.
      const loudness = 12_000 * (1 - sample / SAMPLES_A_NOTE) ** 2;
      const wave = Math.sin((2 * Math.PI * pitch * sample) / SAMPLES_A_SECOND);
      sound.writeInt16LE(Math.round(loudness * wave), 2 * (position * SAMPLES_A_NOTE + sample));
    }
  });
  return Buffer.concat([headFor(sound), sound]);
}

/** One channel of uncompressed 16-bit samples. */
function headFor(sound: Buffer): Buffer {
  const head = Buffer.alloc(HEAD_LENGTH);
  head.write('RIFF', 0);
  // RIFF doesn't count its first 8 bytes.
  head.writeUInt32LE(HEAD_LENGTH - 8 + sound.length, 4);
  head.write('WAVEfmt ', 8);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20);
  head.writeUInt16LE(1, 22);
  head.writeUInt32LE(SAMPLES_A_SECOND, 24);
  head.writeUInt32LE(SAMPLES_A_SECOND * 2, 28);
  head.writeUInt16LE(2, 32);
  head.writeUInt16LE(16, 34);
  head.write('data', 36);
  head.writeUInt32LE(sound.length, 40);
  return head;
}
