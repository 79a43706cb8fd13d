/** Finds the cloud store of an account by the provider that its e-mail row names. */
import { StorageProviderRegistry } from "../../../common/sign-in";
import { GmailDriveService } from "./drive-store";

export class StorageProviderFactory {
  static getStorageService(provider: string): GmailDriveService {
    const ids = StorageProviderRegistry.getProviderIds();
    if (!StorageProviderRegistry.isProviderSupported(provider))
      throw new Error(
        `Provider '${provider}' is not supported. Supported providers: ${ids.join(", ")}`,
      );
    if (provider.toLowerCase() === "gmail") return GmailDriveService.getInstance();
    throw new Error(`Provider '${provider}' not implemented`);
  }
}
