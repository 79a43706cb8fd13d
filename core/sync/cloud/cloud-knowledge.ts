/**
 * What this computer knows of the vault's copy in the primary account's Drive. The board there names
 * a data version, but two computers can reach the same number with different edits; so each one
 * remembers the last board that its own data agreed with, in a small file beside the database. Never
 * inside it: there it would travel to the other computer with the data.
 */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { writeJsonAtomic } from "../../app/atomic-write";
import { logger } from "../../app/log";
import { PathManager } from "../../app/paths";
import { platform } from "../../platform/platform";
import { DatabaseService } from "../../store/database";
import type { SyncStateFile } from "./cloud-vault";

/** The part of a board that tells it from every other one. */
export interface KnownBoard {
  /** The data version it names, as far as this computer's data agrees with it. */
  dbVersion: number;
  /** When it was written and by which computer; null when the drive had no usable board. */
  lastModifiedAt: string | null;
  lastModifiedByDevice: string | null;
}

interface Knowledge {
  /** The database that was there; null in notes from before it was written down. */
  database: string | null;
  board: KnownBoard;
  /**
   * When this computer wrote its last boards. The answer may have been lost, or a late upload have
   * brought an older one back; but one that isn't here counts as foreign, even under this computer's
   * name: its disk was put back to an earlier day.
   */
  ownBoards: string[];
  /** The next board names this computer alone, so that every other one looks at the data anew. */
  startsNewBoard: boolean;
  /**
   * Set when the lock was taken from another computer, whose last upload may still arrive and
   * overwrite the image it knew. Until a bundle names a new one, images go to a new object.
   */
  newImages: Record<string, { fileId: string; isNamed: boolean }> | null;
  /** After a take-over the board becomes a new file too. */
  replacesBoard: boolean;
  /** Images that were sent from here since this computer's last board. */
  imagesWithoutBoard: string[];
  /**
   * Images that went out from here or were taken over: all that they hold is in the local data, or in
   * a copy kept aside. Where there is no board, any other one is somebody else's work.
   */
  images: string[];
  /** Databases that were kept aside with unsent edits, and that the user has read of. */
  knownCopies: string[];
}

/** Below every data version: everything here is still to be sent. */
const NOTHING_SENT = -1;

/** Without the file nothing here counts as sent: at worst, data is kept aside that the cloud has too. */
const NOTHING_KNOWN: Knowledge = {
  database: null,
  board: { dbVersion: NOTHING_SENT, lastModifiedAt: null, lastModifiedByDevice: null },
  ownBoards: [],
  startsNewBoard: false,
  newImages: null,
  replacesBoard: false,
  imagesWithoutBoard: [],
  images: [],
  knownCopies: [],
};

const MOST_OWN_BOARDS = 50;
const MOST_IMAGES = 50;

export class CloudKnowledge {
  private static instance: CloudKnowledge | null = null;

  static getInstance(): CloudKnowledge {
    CloudKnowledge.instance ??= new CloudKnowledge();
    return CloudKnowledge.instance;
  }

  // --- how this computer's data stands -----------------------------------------------------------

  /** True while the open vault holds anything that the primary drive lacks. */
  isPrimaryBehind(): boolean {
    const database = DatabaseService.getInstance();
    return database.isOpen() && !this.primaryHasVersion(database.getCurrentVersion());
  }

  primaryHasVersion(version: number): boolean {
    return this.read().board.dbVersion === version;
  }

  /** When the vault was last backed up there, by whichever computer, as far as this one knows. */
  boardWrittenAt(): string | null {
    return this.read().board.lastModifiedAt;
  }

  /** Does the board stand for data that this computer has to take over first? */
  isNewerThanLocal(board: SyncStateFile, localVersion: number): boolean {
    if (this.isForeign(board) && this.hasUnsentEdits(localVersion, board)) return true;
    return localVersion < board.dbVersion;
  }

  /**
   * Does the local data hold anything that can't be in the data of that board? Also what was sent
   * counts, when the board's writer had taken over before it arrived.
   */
  hasUnsentEdits(localVersion: number, board: SyncStateFile | null): boolean {
    const { board: known } = this.read();
    return localVersion > known.dbVersion || !buildsOn(board, known);
  }

  /** This computer was stopped between the image and its board: the one on the drive is another's. */
  lacksBoard(imageFileId: string): boolean {
    return this.read().imagesWithoutBoard.includes(imageFileId);
  }

  /** By the random bytes that it begins with. */
  knowsImage(seal: string): boolean {
    return this.read().images.includes(seal);
  }

  /** It was the last one that was taken over or sent, and nothing has changed here since. */
  isLocalData({ seal, version }: { seal: string; version: number }, localVersion: number): boolean {
    return this.read().images[0] === seal && version === localVersion;
  }

  private isForeign({ lastModifiedAt }: SyncStateFile): boolean {
    const { board: known, ownBoards } = this.read();
    return lastModifiedAt !== known.lastModifiedAt && !ownBoards.includes(lastModifiedAt);
  }

  // --- what freshness check, swap and restore found out -----------------------------------------

  /** The local data is at least as new as this board's. */
  acceptBoard(board: SyncStateFile): void {
    this.change({ board: identityOf(board) });
  }

  /**
   * This computer's data now is the data of that board and image: swapped in, or restored. To be
   * called once it lies in its place.
   */
  tookOver(board: KnownBoard, imageSeal?: string): void {
    // What is noted of the database before it goes on for this one.
    const noted = this.readNote();
    const images = imageSeal ? withNewest(noted.images, imageSeal, MOST_IMAGES) : noted.images;
    this.write({ ...noted, board, images });
  }

  /** Does the board tell of that image's data? */
  isBoardOf(
    image: { fileId: string; version: number } | null,
    board: SyncStateFile | null,
  ): boolean {
    const isFitting = board !== null && image !== null && board.dbVersion <= image.version;
    return isFitting && !this.lacksBoard(image.fileId);
  }

  /**
   * A vault from the cloud was installed on this computer. What an earlier one has left is worth
   * nothing, but for the copies kept aside: the user has read of them.
   */
  restored(image: { fileId: string; version: number; seal: string }, board: SyncStateFile | null) {
    this.write({ ...NOTHING_KNOWN, knownCopies: this.readNote().knownCopies });
    const isBoardRight = this.isBoardOf(image, board);
    if (board && !isBoardRight) this.startNewBoard();
    this.tookOver(knownOf(board, isBoardRight, image.version), image.seal);
  }

  /** The drive has nothing to compare with, so all of the local data is still to be sent. */
  nothingSent(lastModifiedAt: string | null = null): void {
    this.change({
      board: { dbVersion: NOTHING_SENT, lastModifiedAt, lastModifiedByDevice: null },
    });
  }

  startNewBoard(): void {
    this.change({ startsNewBoard: true });
  }

  /** Before the lock is taken from another computer. */
  lockIsBeingTakenOver(): void {
    const unnamed = Object.entries(this.read().newImages ?? {}).filter(
      ([, { isNamed }]) => !isNamed,
    );
    this.change({ newImages: Object.fromEntries(unnamed), replacesBoard: true });
  }

  // --- what a backup needs and reports ----------------------------------------------------------

  /** The image object to overwrite in that account's drive; null asks for a new one. */
  imageToOverwrite(driveEmail: string, namedByBundle: string | null): string | null {
    const { newImages } = this.read();
    if (!newImages) return namedByBundle;
    const own = newImages[driveEmail];
    return own?.isNamed ? namedByBundle : (own?.fileId ?? null);
  }

  /** Before the upload, because its answer may never come. */
  imageIsBeingSent(seal: string | null): void {
    const { images } = this.read();
    if (seal && !images.includes(seal))
      this.change({ images: withNewest(images, seal, MOST_IMAGES) });
  }

  imageSent(driveEmail: string, fileId: string): void {
    const { newImages, imagesWithoutBoard } = this.read();
    if (!imagesWithoutBoard.includes(fileId)) {
      this.change({ imagesWithoutBoard: [...imagesWithoutBoard, fileId] });
    }
    if (!newImages || newImages[driveEmail]?.isNamed) return;
    this.change({ newImages: { ...newImages, [driveEmail]: { fileId, isNamed: false } } });
  }

  /** The bundle becomes a new file as well, for the same reason. */
  replacesBundle(driveEmail: string): boolean {
    const { newImages } = this.read();
    return newImages !== null && !newImages[driveEmail]?.isNamed;
  }

  /** The bundle now names the image that was sent last. */
  bundleSent(driveEmail: string): void {
    const { newImages } = this.read();
    const own = newImages?.[driveEmail];
    if (!own || own.isNamed) return;
    this.change({ newImages: { ...newImages, [driveEmail]: { ...own, isNamed: true } } });
  }

  /**
   * The board whose computers the next one goes on listing; null when it names this one alone. That
   * is also so when another computer was still writing while this one took over: its last edits
   * aren't here, and it has to look at the data anew.
   */
  boardToContinue(found: SyncStateFile | null): SyncStateFile | null {
    return found && !this.read().startsNewBoard && !this.isForeign(found) ? found : null;
  }

  /**
   * Now, or right after this computer's last backup if its clock has been put back since: other
   * computers go by the order of these times.
   */
  timeOfNextBoard(found: SyncStateFile | null, deviceId: string): string {
    const entry = found?.devices.find((device) => device.deviceId === deviceId);
    const earlier = [this.read().ownBoards[0], entry?.lastSyncedAt];
    const times = earlier.map((time) => Date.parse(time ?? "") + 1 || 0);
    return new Date(Math.max(platform().clock.now(), ...times)).toISOString();
  }

  /** Before the upload, because its answer may never come. */
  boardIsBeingSent({ lastModifiedAt }: Pick<SyncStateFile, "lastModifiedAt">): void {
    const { ownBoards } = this.read();
    this.change({ ownBoards: withNewest(ownBoards, lastModifiedAt, MOST_OWN_BOARDS) });
  }

  replacesBoard(): boolean {
    return this.read().replacesBoard;
  }

  boardSent(board: BoardIdentity): void {
    this.change({
      board: identityOf(board),
      startsNewBoard: false,
      replacesBoard: false,
      imagesWithoutBoard: [],
    });
  }

  // --- databases kept aside -----------------------------------------------------------------------

  isCopyKnown(fileName: string): boolean {
    return this.read().knownCopies.includes(fileName);
  }

  copyIsKnown(fileName: string): void {
    this.change({ knownCopies: [...this.read().knownCopies, fileName] });
  }

  // --- the file ----------------------------------------------------------------------------------

  /**
   * Somebody may have put another database in the vault's place by hand. Of that one nothing is known;
   * what the note says about the drive and the user still holds.
   */
  private read(): Knowledge {
    const note = this.readNote();
    const isAboutAnother =
      note.database !== null && note.database !== DatabaseService.getInstance().getFileIdentity();
    if (!isAboutAnother) return note;
    const { board, ownBoards, images } = NOTHING_KNOWN;
    return { ...note, board, ownBoards, images };
  }

  private readNote(): Knowledge {
    const path = knowledgePath();
    if (!existsSync(path)) return NOTHING_KNOWN;
    try {
      return { ...NOTHING_KNOWN, ...JSON.parse(readFileSync(path, "utf8")) };
    } catch (error) {
      logger.error("CloudKnowledge: The file can't be read", error);
      return NOTHING_KNOWN;
    }
  }

  private change(changes: Partial<Knowledge>): void {
    this.write({ ...this.read(), ...changes });
  }

  private write(knowledge: Knowledge): void {
    const database = DatabaseService.getInstance().getFileIdentity() ?? knowledge.database;
    writeJsonAtomic(knowledgePath(), { ...knowledge, database });
  }
}

function withNewest(list: string[], item: string, most: number): string[] {
  return [item, ...list].slice(0, most);
}

function knowledgePath(): string {
  return join(PathManager.getInstance().getVaultRoot(), "cloud-knowledge.json");
}

/** What data from an image has of the drive's board: one that doesn't fit says nothing of its version. */
export function knownOf(
  board: SyncStateFile | null,
  isBoardRight: boolean,
  imageVersion: number,
): KnownBoard {
  return {
    dbVersion: board && isBoardRight ? board.dbVersion : imageVersion,
    lastModifiedAt: board?.lastModifiedAt ?? null,
    lastModifiedByDevice: board?.lastModifiedByDevice ?? null,
  };
}

type BoardIdentity = Pick<SyncStateFile, keyof KnownBoard>;

function identityOf(board: BoardIdentity): BoardIdentity {
  const { dbVersion, lastModifiedAt, lastModifiedByDevice } = board;
  return { dbVersion, lastModifiedAt, lastModifiedByDevice };
}

/** A board says when each computer last backed up, and so, which of the earlier boards it knows. */
function buildsOn(
  board: SyncStateFile | null,
  { lastModifiedAt: time, lastModifiedByDevice: writer }: KnownBoard,
): boolean {
  if (time === null) return true;
  const entry = board?.devices.find(({ deviceId }) => deviceId === writer);
  return entry !== undefined && entry.lastSyncedAt >= time;
}
