/*
 * Builds password-protected compound documents byte by byte and checks that the completeness test
 * accepts them whole and refuses them cut short. The builder works out how many sectors each part
 * needs, links them in the allocation table, and joins the parts behind a header. The test writes
 * each variant to a temporary file and passes the opened file on, once truncated and once filled
 * up with zeros.
 */
import { randomBytes } from 'node:crypto';
import { open, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { isCompoundFileComplete } from '../../../programs/backend/outside/compound-file.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

const END = 0xfffffffe;
const UNUSED = 0xffffffff;

/**
 * Makes a document with a password. Its parts follow each other without gaps: allocation table, list
 * of the table's sectors, directory, table of the mini sectors, mini sectors, encrypted document.
 */
function documentWithPassword(sectorBytes: number, documentBytes: number) {
  // Every table entry is a 4-byte number, so 512-byte sectors hold 128 of them.
  const perSector = sectorBytes / 4;
  const documentSectors = Math.ceil(documentBytes / sectorBytes);
  // A little more than the document needs, because the table's own sectors have entries too.
  const tableSectors = Math.ceil((documentSectors * 1.02 + 10) / perSector);
  // The header has room for 109 table sectors, and a list sector holds one fewer than perSector
  // because its last place links onward. For 9,000,008 bytes: 17,579 document sectors need 141
  // table sectors, 32 more than fit, so one list sector.
  const listSectors = Math.ceil(Math.max(0, tableSectors - 109) / (perSector - 1));
  const directoryAt = tableSectors + listSectors;
  // The directory, the mini table and the mini sectors take one sector each.
  const documentAt = directoryAt + 3;
  const numbers = (values: readonly number[]) => {
    // Filled with 0xff, so places without a value read as UNUSED. An empty list gives an empty
    // buffer and takes no sector.
    const bytes = Buffer.alloc(Math.ceil(values.length / perSector) * sectorBytes, 0xff);
    values.forEach((value, index) => void bytes.writeUInt32LE(value, index * 4));
    return bytes;
  };

  // The entry at index n names the sector that follows sector n. With 512-byte sectors and 20,008
  // bytes, the document's entries 4 to 43 first hold 5 to 44, and the last is then replaced by
  // END.
  const table = [
    ...Array<number>(directoryAt).fill(0xfffffffd),
    ...[END, END, END],
    ...Array.from({ length: documentSectors }, (_, index) => documentAt + index + 1),
  ];
  table[table.length - 1] = END;
  table.push(...Array<number>(tableSectors * perSector - table.length).fill(UNUSED));

  const listed = Array.from({ length: tableSectors }, (_, index) => index);
  const list = Array.from({ length: listSectors }, (_, index) => {
    const start = 109 + index * (perSector - 1);
    const part = listed.slice(start, start + perSector - 1);
    const unused = Array<number>(perSector - 1 - part.length).fill(UNUSED);
    return [...part, ...unused, index + 1 < listSectors ? tableSectors + index + 1 : END];
  }).flat();

  const directory = Buffer.alloc(sectorBytes);
  const streams = [
    { name: 'Root Entry', type: 5, at: directoryAt + 2, size: 256 },
    { name: 'EncryptionInfo', type: 2, at: 0, size: 200 },
    { name: 'EncryptedPackage', type: 2, at: documentAt, size: documentBytes },
  ];
  streams.forEach(({ name, type, at, size }, index) => {
    // A view on the directory's memory, so writing to it fills the directory itself.
    const entry = directory.subarray(index * 128);
    entry.write(name, 'utf16le');
    entry[66] = type;
    entry.writeUInt32LE(at, 116);
    entry.writeUInt32LE(size, 120);
  });

  // The header fills a whole sector and isn't counted: sector 0 begins right behind it.
  const header = Buffer.alloc(sectorBytes);
  header.write('d0cf11e0a1b11ae1', 'hex');
  header.writeUInt16LE(Math.log2(sectorBytes), 30);
  header.writeUInt16LE(6, 32);
  header.writeUInt32LE(directoryAt, 48);
  header.writeUInt32LE(4096, 56);
  header.writeUInt32LE(directoryAt + 1, 60);
  header.writeUInt32LE(listSectors > 0 ? tableSectors : END, 68);
  for (let index = 0; index < 109; index += 1) {
    header.writeUInt32LE(listed[index] ?? UNUSED, 76 + index * 4);
  }
  // Chains four mini sectors, which share the root entry's 256 bytes. The 200 bytes of
  // EncryptionInfo need all four.
  const miniTable = numbers([1, 2, 3, END]);
  const miniSectors = Buffer.concat([randomBytes(200), Buffer.alloc(sectorBytes - 200)]);
  const document = randomBytes(documentBytes);
  return Buffer.concat([
    ...[header, numbers(table), numbers(list), directory, miniTable, miniSectors, document],
  ]);
}

it.each([
  { sectorBytes: 512, documentBytes: 20_008 },
  { sectorBytes: 4096, documentBytes: 20_008 },
  // In so large a document, the list of the table's sectors doesn't fit into the header.
  { sectorBytes: 512, documentBytes: 9_000_008 },
])('recognises a half-written document with sectors of $sectorBytes bytes', async size => {
  const path = join(await temporaryFolder(), 'document');
  const isComplete = async (content: Buffer) => {
    await writeFile(path, content);
    const file = await open(path);
    try {
      return await isCompoundFileComplete(file);
    } finally {
      await file.close();
    }
  };
  const document = documentWithPassword(size.sectorBytes, size.documentBytes);
  expect(await isComplete(document)).toBe(true);
  // The cuts fall in different parts. Of the smallest document's 22,568 bytes, 1% ends inside the
  // header and 30% inside the encrypted document. 0 gives an empty file.
  for (const part of [0, 0.01, 0.3, 0.9]) {
    const length = Math.floor(document.length * part);
    expect(await isComplete(document.subarray(0, length)), `the first ${length} bytes`).toBe(false);
    // After a power failure the rest of the file can be zeros.
    const zeros = Buffer.alloc(document.length - length);
    const withZeros = Buffer.concat([document.subarray(0, length), zeros]);
    // Has the full length, so the size of the file alone can't give it away.
    expect(await isComplete(withZeros), `zeros after ${length} bytes`).toBe(false);
  }
});
