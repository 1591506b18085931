import type { FileHandle } from 'node:fs/promises';

/** The first bytes of a compound file, the format of Office documents that have a password. */
export const COMPOUND_FILE_SIGNATURE = Buffer.from('d0cf11e0a1b11ae1', 'hex');

const HEADER_BYTES = 512;
const SECTOR_SIZES = [512, 4096];
/** The header lists the first sectors of the allocation table from this offset on. */
const TABLE_LIST_OFFSET = 76;
const DIRECTORY_ENTRY_BYTES = 128;
const STREAM_ENTRY = 2;
const ROOT_ENTRY = 5;
/** Marks the last sector of a stream, in place of the next sector's number. */
const END_OF_STREAM = 0xfffffffe;
const NO_SECTOR = 0xffffffff;
/** Larger numbers are marks such as the two above. */
const MAX_SECTOR = 0xfffffffa;

/**
 * The streams of a document with a password. In a complete file, neither of them ends with zeros.
 */
const ENCRYPTED_STREAMS = ['EncryptionInfo', 'EncryptedPackage'];

/** Units of storage: the sectors of the file, or the mini sectors in which small streams are stored. */
interface Sectors {
  readonly bytes: number;
  /** The allocation table: for each sector the number of the stream's next one. */
  readonly next: Uint32Array;
  /** Returns the offset of a sector in the file. */
  readonly offsetOf: (sector: number) => number;
}

interface Stream {
  readonly name: string;
  readonly firstSector: number;
  readonly size: number;
}

class IncompleteFileError extends Error {}

/**
 * Returns whether a compound file contains all sectors of its streams. Some are missing, or consist
 * of zeros, if a program or the computer stopped while the file was being written.
 */
export async function isCompoundFileComplete(file: FileHandle): Promise<boolean> {
  try {
    await checkCompoundFile(file);
    return true;
  } catch (error) {
    if (error instanceof IncompleteFileError) return false;
    throw error;
  }
}

async function checkCompoundFile(file: FileHandle): Promise<void> {
  const header = await readPart(file, 0, HEADER_BYTES);
  const sectorBytes = 2 ** header.readUInt16LE(30);
  if (!SECTOR_SIZES.includes(sectorBytes)) throw new IncompleteFileError();
  const offsetOf = (sector: number) => (sector + 1) * sectorBytes;
  const readSectors = async (numbers: Iterable<number>) => {
    const contents: Buffer[] = [];
    for (const sector of numbers) {
      contents.push(await readPart(file, offsetOf(sector), sectorBytes));
    }
    return Buffer.concat(contents);
  };

  const tableSectors = await findTableSectors(file, header, sectorBytes);
  const next = numbersIn(await readSectors(tableSectors));
  const sectors: Sectors = { bytes: sectorBytes, next, offsetOf };
  const readStream = (firstSector: number) => readSectors(sectorsFrom(sectors, firstSector));

  const directory = await readStream(header.readUInt32LE(48));
  const [root] = streamsIn(directory, ROOT_ENTRY, sectorBytes);
  if (!root) throw new IncompleteFileError();

  // The stream of the root entry contains all mini sectors. In a file without mini sectors, the
  // sector numbers of this stream are undefined.
  const hasMiniSectors = root.size > 0;
  const rootSectors = hasMiniSectors ? [...sectorsFrom(sectors, root.firstSector)] : [];
  const miniSectorBytes = 2 ** header.readUInt16LE(32);
  const miniSectors: Sectors = {
    bytes: miniSectorBytes,
    next: numbersIn(hasMiniSectors ? await readStream(header.readUInt32LE(60)) : Buffer.of()),
    offsetOf(miniSector) {
      const offset = miniSector * miniSectorBytes;
      const sector = rootSectors[Math.floor(offset / sectorBytes)];
      if (sector === undefined) throw new IncompleteFileError();
      return offsetOf(sector) + (offset % sectorBytes);
    },
  };
  const maxMiniStreamBytes = header.readUInt32LE(56) - 1;
  for (const stream of streamsIn(directory, STREAM_ENTRY, sectorBytes)) {
    const isSmall = stream.size <= maxMiniStreamBytes;
    await checkStream(file, isSmall ? miniSectors : sectors, stream);
  }
}

/** Returns the numbers of the sectors that contain the allocation table. */
async function findTableSectors(
  file: FileHandle,
  header: Buffer,
  sectorBytes: number,
): Promise<readonly number[]> {
  const { size } = await file.stat();
  const entriesPerSector = sectorBytes / 4;
  // The table can have more sectors than the file needs. The others aren't read.
  const needed = Math.ceil(size / sectorBytes / entriesPerSector);
  const tableSectors = [...numbersIn(header.subarray(TABLE_LIST_OFFSET))];
  // In large files the list continues in further sectors. The last number in each of them is that
  // of the next one.
  let listSector = header.readUInt32LE(68);
  while (tableSectors.length < needed && listSector < MAX_SECTOR) {
    const offset = (listSector + 1) * sectorBytes;
    const list = [...numbersIn(await readPart(file, offset, sectorBytes))];
    listSector = list.pop() ?? MAX_SECTOR;
    tableSectors.push(...list);
  }
  return tableSectors.slice(0, needed).filter(sector => sector < MAX_SECTOR);
}

function streamsIn(directory: Buffer, type: number, sectorBytes: number): readonly Stream[] {
  const streams: Stream[] = [];
  for (let offset = 0; offset < directory.length; offset += DIRECTORY_ENTRY_BYTES) {
    const entry = directory.subarray(offset, offset + DIRECTORY_ENTRY_BYTES);
    if (entry[66] !== type) continue;
    const [name = ''] = entry.toString('utf16le', 0, 64).split('\0');
    // With small sectors the upper half of the size is undefined.
    const upperHalf = sectorBytes === 512 ? 0 : entry.readUInt32LE(124);
    const size = upperHalf * 2 ** 32 + entry.readUInt32LE(120);
    streams.push({ name, firstSector: entry.readUInt32LE(116), size });
  }
  return streams;
}

async function checkStream(file: FileHandle, sectors: Sectors, stream: Stream): Promise<void> {
  if (stream.size === 0) return;
  const { size: fileSize } = await file.stat();
  let bytesLeft = stream.size;
  let end = { offset: 0, length: 0 };
  // Some programs write a larger size than the stream has, so it may end earlier.
  for (const sector of sectorsFrom(sectors, stream.firstSector)) {
    end = { offset: sectors.offsetOf(sector), length: Math.min(bytesLeft, sectors.bytes) };
    // The last sector of a file can be shorter than the others.
    if (end.offset + end.length > fileSize) throw new IncompleteFileError();
    bytesLeft -= end.length;
    if (bytesLeft === 0) break;
  }
  if (!ENCRYPTED_STREAMS.includes(stream.name)) return;
  const lastBytes = await readPart(file, end.offset, end.length);
  if (lastBytes.every(byte => byte === 0)) throw new IncompleteFileError();
}

/** Yields the numbers of a stream's sectors, from the first one on. */
function* sectorsFrom({ next }: Sectors, firstSector: number): Generator<number> {
  let sector = firstSector;
  while (sector !== END_OF_STREAM) {
    const nextSector = next[sector];
    if (nextSector === undefined) throw new IncompleteFileError();
    // Each sector belongs to one stream only. Without this mark, a table that was only half written
    // could lead from one sector back to itself for ever.
    next[sector] = NO_SECTOR;
    yield sector;
    sector = nextSector;
  }
}

async function readPart(file: FileHandle, offset: number, length: number): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, offset);
  if (bytesRead < length) throw new IncompleteFileError();
  return buffer;
}

function numbersIn(bytes: Buffer): Uint32Array {
  return Uint32Array.from({ length: bytes.length / 4 }, (_, index) =>
    bytes.readUInt32LE(index * 4),
  );
}
