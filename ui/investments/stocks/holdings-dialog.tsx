/** Everything in one demat account, and the login that it is kept up to date with. */
import Box from "@mui/material/Box";
import Chip from "@mui/material/Chip";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { memo, useState } from "react";
import type { DematAccountView } from "../../../common/records/stocks";
import { initialOf } from "../../../common/text";
import { maskBoid } from "../../shell/privacy/masking";
import { usePrivacy } from "../../shell/privacy/privacy-provider";
import { InlineSensitiveEmail, InlineSensitiveName } from "../../shell/privacy/sensitive-data";
import { DetailRow, InsuranceFieldRow } from "../../shell/records/details";
import { StoredLogin } from "../../shell/stored-login";
import { usePages } from "../../shell/tables/pages";
import { WideDialog } from "../wide-dialog";
import { HoldingsTable } from "./holdings-table";
import { HIDDEN_SHARES } from "./stock-values";
import { ValueToday } from "./value-today";

interface DpHoldingsModalProps {
  /**
   * With null nothing is drawn, even while `open` is true.
   */
  item: DematAccountView | null;
  open: boolean;
  onClose(): void;
}

/**
 * Kept outside the component so that each render passes the same array to `usePages`.
 */
const ROWS_PER_PAGE = [10, 25, 50, 100] as const;

/**
 * Takes everything from the `item` it is given and loads nothing itself. The holdings are cut into
 * pages first, and only the lines of the page shown are turned into what HoldingsTable expects.
 */
export const DpHoldingsModal = memo(({ item, open, onClose }: DpHoldingsModalProps) => {
  const { isDataHidden } = usePrivacy();
  /** The account whose login is looked at. */
  const [loginOf, setLoginOf] = useState<number | null>(null);
  // Runs before it is known whether there is an account, hence the empty list. The account's id
  // goes along so that the pages are tied to the account and not to the dialog, which stays
  // mounted while `item` changes.
  const { shown, pager } = usePages(item?.holdings ?? [], {
    sizes: ROWS_PER_PAGE,
    anewWith: [item?.id],
  });
  // Can't be moved up: an early return before the hooks would change their number between renders,
  // which React forbids.
  if (!item) return null;
  // The login is shown only while `loginOf` equals this `id`. If account 7 had its login open and
  // `item` becomes account 8, 7 no longer matches and 8 starts without it. A `credentialId` of
  // null means that there is no stored login, so neither the chip nor the login appears.
  const { id, boid, dpName, holderDisplayName, holderEmail, credentialId } = item;
  // Either an element or plain text, used for the title here and again for the stored login. The
  // holder goes through the sensitive name component, while the DP name is shown as it is.
  const name = holderDisplayName ? (
    <InlineSensitiveName value={holderDisplayName} />
  ) : (
    dpName || "Unnamed"
  );
  // Without an address this stays null or an empty string, and React draws nothing for either.
  const email = holderEmail && <InlineSensitiveEmail value={holderEmail} />;
  return (
    <WideDialog
      open={open}
      onClose={onClose}
      width={900}
      mark={
        <Box aria-hidden sx={initial}>
          {initialOf(holderDisplayName || dpName || "Unknown")}
        </Box>
      }
      title={name}
      subtitle={email}
      action={
        credentialId !== null && (
          <Chip
            variant="outlined"
            label="View login credentials"
            onClick={() => setLoginOf(id)}
            sx={{ mt: 0.75 }}
          />
        )
      }
    >
      <Box sx={{ display: "grid", gridTemplateColumns: "minmax(0, 1fr)", gap: 2, mb: 3 }}>
        <InsuranceFieldRow>
          <DetailRow label="DP name">{dpName}</DetailRow>
          <DetailRow label="BOID">{maskBoid(boid, isDataHidden)}</DetailRow>
        </InsuranceFieldRow>
        <InsuranceFieldRow>
          <ValueToday label="Total value" value={item.totalValue} dayChange={item.dayChange} />
          <DetailRow label="Holdings">{String(item.holdingsCount)}</DetailRow>
        </InsuranceFieldRow>
      </Box>
      {item.holdings.length === 0 ? (
        <Typography variant="body2">No holdings data available.</Typography>
      ) : (
        <>
          <HoldingsTable
            sharesLabel="Shares"
            hiddenShares={HIDDEN_SHARES}
            lines={shown.map((holding) => ({
              ...holding,
              name: holding.instrumentName ?? holding.isinDescription ?? "—",
              shares: holding.currentBalance,
              price: holding.closePrice,
            }))}
          />
          {pager}
        </>
      )}
      {loginOf === id && credentialId !== null && (
        <StoredLogin
          name={name}
          details={email}
          credentialId={credentialId}
          onClose={() => setLoginOf(null)}
        />
      )}
    </WideDialog>
  );
});

/**
 * A function of the theme, so that colours and radius follow a change of it. `flexShrink: 0` keeps
 * the square 40 wide when a long title presses on it.
 */
const initial = ({ palette, custom }: Theme) => ({
  flexShrink: 0,
  display: "grid",
  placeItems: "center",
  width: 40,
  height: 40,
  borderRadius: custom.borderRadius.md,
  fontWeight: custom.config.typography.weights.semibold,
  color: palette.primary.contrastText,
  backgroundColor: palette.primary.main,
});
