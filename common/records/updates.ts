/** Where the application's own updates stand. */

export interface UpdateStatus {
  checking: boolean;
  available: boolean;
  downloaded: boolean;
  version?: string;
  releaseDate?: string;
  releaseNotes?: string;
  error?: string;
}

/** `show` is true once, at the first start after an update. */
export interface PostUpdateInfo {
  show: boolean;
  version: string;
}
