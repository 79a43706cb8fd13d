/** The documents that are attached to one record. */
import { useEffect, useState } from "react";
import type {
  DocumentListResult,
  EntityTableName,
  VaultDocument,
} from "../../../common/records/documents";
import { desktopBridge } from "../bridge/desktop-shell";
import { logger } from "../bridge/logger";
import { useLatestAnswer } from "../latest-answer";
import { messageOf } from "../message-of";

const FAILURE = "Failed to fetch documents";

interface DocumentList {
  /** In the order in which they were attached; unknown until the vault has answered. */
  documents?: readonly VaultDocument[];
  /** Why it didn't. */
  error?: string;
  /** Ends when the new list is here. */
  refetch(): Promise<void>;
}

export function useDocumentList(
  table: EntityTableName,
  entityId: number,
  enabled = true,
): DocumentList {
  const record = `${table} ${entityId}`;
  const [read, setRead] = useState<Omit<DocumentList, "refetch"> & { of?: string }>({});
  const latest = useLatestAnswer();

  const refetch = () =>
    latest.ask(
      fetchDocuments(table, entityId),
      (answer) => {
        const { documents } = answer;
        if (answer.success && documents) setRead({ of: record, documents });
        else setRead({ of: record, error: (!answer.success && answer.error) || FAILURE });
      },
      (error) => {
        logger.error("Documents: list failed", error);
        setRead({ of: record, error: messageOf(error) || FAILURE });
      },
    );
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each record
  useEffect(() => {
    if (enabled) void refetch();
  }, [record, enabled]);

  // What belongs to another record never shows here, not even for a moment.
  return read.of === record ? { ...read, refetch } : { refetch };
}

async function fetchDocuments(table: EntityTableName, id: number): Promise<DocumentListResult> {
  const api = desktopBridge()?.api.document;
  return api ? api.list(table, id) : { success: false, error: "Document API not available" };
}
