/**
 * A computer for tests of the vault's keys: credentials in a real file, the device-unlock double as a
 * real program. Using one on a folder that another used before is what a restart is.
 */
import { createHash } from "node:crypto";
import { join } from "node:path";
import { PathManager } from "../app/paths";
import { CredentialFile } from "../platform/credential-store";
import { openDeviceUnlock } from "../platform/device-unlock";
import { usePlatform } from "../platform/platform";
import { processSealing } from "../platform/sealing";
import {
  type TestPlatform,
  type TestPlatformOptions,
  useTestPlatform,
} from "../platform/test-platform";
import { EncryptionService } from "../store/encryption";

export function useTestComputer(options: TestPlatformOptions = {}): TestPlatform {
  const plain = useTestPlatform(options);
  const { osName, isPackaged, folders } = plain.application;
  const dataFolder = folders.userData;
  const computer: TestPlatform = {
    ...plain,
    secrets: {
      store: new CredentialFile(join(dataFolder, "credentials.json")),
      ...processSealing,
    },
    deviceUnlock: openDeviceUnlock({
      osName,
      isPackaged,
      resources: process.cwd(),
      dataFolder,
    }),
  };
  usePlatform(computer);
  PathManager.getInstance().ensureDirectories();
  return computer;
}

/** For tests that type passwords by the thousand, and in which nobody tries to guess one. */
export function useQuickPasswordKeys(): void {
  const derivePasswordKey = async (password: string, salt: string) =>
    createHash("sha256").update(salt).update(password).digest();
  Object.assign(EncryptionService.getInstance(), { derivePasswordKey });
}
