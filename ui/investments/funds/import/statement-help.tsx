/** How to get a statement: the registrar sends it by e-mail to whoever asks for it. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogContent from "@mui/material/DialogContent";
import Link from "@mui/material/Link";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import { desktopBridge } from "../../../shell/bridge/desktop-shell";
import { logger } from "../../../shell/bridge/logger";
import { type IconName, MinimalistIcon } from "../../../shell/icons";
import { openExternal } from "../../../shell/links";
import { CloseButton } from "./close-button";
import { CAMS_CAS_URL } from "./import-texts";

/**
 * Explains how to ask for a statement and opens the registrar's site for it. The section offers a
 * button that tries the desktop app's portal window first and falls back to an external link,
 * while the dialog gives the steps for doing it by hand and links to the site directly. The
 * dialog's further advice is drawn from a table of blocks. Nothing here keeps state: the help link
 * and the dialog leave opening and closing to their callers through callbacks.
 */
export function StatementHelpSection() {
  return (
    <Box sx={{ display: "grid", justifyItems: "center", gap: 2, px: { sm: 4 } }}>
      <Button
        variant="contained"
        onClick={requestStatement}
        startIcon={<MinimalistIcon name="file-text" size="base" />}
      >
        Request CAS Statement by Email
      </Button>
      <Box sx={explanation}>
        <p>
          Clicking the above button will open the CAMS portal with the right settings pre-filled as
          below. Do not change them.{" "}
          <strong>
            Just enter the email address linked to your mutual fund investments, choose a password
            to protect your PDF, then submit.
          </strong>
        </p>
        <ul>
          <li>Statement Type: Detailed Statement</li>
          <li>Period: Last 10 years</li>
          <li>Folio Listing: With zero balance folios</li>
        </ul>
        <p>
          The statement will arrive in your inbox in a few minutes. Come back to Step 2 with the PDF
          and the same password you chose.
        </p>
      </Box>
    </Box>
  );
}

/** The window on the registrar's site fills the form in; an ordinary browser at least shows it. */
async function requestStatement(): Promise<void> {
  // Undefined when there is no desktop bridge, or when the bridge has no portal. In both cases the
  // request goes straight to the link at the end.
  const open = desktopBridge()?.api.portal?.open;
  // The await has to stay inside the try, or a rejected call would skip the catch and the fallback
  // with it. The return after it keeps a successful window from being followed by the link as
  // well.
  try {
    if (open) {
      await open("cams");
      return;
    }
  } catch (error) {
    // Logged and not rethrown, so that control runs on to the external link and the click still
    // leads somewhere.
    logger.error("Failed to open CAMS portal:", error);
  }
  // Reached in two ways: without a portal to open, or after opening it failed.
  await openExternal(CAMS_CAS_URL);
}

/**
 * Rendered as a button because it acts on this page and has no address to go to. The explicit type
 * keeps it from submitting a form that it may stand in.
 */
export function HelpLink({ onClick }: { onClick(): void }) {
  return (
    <Link
      component="button"
      type="button"
      onClick={onClick}
      sx={{ display: "block", ml: "auto", mb: 1, fontSize: "body2.fontSize" }}
    >
      Need help?
    </Link>
  );
}

/**
 * It is open for as long as it is mounted, so the caller shows it by rendering it and must stop
 * doing so in onClose. The close button, the button at the bottom, Escape and a click on the
 * backdrop all end in that one callback.
 */
export function StatementHelpDialog({ onClose }: { onClose(): void }) {
  return (
    <Dialog
      open
      onClose={onClose}
      aria-labelledby="statement-help"
      slotProps={{ paper: { sx: { width: 560, maxWidth: "90vw" } } }}
    >
      <CloseButton onClick={onClose} />
      <DialogContent sx={explanation}>
        <Heading id="statement-help">How to get your statement</Heading>
        <ol>
          <li>
            Visit{" "}
            <Link
              component="button"
              type="button"
              onClick={() => openExternal(CAMS_CAS_URL)}
              sx={{ font: "inherit", verticalAlign: "baseline" }}
            >
              CAMS + KFintech portal
            </Link>
          </li>
          <li>
            Select the following in the portal:
            <ul>
              <li>Statement Type: Detailed Statement</li>
              <li>Period: Specific period (your investment timeline)</li>
              <li>Folio Listing: With zero balance folios (recommended)</li>
            </ul>
          </li>
          <li>
            Enter the email address linked to your mutual fund investments and a password to protect
            the PDF
          </li>
          <li>Wait a few minutes for the PDF to arrive in your email</li>
          <li>Download the PDF and upload it here with the same password</li>
        </ol>
        {BLOCKS.map(({ heading, icon, lines }) => (
          <section key={heading}>
            <Heading icon={icon}>{heading}</Heading>
            <ul>
              {lines.map((line) => (
                <li key={line}>{line}</li>
              ))}
            </ul>
          </section>
        ))}
      </DialogContent>
      <DialogActions>
        <Button variant="outlined" onClick={onClose}>
          Close
        </Button>
      </DialogActions>
    </Dialog>
  );
}

/**
 * Headings serve as React keys among the blocks, and lines among their siblings, so a heading must
 * be unique in the table and a line within its block. The table may stand below the dialog because
 * it is read only when the dialog renders, after the module has loaded.
 */
const BLOCKS: { heading: string; icon: IconName; lines: string[] }[] = [
  {
    heading: "Statement Requirements",
    icon: "file-text",
    lines: [
      "Only CAMS + KFintech consolidated statements supported",
      'Must select "Detailed Statement" (not Summary)',
      'Choose "With zero balance folios" for complete data',
    ],
  },
  {
    heading: "Email & Delivery",
    icon: "mail",
    lines: [
      "Use email ID registered with your mutual fund investments",
      "Check spam folder if not received within 10 minutes",
    ],
  },
  {
    heading: "Troubleshooting",
    icon: "wrench",
    lines: [
      'Wrong statement type? → Use "Detailed Statement"',
      'Missing folios? → Select "With zero balance folios"',
      "Incorrect password? → Enter the exact password used in CAMS portal",
      "Still issues? → Contact CAMS or our Support Team",
    ],
  },
];

/**
 * The id is for the dialog's title, which aria-labelledby points to: the two strings must stay
 * equal, or the dialog loses its name. The headings of the blocks pass an icon and need no id.
 */
function Heading({ id, icon, children }: { id?: string; icon?: IconName; children: ReactNode }) {
  return (
    <Typography id={id} component="h2" sx={heading}>
      {icon && <MinimalistIcon name={icon} size="base" />}
      {children}
    </Typography>
  );
}

/**
 * The first rule adds space above a heading only when it is a direct child of a section. That
 * covers the blocks, while the dialog's title stands outside any section and gets no extra margin.
 */
const heading = {
  "section > &": { mt: 2.5 },
  display: "flex",
  alignItems: "center",
  gap: 1,
  fontSize: "body1.fontSize",
  fontWeight: 600,
};

/** Running text with lists in it. */
const explanation = ({ palette, typography }: Theme) => ({
  fontSize: typography.body2.fontSize,
  lineHeight: 1.6,
  color: palette.text.secondary,
  "& p": { m: 0 },
  "& strong": { fontWeight: 600, color: palette.text.primary },
  "& ul, & ol": { my: 1, pl: 3 },
  "& ul ul, & ol ul": { my: 0.5 },
});
