/** An account that is kept elsewhere: who holds it, what it is worth, and how old that figure is. */
import Box from "@mui/material/Box";
import IconButton from "@mui/material/IconButton";
import type { Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import { formatTimeAgo, formatTimestampLong } from "../formats/dates";
import { getReturnColor } from "../formats/money";
import { MinimalistIcon } from "../icons";
import type { Action } from "../more-actions";
import { FamilyAccountCardRow } from "../people/account-card-row";
import { Amount, Hint } from "./amount";
import { MetricCell } from "./details";
import { insuranceCardMetaSx } from "./look";
import { RecordCard } from "./record-card";

/**
 * The figures come in as plain values and are formatted here; texts that vary from one kind of
 * account to another come in as nodes.
 */
interface AccountCardProps {
  name: ReactNode;
  /** Stands in the square before the name. */
  initial: string;
  status?: ReactNode;
  /** Tells it from the holder's other accounts. */
  details: ReactNode;
  /**
   * Used twice: above the value, and again in the words that Amount shows under the pointer.
   */
  valueLabel: string;
  /**
   * Null means unknown and reads "—"; a zero is a real amount and is shown as one.
   */
  value: number | null;
  /** Below the value. */
  children?: ReactNode;
  /** How its figures got here, and when: "synced" or "updated". */
  renewed: string;
  /**
   * Null when it has never been renewed. With renewed as "synced" the hint then reads "Never
   * synced"; otherwise it gives the full time, while the line itself says how long ago that was.
   */
  renewedAt: string | null;
  /** Brings newer figures. */
  onSync?(): void;
  profileName: string | null | undefined;
  /**
   * Goes with profileName to the row at the foot of the card, which is drawn whether or not there
   * is a holder.
   */
  onLink?(): void;
  /**
   * Becomes the view action of the RecordCard around all this.
   */
  onOpen(): void;
  menu: readonly Action[];
}

/**
 * Fills a RecordCard from top to bottom: details, value with an optional sync button, the caller's
 * children, the age of the figure, the holder. The sync button exists only if onSync is given. The
 * square with the initial is hidden from screen readers, as the name follows it.
 */
export function AccountCard(props: AccountCardProps) {
  const { name, initial, status, details, valueLabel, value, children, onSync, onOpen } = props;
  const { renewed, renewedAt, profileName, onLink, menu } = props;
  return (
    <RecordCard
      name={name}
      mark={
        <Box aria-hidden sx={square}>
          {initial}
        </Box>
      }
      status={status}
      actions={{ onView: onOpen }}
      menu={menu}
    >
      <Typography component="div" sx={[insuranceCardMetaSx, { mt: -0.75 }]}>
        {details}
      </Typography>
      <div>
        <Box
          sx={{ display: "flex", alignItems: "center", justifyContent: "space-between", gap: 1 }}
        >
          <MetricCell
            label={valueLabel}
            value={
              <Amount label={valueLabel} value={value} sx={{ color: getReturnColor(value ?? 0) }} />
            }
          />
          {onSync && (
            <Tooltip title="Sync now">
              <IconButton
                size="small"
                onClick={(event) => {
                  // The button lies inside the card, so without this the click would travel on to
                  // the card and count as a click there too.
                  event.stopPropagation();
                  onSync();
                }}
              >
                <MinimalistIcon name="refresh" size="sm" />
              </IconButton>
            </Tooltip>
          )}
        </Box>
        {children}
      </div>
      <Typography variant="caption" component="div">
        <Hint text={renewedAt ? formatTimestampLong(renewedAt) : `Never ${renewed}`}>
          Last {renewed}: {formatTimeAgo(renewedAt)}
        </Hint>
      </Typography>
      <FamilyAccountCardRow profileName={profileName} onLink={onLink} />
    </RecordCard>
  );
}

/**
 * Swaps its colours when the pointer is anywhere on the card, not just on the square. That relies
 * on an ancestor with the class "record-card"; if that class is renamed, the highlight stops
 * without any error.
 */
const square = ({ palette, custom }: Theme) => ({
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
