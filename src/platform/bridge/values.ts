/**
 * The text form in which values cross between the main side and a page. JSON alone would lose what
 * callers rely on: byte buffers and views, absent against null, numbers that are not finite.
 */
export interface ValueCodec {
  /** Throws a TypeError for what cannot travel, such as a function. */
  encode(values: readonly unknown[]): string;
  decode(text: string): unknown[];
}

/** How the platform at hand turns bytes into base64 and back. */
export interface Base64 {
  encode(bytes: Uint8Array): string;
  /** With a buffer of its own. */
  decode(text: string): Uint8Array<ArrayBuffer>;
}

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

export function valueCodec(base64: Base64): ValueCodec {
  return Object.freeze({
    encode: (values: readonly unknown[]) => JSON.stringify(values.map(pack)),
    decode(text: string) {
      const packed: unknown = JSON.parse(text);
      if (!Array.isArray(packed)) throw new TypeError('No list of values.');
      return packed.map(unpack);
    },
  });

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
    if (value instanceof ArrayBuffer)
      return special('ArrayBuffer', base64.encode(new Uint8Array(value)));
    if (ArrayBuffer.isView(value)) {
      const bytes = new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
      return special(viewName(value), base64.encode(bytes));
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
    if (typeof of !== 'string') throw new TypeError('An unknown kind of value.');
    if (kind === 'bigint') return BigInt(of);
    if (kind === 'ArrayBuffer') return base64.decode(of).buffer;
    const View = typeof kind === 'string' && Object.hasOwn(VIEWS, kind) ? VIEWS[kind] : undefined;
    if (View === undefined) throw new TypeError('An unknown kind of value.');
    return new View(base64.decode(of).buffer);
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
