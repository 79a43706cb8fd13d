/** Deletes folios, and sets whose they are. Every refusal comes before anything is written. */
import type { MessageFailure, MessageResult } from "../../../common/records/results";
import { isId } from "../../../common/text";
import { logger } from "../../app/log";
import { getProfileById } from "../../records/family/household-people";
import { selectAccounts } from "../portfolio/accounts";
import { MutualFundFolioProfileRepository } from "../store/folio-owners";
import { FolioRepository } from "../store/folios";

const folios = new FolioRepository();
const owners = new MutualFundFolioProfileRepository();

export function deleteFolio(folioId: number): MessageResult {
  const refusal = refusalOfFolio(folioId);
  if (refusal) return refusal;
  folios.deleteFolios([folioId]);
  logger.info(`[MutualFundDeleteService] Deleted folio id=${folioId}`);
  return { success: true };
}

export function deleteByProfile(profileId: number): MessageResult<{ deletedFolioCount: number }> {
  if (!isId(profileId)) return refuse("Invalid profile id.");
  const count = deleteAccount(String(profileId));
  if (count === 0) return refuse("No folios found for this family member.");
  logger.info(`[MutualFundDeleteService] Deleted ${count} folio(s) for profile id=${profileId}`);
  return { success: true, deletedFolioCount: count };
}

export function deleteNonLinkedFolios(): MessageResult<{ deletedFolioCount: number }> {
  const count = deleteAccount("NON_LINKED");
  if (count === 0) return refuse("No unlinked folios found.");
  logger.info(`[MutualFundDeleteService] Deleted ${count} unlinked folio(s)`);
  return { success: true, deletedFolioCount: count };
}

/** From then on no import changes the owner. */
export function setFolioProfile(folioId: number, profileId: number): MessageResult {
  if (!isId(folioId)) return refuse("Invalid folio id.");
  if (!isId(profileId)) return refuse("Invalid profile id.");
  const refusal = refusalOfFolio(folioId);
  if (refusal) return refusal;
  if (!getProfileById(profileId)) return refuse("Family member not found.");
  owners.setFromUser(folioId, profileId);
  logger.info(`[MutualFundFolioLinkService] Linked folio id=${folioId} to profile id=${profileId}`);
  return { success: true };
}

export function unlinkFolio(folioId: number): MessageResult {
  const refusal = refusalOfFolio(folioId);
  if (refusal) return refusal;
  owners.clearProfile(folioId);
  logger.info(`[MutualFundFolioLinkService] Unlinked folio id=${folioId}`);
  return { success: true };
}

function deleteAccount(identifier: string): number {
  const folioIds = selectAccounts([identifier]).flatMap((account) => account.folioIds);
  if (folioIds.length > 0) folios.deleteFolios(folioIds);
  return folioIds.length;
}

function refusalOfFolio(folioId: number): MessageFailure | undefined {
  if (!isId(folioId)) return refuse("Invalid folio id.");
  return folios.getFolioById(folioId) ? undefined : refuse("Folio not found.");
}

function refuse(message: string): MessageFailure {
  return { success: false, message };
}
