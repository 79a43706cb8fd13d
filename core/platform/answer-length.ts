/** A server that never stops talking would fill the memory: no answer is read beyond what it may hold. */

/** For everything that isn't a file. */
export const LONGEST_ANSWER = 20 * 1024 ** 2;

export class AnswerTooLong extends Error {
  constructor() {
    super("The answer is too long");
  }
}

/** The parts as they come, unpacked if they came packed. Ends the request once there is too much. */
export async function* atMost(
  longest: number,
  body: AsyncIterable<Uint8Array> | null,
): AsyncGenerator<Uint8Array> {
  let length = 0;
  for await (const part of body ?? []) {
    length += part.length;
    if (length > longest) throw new AnswerTooLong();
    yield part;
  }
}

export async function readText({ body }: Response, heard = () => {}): Promise<string> {
  const parts: Uint8Array[] = [];
  for await (const part of atMost(LONGEST_ANSWER, body)) {
    parts.push(part);
    heard();
  }
  return new TextDecoder().decode(Buffer.concat(parts));
}
