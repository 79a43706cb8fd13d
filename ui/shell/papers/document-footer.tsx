/** The line at the foot of a record's card that leads to its documents, or offers to attach some. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import Tooltip from "@mui/material/Tooltip";
import type { VaultDocument } from "../../../common/records/documents";
import { counted } from "../../../common/text";
import { type IconName, MinimalistIcon } from "../icons";

const ATTACH_DOCUMENT_TOOLTIP = "Attach documents from the Vault.";
const VIEW_DOCUMENTS_TOOLTIP = "View documents.";

interface EntityDocumentFooterProps {
  documents: readonly VaultDocument[];
  onAttach(): void;
  onViewAll(documentId: string): void;
}

export function EntityDocumentFooter(props: EntityDocumentFooterProps) {
  const { documents, onAttach, onViewAll } = props;
  const [first] = documents;
  return (
    // Its words begin and end where those above it do.
    <Box sx={{ display: "flex", justifyContent: "space-between", gap: 1, mx: -1 }}>
      {/* The same button before and after, so that the keyboard stays on it when a dialog closes. */}
      <FooterButton
        icon="attachment"
        text={first ? counted(documents.length, "document") : "Attach document"}
        hint={first ? VIEW_DOCUMENTS_TOOLTIP : ATTACH_DOCUMENT_TOOLTIP}
        onClick={() => (first ? onViewAll(first.id) : onAttach())}
      />
      {first && (
        <FooterButton icon="plus" text="Attach" hint={ATTACH_DOCUMENT_TOOLTIP} onClick={onAttach} />
      )}
    </Box>
  );
}

interface FooterButtonProps {
  icon: IconName;
  text: string;
  hint: string;
  onClick(): void;
}

function FooterButton({ icon, text, hint, onClick }: FooterButtonProps) {
  return (
    <Tooltip title={hint} describeChild>
      <Button
        variant="text"
        size="small"
        startIcon={<MinimalistIcon name={icon} size="sm-xs" />}
        onClick={onClick}
        sx={{ minWidth: 0, px: 1, color: "text.secondary", fontSize: "0.8125rem" }}
      >
        <Box
          component="span"
          sx={{ overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" }}
        >
          {text}
        </Box>
      </Button>
    </Tooltip>
  );
}
