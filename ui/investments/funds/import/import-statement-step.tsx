/** Ends the first run with the household's first figures, or without them: they can wait. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import Divider from "@mui/material/Divider";
import Link from "@mui/material/Link";
import Skeleton from "@mui/material/Skeleton";
import Typography from "@mui/material/Typography";
import { useState } from "react";
import { track } from "../../../shell/analytics";
import { useFocusAfter } from "../../../shell/focus-return";
import { MinimalistIcon } from "../../../shell/icons";
import { unlessQuick } from "../../../shell/page/loading";
import { ImportStatementModal } from "./import-statement-dialog";
import { ImportedPortfolio, useImportedPortfolio } from "./imported-portfolio";

interface ImportStatementStepProps {
  /** Leads out of the first run. */
  onFinish(): void;
  /** The way out has been taken. */
  loading: boolean;
}

/**
 * Has three views, and a portfolio wins over loading: during a reload after another import the
 * earlier figures stay visible and only the buttons are disabled. The placeholder shows just while
 * there are no figures yet. The import dialog stands outside these views and stays mounted, so its
 * listener triggers a load even after it was closed.
 */
export function ImportStatementStep({ onFinish, loading }: ImportStatementStepProps) {
  const { portfolio, isLoading, load } = useImportedPortfolio();
  const [isImporting, setImporting] = useState(false);
  // Separate from isImporting, since the notice opens on top of the import dialog and can be
  // closed without closing that.
  const [isBlocked, setBlocked] = useState(false);
  // Counts openings of the import dialog, not finished imports. It numbers the tracked events and
  // also keeps focus from being moved before the first opening.
  const [attempts, setAttempts] = useState(0);
  // Not before the first one: whoever has just come here begins at the top.
  const importButton = useFocusAfter<HTMLButtonElement>(attempts > 0 && (isImporting || isLoading));
  // For the buttons beneath the figures, which stay on screen during a reload. The view without
  // figures needs only the loading prop, as it isn't shown while the portfolio is being read.
  const disabled = loading || isLoading;

  const openImport = () => {
    // The state changes only with the next render, so the new number is worked out first and used
    // for both. The first opening is 0 + 1, tracked as attempt 1.
    const attempt = attempts + 1;
    setAttempts(attempt);
    track("onboarding_mutual_fund_statement_import_opened", { attempt });
    setImporting(true);
  };
  // Leaves the same way as go below; only the event differs, so that leaving from the view without
  // figures can be told from leaving with them.
  const skip = () => {
    track("onboarding_mutual_fund_statement_import_skip");
    onFinish();
  };
  const go = () => {
    track("onboarding_go_to_zelvanti");
    onFinish();
  };

  // Built once because both views use it, each with its own way out beneath. The view that is
  // loading doesn't show it.
  const later = (
    <>
      <Divider sx={{ mt: 4, mb: 2 }} />
      <Typography variant="body2" sx={{ mb: 2 }}>
        You can connect your stocks, ETFs, EPF, and add insurance, documents and more inside the
        app.
      </Typography>
    </>
  );

  return (
    <>
      {portfolio ? (
        <>
          <ImportedPortfolio {...portfolio} />
          <Button
            ref={importButton}
            fullWidth
            variant="outlined"
            disabled={disabled}
            onClick={openImport}
            startIcon={<MinimalistIcon name="plus" size="base" />}
            sx={{ mt: 2, borderStyle: "dashed", boxShadow: "none" }}
          >
            Add another mutual fund statement from family
          </Button>
          {later}
          <Button
            variant="outlined"
            disabled={disabled}
            onClick={go}
            endIcon={<MinimalistIcon name="arrow-right" size="base" />}
          >
            Go to Zelvanti
          </Button>
        </>
      ) : isLoading ? (
        <Box role="status" aria-label="Loading" sx={unlessQuick}>
          <Skeleton variant="rounded" height={140} />
        </Box>
      ) : (
        <>
          <Typography sx={{ mb: 3 }}>
            Let's get your CAS statement from CAMS+KFintech to import here. CAS statement includes
            all your mutual funds across brokers and AMCs at one place. This takes a few minutes.
          </Typography>
          <Button
            ref={importButton}
            variant="contained"
            size="large"
            disabled={loading}
            onClick={openImport}
          >
            Get Started
          </Button>
          {later}
          <Link component="button" type="button" disabled={loading} onClick={skip}>
            I'll do this later. Go to Zelvanti.
          </Link>
        </>
      )}
      <ImportStatementModal
        isOnboarding
        open={isImporting}
        onClose={() => setImporting(false)}
        onSuccess={load}
        onWriteBlocked={() => setBlocked(true)}
      />
      {isBlocked && (
        <OnboardingImportWriteBlockedDialog
          onClose={() => setBlocked(false)}
          onGo={() => {
            // Both dialogs are closed before leaving: the way out may take a while, which the
            // loading prop reports, and neither should cover the page meanwhile.
            setBlocked(false);
            setImporting(false);
            // Counts as going on to the application, not as skipping, though the import didn't
            // happen.
            go();
          }}
        />
      )}
    </>
  );
}

/**
 * Closing leaves the import dialog open for another try, while going on ends the first run.
 */
interface WriteBlockedDialogProps {
  onClose(): void;
  onGo(): void;
}

/**
 * Material UI also calls onClose for Escape and a click on the backdrop, so both do the same as
 * the Close button. The primary button has the focus, so Enter leads on to the application.
 */
function OnboardingImportWriteBlockedDialog({ onClose, onGo }: WriteBlockedDialogProps) {
  return (
    <Dialog open onClose={onClose} maxWidth="xs" aria-labelledby="import-blocked">
      <DialogTitle id="import-blocked">Unable to connect to Google Drive</DialogTitle>
      <DialogContent>
        <Typography variant="body2">
          Unable to import this statement. Try again in a moment, or go to Zelvanti and import later
          from Mutual Funds.
        </Typography>
      </DialogContent>
      <DialogActions>
        <Button variant="text" onClick={onClose}>
          Close
        </Button>
        <Button variant="contained" autoFocus onClick={onGo}>
          Go to Zelvanti
        </Button>
      </DialogActions>
    </Dialog>
  );
}
