/** The signed text by which Google tells another service who signed in; the data service's double checks it. */
import { createHmac, timingSafeEqual } from "node:crypto";

/** Known to the two doubles only; the real Google signs with a key of its own. */
const SIGNING_KEY = "stand-in signing key";

export interface Identity {
  /** The account's number. */
  sub: string;
  email: string;
  name: string;
  /** Seconds since 1970. */
  exp: number;
}

export function makeIdentityToken(identity: Identity): string {
  const head = encode({ alg: "HS256", typ: "JWT" });
  const content = `${head}.${encode({ iss: "https://accounts.google.com", ...identity })}`;
  return `${content}.${sign(content)}`;
}

/** Who the token speaks of, or null when Google's double didn't make it or it has run out. */
export function readIdentityToken(token: string, now: number): Identity | null {
  const [head = "", content = "", signature = ""] = token.split(".");
  const expected = Buffer.from(sign(`${head}.${content}`));
  const given = Buffer.from(signature);
  if (given.length !== expected.length || !timingSafeEqual(given, expected)) return null;
  const identity: Identity = JSON.parse(Buffer.from(content, "base64url").toString("utf8"));
  return identity.exp * 1000 > now ? identity : null;
}

const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString("base64url");
const sign = (content: string) =>
  createHmac("sha256", SIGNING_KEY).update(content).digest("base64url");
