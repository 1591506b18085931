/*
 * The text form in which values cross between the main side and a page. JSON alone would lose what
 * callers rely on: byte buffers and views, absent against null, numbers that are not finite.
 */

/** How the platform at hand turns bytes into base64 and back. */
export interface Base64 {
  encode(bytes: Uint8Array): string;
  /** With a buffer of its own. */
  decode(text: string): Uint8Array<ArrayBuffer>;
}

/** Bytes as they stand in the text: base64, or the number by which they are known elsewhere. */
export type WrittenBytes = string | number;

/** The one member of a record that stands for something else; a true record with it is wrapped too. */
const KIND = '$';

const VIEWS: Readonly<Record<string, new (bytes: ArrayBuffer) => ArrayBufferView>> = {
  Int8Array,
  Uint8Array,
  Uint8ClampedArray,
  Int16Array,
  Uint16Array,
  Int32Array,
  Uint32Array,
  Float32Array,
  Float64Array,
  BigInt64Array,
  BigUint64Array,
  DataView,
};

/** Throws a TypeError for what cannot travel, such as a function. */
export function encodeValues(
  values: readonly unknown[],
  write: (bytes: Uint8Array) => WrittenBytes,
): string {
  return JSON.stringify(values.map(pack));

  function pack(value: unknown): unknown {
    switch (typeof value) {
      case 'string':
      case 'boolean':
        return value;
      case 'undefined':
        return special('undefined');
      case 'number':
        return Number.isFinite(value) && !Object.is(value, -0)
          ? value
          : special('number', Object.is(value, -0) ? '-0' : String(value));
      case 'bigint':
        return special('bigint', String(value));
      case 'object':
        return value === null ? null : packObject(value);
      default:
        throw new TypeError(`A ${typeof value} cannot be sent.`);
    }
  }

  function packObject(value: object): unknown {
    if (Array.isArray(value)) return Array.from(value, pack);
    if (value instanceof ArrayBuffer) return special('ArrayBuffer', write(new Uint8Array(value)));
    if (ArrayBuffer.isView(value)) {
      const bytes = new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
      return special(viewName(value), write(bytes));
    }
    if (value instanceof Date) return special('Date', value.getTime());
    if (value instanceof Map || value instanceof Set || value instanceof Promise) {
      throw new TypeError('Only plain records, lists and bytes can be sent.');
    }
    const members = Object.fromEntries(
      Object.entries(value).map(([name, member]) => [name, pack(member)]),
    );
    return Object.hasOwn(members, KIND) ? special('record', members) : members;
  }
}

export function decodeValues(
  text: string,
  read: (written: WrittenBytes) => Uint8Array<ArrayBuffer>,
): unknown[] {
  const packed: unknown = JSON.parse(text);
  if (!Array.isArray(packed)) throw new TypeError('No list of values.');
  return packed.map(unpack);

  function unpack(value: unknown): unknown {
    if (typeof value !== 'object' || value === null) return value;
    if (Array.isArray(value)) return value.map(unpack);
    return KIND in value ? unpackSpecial(value) : unpackRecord(value);
  }

  function unpackSpecial(value: Record<typeof KIND, unknown> & { readonly of?: unknown }): unknown {
    const { [KIND]: kind, of } = value;
    if (kind === 'undefined') return undefined;
    if (kind === 'number') return Number(of);
    if (kind === 'Date') return new Date(Number(of));
    if (kind === 'record' && typeof of === 'object' && of !== null) return unpackRecord(of);
    if (typeof of !== 'string' && typeof of !== 'number') {
      throw new TypeError('An unknown kind of value.');
    }
    if (kind === 'bigint') return BigInt(of);
    if (kind === 'ArrayBuffer') return read(of).buffer;
    const View = typeof kind === 'string' && Object.hasOwn(VIEWS, kind) ? VIEWS[kind] : undefined;
    if (View === undefined) throw new TypeError('An unknown kind of value.');
    return new View(read(of).buffer);
  }

  /** `fromEntries` defines its members, so a member called `__proto__` stays an ordinary one. */
  function unpackRecord(value: object): unknown {
    return Object.fromEntries(
      Object.entries(value).map(([name, member]) => [name, unpack(member)]),
    );
  }
}

function special(kind: string, of?: unknown) {
  return { [KIND]: kind, of };
}

/** Node's own Buffer is a Uint8Array to everybody else. */
function viewName(view: ArrayBufferView): string {
  const name = Object.prototype.toString.call(view).slice('[object '.length, -1);
  if (!Object.hasOwn(VIEWS, name)) throw new TypeError('Unknown bytes cannot be sent.');
  return name;
}
