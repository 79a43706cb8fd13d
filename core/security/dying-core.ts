/**
 * A core without a window that dies at a chosen write, so that tests can see what an interruption
 * leaves. It does the steps it is given and prints their answers with the number of writes it took.
 */
import fs from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { ConfigService } from "../app/config";
import { type OsName, usePlatform } from "../platform/platform";
import { EncryptionService } from "../store/encryption";
import { keepFinishedVault } from "./key-ring-setup";
import { OnboardingService } from "./onboarding-service";
import { SecurityService } from "./security-service";
import { useTestComputer } from "./test-computer";

type Step = keyof typeof steps;

export interface DyingCoreTask {
  folder: string;
  osName: OsName;
  steps: [Step, string?][];
  /** Which write it doesn't live to see; none when left out. */
  diesAt?: number;
}

export interface DyingCoreAnswer {
  answers: unknown[];
  writes: number;
}

const security = SecurityService.getInstance();

const steps = {
  setUp: (password: string) => OnboardingService.getInstance().setupMasterPassword(password),
  /** What the wizard does after a restart. */
  setUpIfAsked: (password: string) =>
    ConfigService.getInstance().getOnboardingStep() !== "password" || steps.setUp(password),
  signIn: (password: string) => security.authenticate(password),
  unlock: async () => (await security.authenticateWithBiometrics()).success,
  signOut: () => security.performCleanup(),
  adoptPassword,
};

/** As if another computer had changed the master password. */
async function adoptPassword(password: string): Promise<boolean> {
  const encryption = EncryptionService.getInstance();
  const cloudSalt = encryption.generateSalt();
  const passwordKey = await encryption.derivePasswordKey(password, cloudSalt);
  const { bek } = security.getBackupKeys();
  const cloudEbkBase64 = encryption.createEscrowKey(bek as Buffer, passwordKey).toString("base64");
  return (await security.updatePasswordFromCloud({ password, cloudSalt, cloudEbkBase64 })).ok;
}

let writes = 0;
const task: DyingCoreTask = JSON.parse(process.argv[2] as string);

function aboutToWrite(): void {
  writes += 1;
  if (writes === task.diesAt) process.kill(process.pid, "SIGKILL");
}

/** Every file of the core, credentials included, is replaced by a rename or removed. */
function watchFiles(): void {
  const { renameSync, rmSync } = fs;
  fs.renameSync = (from, to) => {
    aboutToWrite();
    renameSync(from, to);
  };
  fs.rmSync = (path, options) => {
    if (fs.existsSync(path)) aboutToWrite();
    rmSync(path, options);
  };
  syncBuiltinESMExports();
}

/** The device keeps or seals a key in a process of its own. */
function watchDevice(): void {
  const computer = useTestComputer({ folder: task.folder, osName: task.osName });
  const { deviceUnlock } = computer;
  usePlatform({
    ...computer,
    deviceUnlock: {
      ...deviceUnlock,
      run(program, line, limitMs) {
        if (/"action":"(setup|update)"/.test(line)) aboutToWrite();
        return deviceUnlock.run(program, line, limitMs);
      },
    },
  });
}

watchDevice();
keepFinishedVault();
watchFiles();
const answers: unknown[] = [];
for (const [step, argument = ""] of task.steps) answers.push(await steps[step](argument));
process.stdout.write(JSON.stringify({ answers, writes } satisfies DyingCoreAnswer));
