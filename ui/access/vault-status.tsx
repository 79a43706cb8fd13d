/** How the vault is doing, in the title bar: its backups, and whether it can be changed. */
import { useState } from "react";
import { ReadOnlyPill } from "./read-only/read-only-pill";
import type { Logout } from "./session";
import { SyncStatusIndicator } from "./sync/sync-status-indicator";

export function VaultStatus({ isCompact, onLogout }: { isCompact: boolean; onLogout: Logout }) {
  // One trouble often makes both of them open a dialog, and the failed backup says what helps.
  const [isFailureOpen, setFailureOpen] = useState(false);
  return (
    <>
      <SyncStatusIndicator isCompact={isCompact} onFailureOpen={setFailureOpen} />
      <ReadOnlyPill isCompact={isCompact} waits={isFailureOpen} onLogout={onLogout} />
    </>
  );
}
