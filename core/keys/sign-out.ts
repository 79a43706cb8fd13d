/** How work around a session ends it, without knowing the sign-in that stands above it. */

interface SignOutService {
  logout(): Promise<void>;
  performCleanup(options: { releaseLock: boolean }): Promise<void>;
}

let find: () => SignOutService = () => {
  throw new Error("Nobody has said who signs out");
};

export function provideSignOut(service: () => SignOutService): void {
  find = service;
}

export function signOutService(): SignOutService {
  return find();
}
