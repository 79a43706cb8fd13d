/*
 * Runs the file service against a fake desktop bridge and checks what it makes of the core's
 * answers, gates and progress events. The mocks are shared by the whole file: the first test
 * queues answers and rejections for a statement, the second feeds snapshots and looks whether
 * readiness was asked for, and the third pushes events through the captured listener. Queued
 * answers are used up one per call, so the order of the lines within a test matters.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { WRITE_BLOCKED } from "../../../../common/bridge/write-blocked";

import type { ProcessingStepState } from "./file-service";

const processStatement = vi.fn();
const getSnapshot = vi.fn();
const ensureReady = vi.fn();
/**
 * Holds the callback that the service hands to the bridge. It's unset until setupProgressListener
 * has run, so a test must register a listener before it calls this.
 */
let report: (event: unknown) => void;
const onMutualFundStatementProgress = (heard: typeof report) => {
  report = heard;
  return () => {};
};
vi.stubGlobal("zelvanti", {
  api: { file: { processStatement }, appMode: { getSnapshot, ensureReady } },
  events: { file: { onMutualFundStatementProgress } },
});
/**
 * A static import would be hoisted above the stub. Loading the module dynamically keeps the global
 * in place before the service or anything it imports runs.
 */
const { fileService } = await import("./file-service");
const statement = new File([], "statement.pdf");

beforeEach(() => processStatement.mockReset());

test("whatever comes of a statement is an answer, also a failure without words", async () => {
  processStatement.mockResolvedValueOnce({ ...WRITE_BLOCKED });
  expect(await fileService.processStatement(statement)).toEqual({ success: false, blocked: true });
  expect(processStatement).toHaveBeenCalledWith(statement, "");
  processStatement.mockRejectedValueOnce(new Error("File path not available."));
  expect(await fileService.processStatement(statement)).toMatchObject({
    error: "File path not available.",
  });
  processStatement.mockRejectedValueOnce(new Error());
  expect(await fileService.processStatement(statement)).toMatchObject({
    error: "Failed to process statement",
  });
});

test("asks for the edit lock only where Google Drive gave no answer", async () => {
  const held = { ok: true, state: "held" };
  // Feeds one snapshot to connectToDrive and tells whether ensureReady was called. The mock is
  // reset for each case, as a call left over from the one before would count as a yes.
  const asksWith = async (syncLock: object, dataUpToDate?: object) => {
    // Compares by identity, so the lock gate passes only for the very object above; the blocking
    // gate is then the data instead.
    const primaryBlockingGate = syncLock === held ? "dataUpToDate" : "syncLock";
    const gates = { syncLock, ...(dataUpToDate && { dataUpToDate }) };
    getSnapshot.mockResolvedValueOnce({ mode: "read_only", gates, primaryBlockingGate });
    ensureReady.mockReset();
    await fileService.connectToDrive(() => {});
    return ensureReady.mock.calls.length > 0;
  };
  expect(await asksWith({ state: "blocked" })).toBe(true);
  expect(await asksWith({ state: "acquiring" })).toBe(true);
  expect(await asksWith(held, { state: "failed", isUnanswered: true })).toBe(true);
  expect(await asksWith({ state: "blocked", holderDeviceId: "laptop" })).toBe(false);
  expect(await asksWith({ state: "blocked", isFree: true })).toBe(false);
  const lapsed = "Your Google sign-in is no longer valid (unauthorized). Please sign in again.";
  expect(await asksWith({ state: "blocked", refusal: lapsed })).toBe(false);
  const unanswered = { state: "failed", isUnanswered: true };
  expect(await asksWith({ state: "blocked", holderDeviceId: "laptop" }, unanswered)).toBe(false);
  expect(await asksWith(held, { state: "signInRequired" })).toBe(false);
});

const SIGNS = { completed: "✓", processing: ">", pending: "·", error: "!" };

test("the steps follow the latest event, and only the current one has its words", () => {
  const heard = vi.fn();
  fileService.setupProgressListener(heard);
  const after = (event: unknown) => {
    report(event);
    // Each event yields the whole list, so the last call alone shows where all five steps stand.
    // Index 3 is the parsing step, whose words are watched throughout.
    const steps = heard.mock.lastCall![0] as ProcessingStepState[];
    return [steps.map(({ status }) => SIGNS[status]).join(""), steps[3]!.message];
  };
  const standard = "Parsing transaction data...";
  expect(after({ step: "PARSING", message: "Reading it..." })).toEqual(["✓✓✓>·", "Reading it..."]);
  expect(after({ step: "PARSING" })[1]).toBe(standard);
  expect(after({ step: "SAVING", message: "Saving it..." })).toEqual(["✓✓✓✓>", standard]);
  expect(after({ step: "VALIDATING", message: "Once more" })).toEqual(["✓>···", standard]);
  // An unknown step is found at -1, so all five come after it and stay pending.
  expect(after({ step: "UNKNOWN", message: "?" })).toEqual(["·····", standard]);
  // The message "Done" completes all five; the step alone would leave the last one processing.
  expect(after({ step: "SAVING", message: "Done" })).toEqual(["✓✓✓✓✓", standard]);
  const calls = heard.mock.calls.length;
  // An empty step and a missing event are both dropped before the listener, so the count of calls
  // stays the same.
  report({ step: "", message: "Nothing" });
  report(undefined);
  expect(heard).toHaveBeenCalledTimes(calls);
});
