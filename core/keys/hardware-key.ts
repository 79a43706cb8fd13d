/** Reaches the password key through the device's own unlock, by the client of the system in use. */
import type { BiometricType } from "../../common/records/security";
import { platform } from "../platform/platform";
import type { HardwareKeyResult } from "./hardware-key-client";
import { MacHardwareKeyService } from "./mac-hardware-key";
import { WindowsHardwareKeyService } from "./windows-hardware-key";

export class HardwareKeyService {
  private static instance: HardwareKeyService | null = null;

  private readonly clients = {
    darwin: new MacHardwareKeyService(),
    win32: new WindowsHardwareKeyService(),
  };

  static getInstance(): HardwareKeyService {
    HardwareKeyService.instance ??= new HardwareKeyService();
    return HardwareKeyService.instance;
  }

  private get client(): MacHardwareKeyService | WindowsHardwareKeyService {
    return this.clients[platform().application.osName];
  }

  isAvailable(): Promise<boolean> {
    return this.client.isAvailable();
  }

  /** On Windows the answer's data is the sealed key, which the caller keeps. */
  storePDK(pdk: Uint8Array): Promise<HardwareKeyResult<string>> {
    return this.client.storePDK(pdk);
  }

  updatePDK(pdk: Uint8Array): Promise<HardwareKeyResult<string>> {
    return this.client.updatePDK(pdk);
  }

  getPDKForLogin(sealed: string | null, reason: string): Promise<HardwareKeyResult<Buffer>> {
    return this.client.getPDKForLogin(sealed, reason);
  }

  getPDKForPasswordReset(
    sealed: string | null,
    reason: string,
  ): Promise<HardwareKeyResult<Buffer>> {
    return this.client.getPDKForPasswordReset(sealed, reason);
  }

  getBiometricType(): Promise<BiometricType> {
    return this.client.getBiometricType();
  }
}
