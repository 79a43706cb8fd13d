/*
 * Puts hand-made app-mode snapshots through the functions that word the read-only state and
 * compares what comes out. Most cases are rows of one table: the row names the gates that have
 * reported, snapshotOf works out the mode and the blocking gate, and the same snapshot then goes
 * to the title bar's label, the pill and the dialog. The tests after it look at the words
 * themselves, namely a refusal's own sentence, the added warning about edits, and a device's name.
 * Nothing is shared between tests but constants, so their order doesn't matter.
 */
import { describe, expect, it } from "vitest";
import {
  APP_MODE_GATE_ORDER,
  type AppModeSnapshot,
  FILES_LOCKED,
  type GateName,
} from "../../../common/records/app-mode";
import { isDurableReadOnly } from "../../shell/status/read-only";
import {
  connectingPresentationFor,
  feedbackPresentationFor,
  pillPresentationFor,
} from "./feedback";

/** A gate's state and whatever else it reports; gates that aren't named haven't reported. */
type Reports = { [Gate in GateName]?: [state: string, details?: object] };

/**
 * Each is the open state of one gate: "held" for the lock, "upToDate" for the data, "ready" for
 * the schema. With any other state, such as "released", the gate gets ok: false.
 */
const OPEN = ["held", "upToDate", "ready"];
/**
 * The later cases build on these two, because a gate's own words show only when the gates before
 * it are open.
 */
const lockHeld = { syncLock: ["held"] } satisfies Reports;
const dataFresh = { ...lockHeld, dataUpToDate: ["upToDate"] } satisfies Reports;

/**
 * Derives what the core would otherwise report. With only syncLock "held", the lock is ok and the
 * data gate is missing, so the mode is read_only and dataUpToDate is the blocking gate.
 */
function snapshotOf(reports: Reports): AppModeSnapshot {
  // The details are spread last, so isFree, refusal or a device's name stand right beside the
  // state, where the code under test reads them.
  const gates = Object.fromEntries(
    Object.entries(reports).map(([gate, [state, details]]) => [
      gate,
      { ok: OPEN.includes(state), state, updatedAt: "2026-01-01T00:00:00Z", ...details },
    ]),
  ) as AppModeSnapshot["gates"];
  // A gate that hasn't reported is undefined here and blocks just like a closed one. An empty
  // report is therefore read_only, blocked by the first gate in the order.
  const primaryBlockingGate = APP_MODE_GATE_ORDER.find((gate) => !gates[gate]?.ok);
  if (!primaryBlockingGate) return { mode: "read_write", gates };
  return { mode: "read_only", gates, primaryBlockingGate };
}

describe("what the title bar and the dialog say", () => {
  // No row has both a label and a pill: the first is for what passes by itself, the second for
  // what stays. Where there is a pill, the dialog has the same kind.
  it.each<[string, Reports, label: string | null, pill: string | null, dialog: string | null]>([
    ["everything open", { ...dataFresh, schemaCompatible: ["ready"] }, null, null, null],
    ["nothing reported yet", {}, null, null, "acquiring"],
    ["lock on its way", { syncLock: ["acquiring"] }, "Connecting", null, "acquiring"],
    [
      "lock elsewhere",
      { syncLock: ["blocked", { holderDeviceName: "Asha" }] },
      null,
      "locked",
      "locked",
    ],
    [
      "lock nowhere",
      { syncLock: ["blocked", { holderDeviceName: "  " }] },
      null,
      "offline",
      "offline",
    ],
    [
      "lock about to be taken",
      { syncLock: ["blocked", { isFree: true }] },
      "Connecting",
      null,
      "free",
    ],
    [
      "Google's refusal",
      { syncLock: ["blocked", { refusal: "Full." }] },
      null,
      "refused",
      "refused",
    ],
    ["lock given back", { syncLock: ["released"] }, null, "offline", "offline"],
    ["data's turn", lockHeld, "Checking", null, "checking"],
    [
      "data being checked",
      { ...lockHeld, dataUpToDate: ["checking"] },
      "Checking",
      null,
      "checking",
    ],
    [
      "data being checked without the lock",
      { syncLock: ["blocked"], dataUpToDate: ["checking"] },
      null,
      "offline",
      "offline",
    ],
    [
      "newer data waiting",
      { ...lockHeld, dataUpToDate: ["signInRequired"] },
      null,
      "signInRequired",
      "signInRequired",
    ],
    [
      "password changed",
      { ...lockHeld, dataUpToDate: ["passwordChanged"] },
      null,
      "passwordChanged",
      "passwordChanged",
    ],
    [
      "data unknown",
      { ...lockHeld, dataUpToDate: ["failed"] },
      null,
      "dataUpToDateFailed",
      "dataUpToDateFailed",
    ],
    [
      "data of a later version",
      { ...lockHeld, dataUpToDate: ["appOutdated"] },
      null,
      "appOutdated",
      "appOutdated",
    ],
    ["schema's turn", dataFresh, "Updating", null, "migrating"],
    [
      "application too old",
      { ...dataFresh, schemaCompatible: ["appOutdated"] },
      null,
      "appOutdated",
      "appOutdated",
    ],
    [
      "application too old, lock given back",
      { ...dataFresh, syncLock: ["released"], schemaCompatible: ["appOutdated"] },
      null,
      "appOutdated",
      "appOutdated",
    ],
    ["update failed", { ...dataFresh, schemaCompatible: ["failed"] }, null, "failed", "failed"],
    [
      "no room for the update",
      { ...dataFresh, schemaCompatible: ["failed", { refusal: "Full." }] },
      null,
      "refused",
      "refused",
    ],
  ])("%s", (_, reports, label, pill, dialog) => {
    const snapshot = snapshotOf(reports);
    // The functions answer null or an object; `?? null` turns the undefined of the optional chain
    // back into the null that the table holds.
    expect(connectingPresentationFor(snapshot)?.label ?? null).toBe(label);
    expect(pillPresentationFor(snapshot)?.kind ?? null).toBe(pill);
    expect(feedbackPresentationFor(snapshot)?.kind ?? null).toBe(dialog);
    // Ties the judgement of another module to the pill: what it calls durable must be exactly what
    // gets one.
    expect(isDurableReadOnly(feedbackPresentationFor(snapshot))).toBe(pill !== null);
  });

  it.each([
    ["Your Google storage is full.", "retry"],
    ["Your Google sign-in is no longer valid (unauthorized).", "reconnect"],
    [FILES_LOCKED, "none"],
  ])("gives a reason's own sentence and what helps: %s", (refusal, action) => {
    // The refusal sits on the lock here, but the table shows the same kind for one on the schema
    // gate.
    const refused = snapshotOf({ syncLock: ["blocked", { refusal }] });
    expect(feedbackPresentationFor(refused)).toMatchObject({ body: refusal, action });
  });

  it("says that newer data lacks what was changed here, only when it does", () => {
    const bodyWhen = (lacksOwnEdits?: boolean) =>
      feedbackPresentationFor(
        snapshotOf({ ...lockHeld, dataUpToDate: ["signInRequired", { lacksOwnEdits }] }),
      )?.body;
    const line =
      "The latest data may lack some of what was entered on this device. All that is here now stays in a file in the vault folder.";
    // The expected text is put together from the plain body, so rewording that body doesn't break
    // the test; the blank line and the added sentence are what it pins down.
    expect(bodyWhen(true)).toBe(`${bodyWhen()}\n\n${line}`);
  });

  it("names the other device in place of the general sentence", () => {
    const changedBy = (sourceDeviceName?: string) =>
      feedbackPresentationFor(
        snapshotOf({ ...lockHeld, dataUpToDate: ["passwordChanged", { sourceDeviceName }] }),
      );
    // Blanks around the name go, and the body is empty because the dialog writes its own sentence
    // around the name.
    expect(changedBy(" Ravi's laptop ")).toMatchObject({ emphasisName: "Ravi's laptop", body: "" });
    expect(changedBy()?.emphasisName).toBeUndefined();
    expect(changedBy()?.body).toContain("Enter the new password to continue.");
  });
});
