/** An account on its scheme's page. */
import Box from "@mui/material/Box";
import IconButton from "@mui/material/IconButton";
import type { Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { formatTimeAgo, formatTimestampLong } from "../../shell/formats/dates";
import { getReturnColor } from "../../shell/formats/money";
import { MinimalistIcon } from "../../shell/icons";
import { FamilyAccountCardRow } from "../../shell/people/account-card-row";
import { InlineSensitiveName } from "../../shell/privacy/sensitive-data";
import { Amount, Hint } from "../../shell/records/amount";
import { MetricCell } from "../../shell/records/details";
import { insuranceCardMetaSx } from "../../shell/records/look";
import { type RecordActions, RecordCard, StatusChip } from "../../shell/records/record-card";
import { holderName, isFromPortal, type Scheme } from "./scheme";
import type { Rows, SchemeName } from "./section";

interface AccountCardProps<Name extends SchemeName> {
  scheme: Scheme<Name>;
  entry: Rows[Name];
  actions: RecordActions;
  onLink(): void;
  /** Where accounts can come from a portal, which is asked again. */
  onSync?(): void;
}

export function AccountCard<Name extends SchemeName>(props: AccountCardProps<Name>) {
  const { scheme, entry, actions, onLink, onSync } = props;
  const { account, profile } = entry;
  const name = holderName(account);
  const value = scheme.value(account);
  const isPortals = isFromPortal(account);
  const synced = isPortals ? "synced" : "updated";
  const time = account.last_synced_at;
  return (
    <RecordCard
      name={<InlineSensitiveName value={name} />}
      mark={
        <Box aria-hidden sx={initial}>
          {name.charAt(0).toUpperCase()}
        </Box>
      }
      status={
        onSync && (
          <StatusChip
            label={isPortals ? "EPFO Portal" : "Manual"}
            color={isPortals ? "success" : "default"}
          />
        )
      }
      actions={actions}
      menu={[
        isPortals && onSync
          ? { text: "Sync now", icon: "refresh", run: onSync }
          : { text: "Edit", icon: "edit", run: actions.onEdit },
        { text: "Delete", icon: "trash", run: actions.onDelete, isDanger: true },
      ]}
    >
      <Typography sx={[insuranceCardMetaSx, { mt: -0.75 }]}>{scheme.meta(account)}</Typography>
      <Box sx={{ display: "flex", alignItems: "center", justifyContent: "space-between", gap: 1 }}>
        <MetricCell
          label={scheme.valueLabel}
          value={
            <Amount label={scheme.valueLabel} value={value} sx={{ color: getReturnColor(value) }} />
          }
        />
        {isPortals && onSync && (
          <Tooltip title="Sync now">
            <IconButton
              size="small"
              onClick={(event) => {
                event.stopPropagation();
                onSync();
              }}
            >
              <MinimalistIcon name="refresh" size="sm" />
            </IconButton>
          </Tooltip>
        )}
      </Box>
      <Typography variant="caption" component="div">
        <Hint text={time ? formatTimestampLong(time) : `Never ${synced}`}>
          Last {synced}: {formatTimeAgo(time)}
        </Hint>
      </Typography>
      <FamilyAccountCardRow profileName={profile?.profileName} onLink={onLink} />
    </RecordCard>
  );
}

const initial = ({ palette, custom }: Theme) => ({
  flexShrink: 0,
  display: "grid",
  placeItems: "center",
  width: 26,
  height: 26,
  mt: -0.25,
  mr: -1,
  borderRadius: custom.borderRadius.sm,
  fontSize: "0.875rem",
  fontWeight: custom.config.typography.weights.semibold,
  color: palette.text.secondary,
  backgroundColor: palette.surface.hover,
  transition: "background-color 0.2s, color 0.2s",
  ".record-card:hover &": {
    color: palette.primary.contrastText,
    backgroundColor: palette.primary.main,
  },
});
