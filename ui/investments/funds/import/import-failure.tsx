/** Why an import failed, in words that help, and the ways on from there. */
import Alert from "@mui/material/Alert";
import AlertTitle from "@mui/material/AlertTitle";
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import type { StatementImportFailure } from "../../../../common/records/statements";
import { askSupportAbout, classifyStatementError } from "./failure-explanation";

/**
 * Takes the failure's fields without its success flag, so the dialog can spread a failure straight
 * into the props.
 */
interface ImportFailureProps extends Omit<StatementImportFailure, "success"> {
  onTryAgain(): void;
  onHelp(): void;
}

/**
 * Keeps no state of its own: the text is worked out from the error on each render, and both ways
 * on are left to the dialog, which holds the upload and the help.
 */
export function ImportFailure(props: ImportFailureProps) {
  const { error, folioNumber, onTryAgain, onHelp } = props;
  const explanation = classifyStatementError(error, folioNumber);
  // The suggestions may be absent, and then no list is drawn. The two flags decide which buttons
  // join Try Again, and the support button passes on the whole explanation, not just these parts.
  const { title, body, suggestions, showHelp, showSupport } = explanation;
  return (
    <>
      <Alert severity="error">
        <AlertTitle>{title}</AlertTitle>
        {body}
        {suggestions && (
          <Box component="ul" sx={{ mt: 1, mb: 0, pl: 2.5 }}>
            {suggestions.map((suggestion) => (
              <li key={suggestion}>{suggestion}</li>
            ))}
          </Box>
        )}
      </Alert>
      <Box sx={{ display: "flex", flexWrap: "wrap", gap: 1, mt: 2 }}>
        <Button variant="outlined" autoFocus onClick={onTryAgain}>
          Try Again
        </Button>
        {showHelp && (
          <Button variant="text" onClick={onHelp}>
            How to get the right statement?
          </Button>
        )}
        {showSupport && (
          <Button variant="text" onClick={() => askSupportAbout(explanation)}>
            Contact support
          </Button>
        )}
      </Box>
    </>
  );
}
