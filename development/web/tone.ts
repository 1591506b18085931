/** One second that can be heard, as a WAV file. */
export function tone(): Buffer {
  const rate = 8000;
  const file = Buffer.alloc(44 + rate, 128);
  file.write('RIFF');
  file.writeUInt32LE(36 + rate, 4);
  file.write('WAVEfmt ', 8);
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20); // Plain samples,
  file.writeUInt16LE(1, 22); // of one channel,
  file.writeUInt32LE(rate, 24);
  file.writeUInt32LE(rate, 28);
  file.writeUInt16LE(1, 32);
  file.writeUInt16LE(8, 34); // a byte each.
  file.write('data', 36);
  file.writeUInt32LE(rate, 40);
  for (let place = 0; place < rate; place += 1) {
    file[44 + place] = 128 + Math.round(100 * Math.sin((place / rate) * 440 * 2 * Math.PI));
  }
  return file;
}
