/** Keeps a typed password out of state that outlives its screen. */
import { useCallback, useEffect, useRef, useState } from "react";
import { logger } from "./bridge/logger";

export class SecurePassword {
  private constructor(private value: string) {}

  static fromString(text: string): SecurePassword {
    return new SecurePassword(text);
  }

  getValue(): string {
    return this.value;
  }

  clear(): void {
    this.value = "";
  }
}

/** For a password field: whatever is replaced, dropped or left behind is cleared. */
export function useSecurePassword() {
  const [holder, setHolder] = useState<SecurePassword | null>(null);
  const current = useRef<SecurePassword | null>(null);

  const setPassword = useCallback((text: string) => {
    current.current?.clear();
    current.current = SecurePassword.fromString(text);
    setHolder(current.current);
  }, []);
  const drop = useCallback(() => {
    if (!current.current) return;
    current.current.clear();
    current.current = null;
    // Not at every change: the lines would count the letters of the password.
    logger.info("SecurePassword: password reference cleared");
  }, []);
  const clearPassword = useCallback(() => {
    drop();
    setHolder(null);
  }, [drop]);
  useEffect(() => drop, [drop]);

  return {
    password: holder?.getValue() ?? "",
    setPassword,
    clearPassword,
    hasPassword: holder !== null,
  };
}
