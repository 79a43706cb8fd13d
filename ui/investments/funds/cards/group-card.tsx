/** What all cards of holdings have in common: a coloured head, the figures, and the folios when opened. */
import Box from "@mui/material/Box";
import ButtonBase from "@mui/material/ButtonBase";
import Chip from "@mui/material/Chip";
import Collapse from "@mui/material/Collapse";
import Divider from "@mui/material/Divider";
import { type Theme, useTheme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { type ReactNode, useEffect, useRef, useState } from "react";
import type { DetailedViewGroup, GroupFolio } from "../../../../common/records/funds";
import { readableOn } from "../../../shell/charts/texts";
import { MinimalistIcon } from "../../../shell/icons";
import { getContentCardSxNoHover } from "../../../shell/page/content-card";
import { scrollToElement } from "../../../shell/page/scroll-to-element";
import { getIdentifierColors } from "../../../shell/theme/colours";
import { type RealizedSource, trackFunds } from "../../fund-events";
import { HoldingsMetrics } from "../metrics";
import type { RealizedPAndLContext } from "../realized/realized-context";
import { RealizedPAndLModal } from "../realized/realized-modal";
import type { FolioOrder, FolioSortKey } from "./folio-order";
import { FolioTable } from "./folio-table";

export interface CardProps {
  /** Called with the folio of a clicked row. */
  onViewFolioDetail(folio: GroupFolio): void;
  /** The card with this key opens and comes into view. */
  targetCardId: string | null;
}

interface GroupCardProps extends CardProps {
  cardKey: string;
  /** What the card's colour follows from, if that isn't its key. */
  colourKey?: string;
  title: ReactNode;
  subtitle?: ReactNode;
  group: DetailedViewGroup;
  columns: readonly (readonly [key: FolioSortKey, width: string])[];
  noInvestor?: string;
  source: RealizedSource;
  realizedContext: RealizedPAndLContext;
  /** Above the figures. */
  children?: ReactNode;
}

export function GroupCard(props: GroupCardProps) {
  const { cardKey, colourKey = cardKey, title, subtitle, group, columns, children } = props;
  const { noInvestor = "Not Available", source, realizedContext, onViewFolioDetail } = props;
  const { card, isExpanded, toggle } = useExpanded(props.targetCardId === cardKey);
  const [order, setOrder] = useState<FolioOrder>({ key: "marketValue", dir: "desc" });
  const [isRealizedOpen, setRealizedOpen] = useState(false);
  const fill = getIdentifierColors(colourKey, useTheme()).light;

  return (
    <Box component="section" ref={card} sx={[getContentCardSxNoHover, { overflow: "hidden" }]}>
      {/* The button in it is there for the keyboard; for the pointer the whole row is one. */}
      <Box
        onClick={toggle}
        sx={[
          head,
          { backgroundColor: fill, color: readableOn(fill), "&:hover": { bgcolor: `${fill}dd` } },
        ]}
      >
        <Box sx={{ flex: 1, minWidth: 0, overflowWrap: "anywhere" }}>
          <Typography component="h3" color="inherit" sx={{ fontWeight: 700 }}>
            {title}
          </Typography>
          <Typography component="div" color="inherit" sx={{ fontSize: "0.8125rem" }}>
            {subtitle}
          </Typography>
        </Box>
        <Box sx={{ display: "grid", justifyItems: "end", gap: 0.5, flexShrink: 0 }}>
          <Chip
            size="small"
            label={`${group.marketValuePercentage.toFixed(1)}% of portfolio`}
            sx={{ color: "inherit" }}
          />
          <ButtonBase disableRipple aria-expanded={isExpanded} sx={toggleLook}>
            {isExpanded ? "Hide" : "View"} Folios ({group.folios.length})
            <MinimalistIcon
              name="chevron-down"
              size="sm"
              style={{ transform: isExpanded ? "rotate(180deg)" : "none", transition: "0.2s" }}
            />
          </ButtonBase>
        </Box>
      </Box>
      <Box sx={{ display: "grid", gap: 1.5, px: 2.5, py: 2 }}>
        {children}
        <HoldingsMetrics
          figures={group}
          size="small"
          onViewRealized={() => {
            trackFunds("redemptions_history_opened", { source });
            setRealizedOpen(true);
          }}
        />
      </Box>
      <Collapse in={isExpanded} timeout={400} unmountOnExit>
        <Divider />
        <FolioTable
          folios={group.folios}
          columns={columns}
          noInvestor={noInvestor}
          order={order}
          onOrderChange={setOrder}
          onViewFolioDetail={onViewFolioDetail}
        />
      </Collapse>
      {isRealizedOpen && (
        <RealizedPAndLModal
          open
          onClose={() => setRealizedOpen(false)}
          folioIds={group.folios.map(({ id }) => id)}
          context={realizedContext}
        />
      )}
    </Box>
  );
}

/** Whatever opens the card also brings it into view, once it has its size. */
function useExpanded(isTarget: boolean) {
  const card = useRef<HTMLDivElement>(null);
  const [isExpanded, setExpanded] = useState(false);
  const comeIntoView = () => {
    if (card.current) scrollToElement(card.current);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new target comes into view
  useEffect(() => {
    if (!isTarget) return;
    setExpanded(true);
    // The chart that the keyboard came from has gone.
    card.current?.querySelector<HTMLElement>("[aria-expanded]")?.focus({ preventScroll: true });
    // Not called off when the card is no target any more, which is soon.
    setTimeout(() => requestAnimationFrame(() => requestAnimationFrame(comeIntoView)), 300);
  }, [isTarget]);
  const toggle = () => {
    setExpanded(!isExpanded);
    if (!isExpanded && !isTarget) setTimeout(comeIntoView, 200);
  };
  return { card, isExpanded, toggle };
}

const head = {
  display: "flex",
  alignItems: "center",
  gap: 2,
  minHeight: 64,
  px: 2.5,
  py: 1,
  cursor: "pointer",
};

const toggleLook = ({ custom }: Theme) => ({
  gap: 0.5,
  font: "inherit",
  fontSize: "0.8125rem",
  fontWeight: custom.config.typography.weights.medium,
});
