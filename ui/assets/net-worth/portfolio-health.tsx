/** A look ahead: what the page will tell about the household's investments. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import Chip from "@mui/material/Chip";
import Dialog from "@mui/material/Dialog";
import IconButton from "@mui/material/IconButton";
import Typography from "@mui/material/Typography";
import { useId, useState } from "react";
import { track } from "../../shell/analytics";
import { InsightHeaderPillButton } from "../../shell/charts/header-pill";
import { MinimalistIcon } from "../../shell/icons";
import { insuranceFormSectionTitleSx } from "../../shell/records/look";

/**
 * Offers a button that opens a dialog with fixed promises; no figure of the household is read
 * here. The header link holds the open state and passes it down, and the dialog only asks to be
 * closed through `onClose`. The texts in this list also serve as React keys, so each must differ
 * from the others.
 */
const PROMISES = [
  "Track performance and benchmark comparison",
  "Asset allocation and concentration checks",
  "Savings and investment patterns",
  "Actionable insights across mutual funds, stocks, and more",
];

/**
 * Brings its own dialog along, so whoever places the button needs no state or handler for it.
 */
export function NetWorthPortfolioHealthHeaderLink() {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <InsightHeaderPillButton
        label="Portfolio Health"
        icon="activity"
        tooltip="View portfolio health"
        onClick={() => {
          // Counts openings only; closing the dialog sends no event.
          track("networth_portfolio_health_clicked");
          setOpen(true);
        }}
      />
      <PortfolioHealthComingSoonModal open={isOpen} onClose={() => setOpen(false)} />
    </>
  );
}

interface PortfolioHealthComingSoonModalProps {
  open: boolean;
  /**
   * Called from three places: the dialog itself on Escape or a click beside it, the cross, and the
   * button at the bottom.
   */
  onClose(): void;
}

/**
 * Stays mounted while closed and is steered by `open` alone, which lets the dialog play its
 * closing transition before its content goes.
 */
function PortfolioHealthComingSoonModal({ open, onClose }: PortfolioHealthComingSoonModalProps) {
  // Gives the dialog its heading as a name; a generated id cannot clash with another one on the
  // page.
  const titleId = useId();
  // The paper fills the width it gets, up to 380px. The negative margin of the cross makes up for
  // the padding of an icon button, so the icon lines up with the content's edge and the row does
  // not grow taller.
  return (
    <Dialog
      open={open}
      onClose={onClose}
      aria-labelledby={titleId}
      slotProps={{ paper: { sx: { width: "100%", maxWidth: 380, p: 3 } } }}
    >
      <Box sx={{ display: "flex", alignItems: "center", justifyContent: "space-between" }}>
        <Chip label="Coming soon" size="small" color="info" variant="outlined" />
        <IconButton aria-label="Close" onClick={onClose} sx={{ m: -1 }}>
          <MinimalistIcon name="x" />
        </IconButton>
      </Box>
      <Typography id={titleId} variant="h4" component="h2" sx={{ mt: 2 }}>
        Portfolio Health
      </Typography>
      <Typography variant="body2">
        See how your household is doing and what needs attention.
      </Typography>
      <Typography component="h3" sx={[insuranceFormSectionTitleSx, { mt: 2.5 }]}>
        What you'll get
      </Typography>
      <Typography component="ul" variant="body2" sx={{ mt: 1, mb: 3, pl: 2.5 }}>
        {PROMISES.map((promise) => (
          <li key={promise}>{promise}</li>
        ))}
      </Typography>
      <Button variant="contained" fullWidth onClick={onClose}>
        Got it
      </Button>
    </Dialog>
  );
}
