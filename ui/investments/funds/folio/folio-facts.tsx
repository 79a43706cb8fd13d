/** Whose folio it is, and what is known about it and its scheme. */
import Box from "@mui/material/Box";
import Collapse from "@mui/material/Collapse";
import IconButton from "@mui/material/IconButton";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { type ReactNode, useId } from "react";
import { type FolioTransactionsSummary, isIsin } from "../../../../common/records/funds";
import { MinimalistIcon } from "../../../shell/icons";
import {
  InlineSensitiveEmail,
  InlineSensitiveIdentifier,
  InlineSensitiveName,
  InlineSensitivePAN,
} from "../../../shell/privacy/sensitive-data";

const NOT_AVAILABLE = "Not Available";

interface FolioFactsProps {
  data: FolioTransactionsSummary;
  hasMore: boolean;
  onMoreChange(hasMore: boolean): void;
}

export function FolioFacts({ data, hasMore, onMoreChange }: FolioFactsProps) {
  const { folio, schemeInfo, profile } = data;
  const isin = schemeInfo.isin || folio.isin;
  const moreId = useId();
  const label = hasMore ? "Hide Additional Details" : "View Additional Details";
  return (
    <div>
      <Facts>
        <Fact label="Folio Number" value={folio.folio_number} Masked={InlineSensitiveIdentifier} />
        <Fact label="Folio Name" value={folio.investor_name} Masked={InlineSensitiveName} />
        <Fact label="Email" value={folio.email} Masked={InlineSensitiveEmail} />
        <Fact
          label="Family Account"
          value={profile.profileName}
          Masked={InlineSensitiveName}
          missing="Not Linked"
          color="primary.main"
        />
        <Fact label="PAN" value={folio.pan} Masked={InlineSensitivePAN} />
        <Fact label="Scheme ISIN" value={isIsin(isin) ? isin : null} />
        <Fact
          label="Nominees"
          value={folio.nominees.filter((name) => name.trim()).join(",")}
          Masked={InlineSensitiveName}
        />
        <Fact label="Scheme Code" value={isIsin(isin) ? schemeInfo.schemeCode : isin} />
      </Facts>
      <Collapse in={hasMore} id={moreId} timeout={200} easing="cubic-bezier(0.4, 0, 0.2, 1)">
        <Box sx={{ pt: 1 }}>
          <Facts>
            <Fact label="KYC Status" value={folio.kyc_status} />
            <Fact label="Scheme Type" value={schemeInfo.schemeType} />
            <Fact label="Registrar" value={folio.registrar} />
            <Fact label="Scheme Category" value={schemeInfo.schemeCategory} />
            <Fact label="Advisor" value={folio.advisor} />
            <Fact label="Asset Class" value={schemeInfo.assetClass} />
          </Facts>
        </Box>
      </Collapse>
      <Box sx={{ display: "flex", justifyContent: "center" }}>
        <Tooltip title={label}>
          <IconButton
            size="small"
            aria-expanded={hasMore}
            aria-controls={moreId}
            onClick={() => onMoreChange(!hasMore)}
          >
            <MinimalistIcon name={hasMore ? "chevrons-up" : "chevrons-down"} size="sm" />
          </IconButton>
        </Tooltip>
      </Box>
    </div>
  );
}

/** Pairs side by side; below each other where there is no room for two. */
function Facts({ children }: { children: ReactNode }) {
  return (
    <Box
      component="dl"
      sx={{
        m: 0,
        display: "grid",
        gridTemplateColumns: "repeat(auto-fit, minmax(min(280px, 100%), 1fr))",
        columnGap: 4,
        rowGap: 1,
      }}
    >
      {children}
    </Box>
  );
}

interface FactProps {
  label: string;
  value: string | null | undefined;
  Masked?: typeof InlineSensitiveName;
  missing?: string;
  color?: string;
}

function Fact({ label, value, Masked, missing = NOT_AVAILABLE, color }: FactProps) {
  return (
    <Box sx={{ display: "grid", gridTemplateColumns: "120px minmax(0, 1fr)", gap: 1 }}>
      <Typography component="dt" variant="body2">
        {label}
      </Typography>
      <Typography
        component="dd"
        sx={{
          m: 0,
          fontSize: "body2.fontSize",
          overflowWrap: "anywhere",
          color: value ? color : undefined,
        }}
      >
        {value ? Masked ? <Masked value={value} /> : value : missing}
      </Typography>
    </Box>
  );
}
