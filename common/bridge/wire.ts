/**
 * How values cross between window and core: as text, in which everything arrives as it left. Absent,
 * null and an empty list stay three different things, dates stay dates, and bytes stay bytes.
 */

type Tagged =
  | { $: "absent" }
  | { $: "number"; v: string }
  | { $: "date"; v: number }
  | { $: "bytes"; v: string }
  | { $: "bytes-at"; v: [start: number, length: number] }
  | { $: "record"; v: unknown };

/** Bytes above this size travel beside the text when there is a place for them. */
const LARGEST_INLINE = 16 * 1024;

/** Turns a value into text. Large bytes go into `beside`, when it is given, and only their place into the text. */
export function encode(value: unknown, beside?: Uint8Array[]): string {
  let besideLength = 0;

  function bytes(value: Uint8Array): Tagged {
    if (!beside || value.length <= LARGEST_INLINE) return { $: "bytes", v: toBase64(value) };
    beside.push(value);
    besideLength += value.length;
    return { $: "bytes-at", v: [besideLength - value.length, value.length] };
  }

  function plain(value: unknown): unknown {
    if (value === undefined || typeof value === "function") return { $: "absent" };
    if (typeof value === "number" && (!Number.isFinite(value) || Object.is(value, -0)))
      return { $: "number", v: Object.is(value, -0) ? "-0" : String(value) };
    if (value === null || typeof value !== "object") return value;
    if (Array.isArray(value)) return value.map(plain);
    if (value instanceof Date) return { $: "date", v: value.getTime() };
    if (value instanceof Uint8Array) return bytes(value);
    const record: Record<string, unknown> = {};
    for (const [name, field] of Object.entries(value))
      if (field !== undefined && typeof field !== "function") record[name] = plain(field);
    return "$" in record ? { $: "record", v: record } : record;
  }

  return JSON.stringify(plain(value));
}

/** The other way round; `beside` holds the bytes that travelled beside the text. */
export function decode(text: string, beside: Uint8Array = new Uint8Array()): unknown {
  function tagged(value: Tagged): unknown {
    switch (value.$) {
      case "absent":
        return undefined;
      case "number":
        return Number(value.v);
      case "date":
        return new Date(value.v ?? Number.NaN);
      case "bytes":
        return fromBase64(value.v);
      case "bytes-at":
        return beside.slice(value.v[0], value.v[0] + value.v[1]);
      case "record":
        return fields(value.v as Record<string, unknown>);
    }
  }

  function fields(record: Record<string, unknown>): unknown {
    for (const name of Object.keys(record)) {
      // Plain assignment would change the record's prototype.
      if (name === "__proto__") continue;
      record[name] = original(record[name]);
    }
    return record;
  }

  function original(value: unknown): unknown {
    if (value === null || typeof value !== "object") return value;
    if (Array.isArray(value)) {
      for (let place = 0; place < value.length; place++) value[place] = original(value[place]);
      return value;
    }
    if ("$" in value) return tagged(value as Tagged);
    return fields(value as Record<string, unknown>);
  }

  return original(JSON.parse(text));
}

function toBase64(bytes: Uint8Array): string {
  let text = "";
  for (let start = 0; start < bytes.length; start += 8192)
    text += String.fromCharCode(...bytes.subarray(start, start + 8192));
  return btoa(text);
}

function fromBase64(text: string): Uint8Array {
  return Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
}
