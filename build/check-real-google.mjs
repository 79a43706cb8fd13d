// Before a release: asks the real Google what its local double can only claim (`docs/release.md`). In the
// account's Drive it touches nothing but files of its own, in the hidden folder, and leaves none behind.
import { createHash, randomBytes } from "node:crypto";
import { createServer } from "node:http";
import { setTimeout as sleep } from "node:timers/promises";

const { GOOGLE_OAUTH_CLIENT_ID: client_id = "", GOOGLE_OAUTH_CLIENT_SECRET: client_secret = "" } =
  process.env;
const SCOPES = "openid email profile https://www.googleapis.com/auth/drive.appdata";
const FILES = "https://www.googleapis.com/drive/v3/files";
const UPLOADS = "https://www.googleapis.com/upload/drive/v3/files?uploadType=resumable&fields=id";

const OWN_NAME = "zelvanti-check.json";
const ALL = "trashed = false";
const BY_NAME = `name = '${OWN_NAME}' and ${ALL}`;
const ROUNDS = Number(process.env.ROUNDS ?? 10);
const LONGEST_LAG_MS = 300_000;
const ANSWER_LIMIT_MS = 30_000;

const brokenOff = new AbortController();
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"])
  process.on(signal, () => brokenOff.abort(new Error("Broken off.")));

const faults = [];
/** Files that were made here and may still be there. */
const made = new Set();
let authorization = "";

try {
  await signIn();
  try {
    await measure();
  } finally {
    await removeOwnFiles();
  }
  console.log(
    faults.length > 0 ? `\nDON'T RELEASE. ${faults.join("\n")}` : "\nAll is as expected.",
  );
} catch (error) {
  faults.push(error);
  console.error([error.message, error.cause?.code].filter(Boolean).join(" "));
  if (made.size > 0) console.error(`The next run removes what is left of ${OWN_NAME}.`);
}
process.exit(faults.length > 0 ? 1 : 0);

// --- the account ---------------------------------------------------------------------------------

async function signIn() {
  const code_verifier = randomBytes(32).toString("base64url");
  const state = randomBytes(16).toString("base64url");
  const server = createServer();
  const answered = signInCode(server, state);
  await new Promise((listening) => server.listen(0, "127.0.0.1", () => listening(null)));
  const redirect_uri = `http://127.0.0.1:${Object(server.address()).port}/callback`;
  const page = new URLSearchParams({
    client_id,
    redirect_uri,
    scope: SCOPES,
    state,
    response_type: "code",
    access_type: "offline",
    prompt: "consent",
    code_challenge_method: "S256",
    code_challenge: createHash("sha256").update(code_verifier).digest("base64url"),
  });
  console.log("Open this address in a browser and sign in:");
  console.log(at(`https://accounts.google.com/o/oauth2/v2/auth?${page}`));

  const code = await answered;
  const grant = { grant_type: "authorization_code", code, code_verifier, redirect_uri };
  const { access_token, refresh_token, id_token } = await askForTokens(grant);
  authorization = `Bearer ${access_token}`;
  const user = await (await ask("https://www.googleapis.com/oauth2/v2/userinfo")).json();
  if (user.id !== numberIn(id_token)) faults.push("An account has more than one number.");
  const renewed = await askForTokens({ grant_type: "refresh_token", refresh_token });
  if (numberIn(renewed.id_token) !== user.id)
    faults.push("A renewed sign-in doesn't tell the account's number.");
}

function signInCode(server, state) {
  return new Promise((resolve, reject) => {
    brokenOff.signal.addEventListener("abort", () => reject(brokenOff.signal.reason));
    server.on("request", (request, response) => {
      const query = new URL(request.url, "http://127.0.0.1").searchParams;
      response.end("Go back to the terminal.");
      if (query.get("state") !== state) return;
      if (query.has("code")) resolve(query.get("code"));
      else reject(new Error(`Google didn't sign you in: ${query.get("error")}`));
    });
  });
}

async function askForTokens(fields) {
  const body = new URLSearchParams({ client_id, client_secret, ...fields });
  return (await ask("https://oauth2.googleapis.com/token", { method: "POST", body })).json();
}

function numberIn(identity) {
  const [, content = ""] = identity?.split(".") ?? [];
  return content && JSON.parse(Buffer.from(content, "base64url").toString()).sub;
}

// --- its hidden folder ---------------------------------------------------------------------------

async function measure() {
  // An earlier run may have lost its line before it could do so.
  await removeOwnFiles();
  const lags = { byId: [], byName: [], inList: [], goneById: [], goneByName: [] };
  for (let round = 1; round <= ROUNDS; round++) {
    const id = await makeFile();
    const isThere = async () => (await ask(`${FILES}/${id}`, {}, 404)).ok;
    const [byId, byName, inList] = await Promise.all([
      secondsUntil(isThere),
      secondsUntil(() => isListed(id, BY_NAME)),
      secondsUntil(() => isListed(id, ALL)),
    ]);
    if (round === 1) await tellOfRedirect(id);
    await remove(id);
    const [goneById, goneByName] = await Promise.all([
      secondsUntil(async () => !(await isThere())),
      secondsUntil(async () => !(await isListed(id, BY_NAME))),
    ]);
    for (const [kind, lag] of Object.entries({ byId, byName, inList, goneById, goneByName }))
      lags[kind].push(lag);
  }
  console.log("Seconds until a new file is found, 0 where the first look finds it");
  console.log("  by its id:                ", ...lags.byId);
  console.log("  by its name:              ", ...lags.byName);
  console.log("  in a list without a name: ", ...lags.inList);
  console.log("Seconds until a deleted one is gone");
  console.log("  by its id:                ", ...lags.goneById);
  console.log("  by its name:              ", ...lags.goneByName);
  if (lags.byId.some(Boolean)) faults.push("A new file is found late by its id as well.");
  if (lags.goneById.some(Boolean))
    faults.push(
      "A deleted file is still found by its id. Zelvanti would go on writing after another computer has " +
        "taken the editing over.",
    );
  if (lags.inList.some(Boolean))
    faults.push(
      "A list without a name finds new files late as well. Zelvanti looks there for what the search by " +
        "name doesn't find yet, and would take for missing what is there.",
    );
}

async function secondsUntil(holds) {
  for (const start = Date.now(); ; ) {
    brokenOff.signal.throwIfAborted();
    const passed = Date.now() - start;
    if (await holds()) return passed < 100 ? 0 : Math.round(passed / 100) / 10;
    if (passed > LONGEST_LAG_MS) return Number.POSITIVE_INFINITY;
    await sleep(Math.min(200 + passed / 10, 1000));
  }
}

async function makeFile() {
  const announced = await ask(UPLOADS, {
    method: "POST",
    headers: { "Content-Type": "application/json", "X-Upload-Content-Length": "2" },
    body: JSON.stringify({ name: OWN_NAME, parents: ["appDataFolder"] }),
  });
  const address = announced.headers.get("Location");
  const { id } = await (await ask(address, { method: "PUT", body: "{}" })).json();
  made.add(id);
  return id;
}

async function tellOfRedirect(id) {
  const { status, headers } = await ask(`${FILES}/${id}?alt=media`, {}, 302, 303, 307, 308);
  const next = headers.get("Location");
  // The rest of the address is a secret.
  console.log(
    "A download is answered with",
    status,
    next ? `and goes on at ${new URL(next).host}` : "",
  );
}

async function isListed(id, query) {
  return (await list(query)).some((file) => file.id === id);
}

async function list(q) {
  const files = [];
  const fields = "nextPageToken, files(id,name)";
  for (let pageToken = ""; ; ) {
    const query = { spaces: "appDataFolder", pageSize: "1000", fields, q };
    const parameters = new URLSearchParams(pageToken ? { ...query, pageToken } : query);
    const page = await (await ask(`${FILES}?${parameters}`)).json();
    files.push(...page.files);
    if (!page.nextPageToken) return files;
    pageToken = page.nextPageToken;
  }
}

async function removeOwnFiles() {
  for (const { id, name } of await list(ALL)) if (name === OWN_NAME) made.add(id);
  for (const id of made) await remove(id);
}

async function remove(id) {
  await ask(`${FILES}/${id}`, { method: "DELETE" }, 404);
  made.delete(id);
}

// --- requests ------------------------------------------------------------------------------------

/** Fails unless Google does what was asked, or answers one of the other statuses that will do. */
async function ask(address, options = {}, ...accepted) {
  const answer = await fetch(at(address), {
    redirect: "manual",
    signal: AbortSignal.timeout(ANSWER_LIMIT_MS),
    ...options,
    headers: { ...(authorization && { authorization }), ...options.headers },
  });
  if (answer.ok || accepted.includes(answer.status)) return answer;
  const { method = "GET" } = options;
  throw new Error(`Google answers ${answer.status} to ${method} ${new URL(address).pathname}`);
}

/** The local double serves all of Google's addresses under its own, for a trial of this script itself. */
function at(address) {
  const { pathname, search } = new URL(address);
  const double = process.env.ZELVANTI_GOOGLE_URL;
  return double ? double + pathname + search : address;
}
