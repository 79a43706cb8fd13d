/** What stands in an open record dialog, and what becomes of it: it is loaded, changed and saved. */
import { useEffect, useState } from "react";
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import { capitalized } from "../../../common/text";
import { trackRecord } from "../analytics";
import { logger } from "../bridge/logger";
import { useLatestAnswer } from "../latest-answer";
import { messageOf } from "../message-of";
import { useSnackbar } from "../snackbar";
import {
  type AnyForm,
  type AnyValues,
  draftOf,
  emptyDraft,
  problemOf,
  recordOf,
} from "./record-form";

export type RecordDialogMode = "add" | "edit" | "view";

interface OpenRecordOptions {
  form: AnyForm;
  mode: RecordDialogMode;
  recordId?: number;
  start?: Partial<AnyValues>;
  onSaved(): void;
  onFailed?(): void;
  onEdit?(): void;
  onClose(): void;
}

export function useOpenRecord(options: OpenRecordOptions) {
  const { form, recordId, onSaved, onFailed, onClose } = options;
  const [mode, setMode] = useState(options.mode);
  const [draft, setDraft] = useState(
    () => ({ ...emptyDraft(form), ...options.start }) as AnyValues,
  );
  const [original, setOriginal] = useState(draft);
  const [state, setState] = useState<"loading" | "unloaded" | "ready" | "saving">(
    options.mode === "add" ? "ready" : "loading",
  );
  const [problem, setProblem] = useState("");
  const { showSnackbar } = useSnackbar();
  const latest = useLatestAnswer();

  const fail = (reason: string | undefined, undone: "load" | "create" | "update") => {
    setProblem(reason || `Unable to ${undone} ${form.called}.`);
    onFailed?.();
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, since each record has its own dialog
  useEffect(() => {
    if (mode === "add") return;
    const endUnloaded = (reason: string | undefined) => {
      setState("unloaded");
      fail(reason, "load");
    };
    if (recordId === undefined) return endUnloaded(undefined);
    latest.ask(
      form.load(recordId),
      (answer) => {
        if (!answer.success) return endUnloaded(answer.error);
        const stored = draftOf(form, answer);
        setDraft(stored);
        setOriginal(stored);
        setState("ready");
      },
      (error) => endUnloaded(reasonOf(error)),
    );
  }, []);

  const change = (changesOf: (last: AnyValues) => Partial<AnyValues>) =>
    setDraft((last) => {
      const next = { ...last, ...changesOf(last) } as AnyValues;
      return form.follow?.(next, last, original) ?? next;
    });

  const save = () => {
    const complete = form.complete?.(draft) ?? draft;
    setDraft(complete);
    const broken = problemOf(form, complete);
    setProblem(broken ?? "");
    if (broken) return;
    setState("saving");
    const isNew = mode === "add";
    const record = recordOf(form, complete);
    const tell = (outcome: string) => {
      if (isNew && form.event) trackRecord(form.event(complete), outcome);
    };
    const endUnsaved = (reason: string | undefined) => {
      tell("create_failed");
      fail(reason, isNew ? "create" : "update");
    };
    latest.ask(
      isNew ? form.create(record, complete) : form.update(recordId as number, record, complete),
      (answer) => {
        setState("ready");
        if (isWriteBlocked(answer)) return;
        if (!answer.success) return endUnsaved(answer.error);
        tell("created");
        const { added, updated = `${capitalized(form.called)} updated.` } = form.texts(complete);
        showSnackbar(isNew ? added : updated, "success");
        onSaved();
        onClose();
      },
      (error) => {
        setState("ready");
        endUnsaved(reasonOf(error));
      },
    );
  };

  const edit = () => {
    options.onEdit?.();
    setMode("edit");
  };
  const isChanged = JSON.stringify(draft) !== JSON.stringify(original);
  return { mode, draft, isChanged, state, problem, setProblem, change, save, edit };
}

function reasonOf(error: unknown): string {
  logger.error("RecordDialog: request failed", error);
  return messageOf(error);
}
