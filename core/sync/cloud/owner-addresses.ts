/** By which addresses a vault may name the account whose drive it lies in. */
import { normalizeEmail } from "../../../common/text";
import { findBoard, type OpenDrive } from "./cloud-vault";

/**
 * The account's present one, and the one that the board names: people change their address, and their
 * vault goes on with the old one. A relative's drive holds copies of the vault, but never its board.
 */
export async function readOwnerAddresses(drive: OpenDrive): Promise<string[]> {
  const { board } = (await findBoard(drive)) ?? {};
  return [drive.email, board?.primaryAccount ?? drive.email].map(normalizeEmail);
}
