/** Folios that somebody should look after, or the good news that there are none. */
import Box from "@mui/material/Box";
import Divider from "@mui/material/Divider";
import Link from "@mui/material/Link";
import { alpha, type Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { type ReactNode, useId, useState } from "react";
import type { AnalyticsOverview } from "../../../../common/records/funds";
import { counted } from "../../../../common/text";
import { type IconName, MinimalistIcon } from "../../../shell/icons";
import { linkAction } from "../../../shell/people/account-filter";
import { InlineSensitiveName } from "../../../shell/privacy/sensitive-data";
import { FolioLink } from "../../funds/folio/folio-link";
import type { KnownFolio } from "../../funds/folio/use-folio-detail";

/**
 * Applies to each card separately, and only while it is collapsed.
 */
const MAX_VISIBLE_FOLIOS = 3;

type Attention = AnalyticsOverview["attention"];
type MissingNominees = NonNullable<Attention["missingNominees"]>;
type RegularPlans = NonNullable<Attention["regularPlans"]>;

/**
 * Extends the attention record, so its fields arrive as plain props beside the flag and the
 * callback.
 */
interface OverviewAttentionSectionProps extends Attention {
  allClear: boolean;
  onFolioClick(folio: KnownFolio): void;
}

/**
 * allClear is decided by the caller and not derived here from the two lists. Each card depends
 * only on its own entry being present, so the caller has to keep the flag in step with them.
 */
export function OverviewAttentionSection(props: OverviewAttentionSectionProps) {
  const { allClear, regularPlans, missingNominees, onFolioClick } = props;
  return (
    <Box component="section" sx={{ display: "grid", gap: 1.5, mb: 4 }}>
      <Typography variant="h5" component="h3">
        What needs your attention
      </Typography>
      {allClear && <AllClear />}
      {regularPlans && (
        <AttentionCard
          title="Regular plans in your portfolio"
          body={regularPlansText(regularPlans)}
          items={regularPlans.items}
          onFolioClick={onFolioClick}
        />
      )}
      {missingNominees && (
        <AttentionCard
          title="Nominee details missing"
          body={missingNomineesText(missingNominees)}
          items={missingNominees.items}
          onFolioClick={onFolioClick}
        />
      )}
    </Box>
  );
}

/**
 * The single-folio text names the scheme, and the other text gives both counts. Three folios in
 * two schemes are described by folioCount 3 and schemeCount 2, as several folios can hold the same
 * scheme.
 */
function regularPlansText({ folioCount, schemeCount, items }: RegularPlans): string {
  if (folioCount === 1) {
    // The optional access covers an empty item list, and || rather than ?? makes an empty scheme
    // name use the general wording as well.
    const scheme = items[0]?.schemeName || "This scheme";
    return `${scheme} is on a regular plan. Worth checking if a direct equivalent exists.`;
  }
  return `You hold ${counted(folioCount, "folio")} in regular plans across ${counted(schemeCount, "scheme")}. Direct plans often cost less for the same strategy.`;
}

/**
 * The wording follows folioCount, not the length of the item list.
 */
function missingNomineesText({ folioCount }: MissingNominees): string {
  return folioCount === 1
    ? "One folio has no nominee on record."
    : `${folioCount} folios have no nominee on record.`;
}

function AllClear() {
  return (
    <Notice
      tone="success"
      icon="circle-check"
      title="You're in good shape"
      body="No regular-plan holdings, and all folios have nominee details on record."
    >
      <Divider sx={{ my: 1.5 }} />
      <Typography variant="body2" sx={{ display: "flex", alignItems: "center", gap: 1 }}>
        <MinimalistIcon name="sparkles" size="sm-xs" />
        More portfolio insights are on the way.
      </Typography>
    </Notice>
  );
}

interface AttentionCardProps {
  title: string;
  body: string;
  /**
   * Taken from the nominee record but used for regular plans too, so the items of both must keep
   * the fields read below.
   */
  items: MissingNominees["items"];
  onFolioClick(folio: KnownFolio): void;
}

/**
 * Each card keeps its own expanded state, so opening one leaves the other as it was.
 */
function AttentionCard({ title, body, items, onFolioClick }: AttentionCardProps) {
  const [isExpanded, setExpanded] = useState(false);
  // Counted from the full list, not from the visible part, so the link stays in place to collapse
  // the card again. Five items give "+ 2 more". Three give 0 and two give -1, and in both cases
  // there is no link.
  const more = items.length - MAX_VISIBLE_FOLIOS;
  return (
    <Notice tone="warning" icon="alert-triangle" title={title} body={body}>
      <Box component="ul" sx={list}>
        {(isExpanded ? items : items.slice(0, MAX_VISIBLE_FOLIOS)).map((item) => {
          // folioId is renamed because the callback expects a KnownFolio with an id. It is also
          // the React key, so a folio may occur only once in a list. A missing or empty profile
          // name is shown as "Unlinked".
          const { folioId: id, folioNumber, schemeName, profileName } = item;
          return (
            <Box component="li" key={id} sx={line}>
              <Typography component="span" noWrap title={schemeName} sx={scheme}>
                {schemeName}
              </Typography>
              <span aria-hidden>·</span>
              <FolioLink
                folioNumber={folioNumber}
                onClick={() => onFolioClick({ id, folioNumber, schemeName })}
              />
              <span aria-hidden>·</span>
              {profileName ? <InlineSensitiveName value={profileName} /> : "Unlinked"}
            </Box>
          );
        })}
      </Box>
      {more > 0 && (
        <Link
          component="button"
          type="button"
          aria-expanded={isExpanded}
          onClick={() => setExpanded(!isExpanded)}
          sx={[linkAction, { mt: 0.5, fontSize: "0.875rem" }]}
        >
          {isExpanded ? "Show less" : `+ ${more} more`}
        </Link>
      )}
    </Notice>
  );
}

interface NoticeProps {
  tone: "success" | "warning";
  icon: IconName;
  title: string;
  body: string;
  children: ReactNode;
}

/**
 * The common frame of the good news and the warnings. The tone selects the colours of icon, border
 * and background together.
 */
function Notice({ tone, icon, title, body, children }: NoticeProps) {
  // Links the group to its visible title for screen readers. A generated id is needed because
  // several notices can be on the page at once, and a fixed one would be repeated.
  const titleId = useId();
  return (
    <Box role="group" aria-labelledby={titleId} sx={(theme) => panel(theme, tone)}>
      <Box sx={{ display: "flex", color: `${tone}.dark`, pt: 0.25 }}>
        <MinimalistIcon name={icon} size="base" />
      </Box>
      <Box sx={{ minWidth: 0, flex: 1 }}>
        <Typography id={titleId} sx={{ fontSize: "0.875rem", fontWeight: 500 }}>
          {title}
        </Typography>
        <Typography variant="body2">{body}</Typography>
        {children}
      </Box>
    </Box>
  );
}

/**
 * A function of the theme, because alpha needs an actual colour and cannot work on a palette path
 * such as "warning.main". Border and background are the same colour at different strengths, 35%
 * and 6%.
 */
const panel = ({ palette, custom }: Theme, tone: NoticeProps["tone"]) => ({
  display: "flex",
  gap: 1.5,
  p: 2,
  border: `1px solid ${alpha(palette[tone].main, 0.35)}`,
  borderRadius: custom.borderRadius.lg,
  backgroundColor: alpha(palette[tone].main, 0.06),
});

const list = { m: 0, mt: 1, p: 0, listStyle: "none", display: "grid", gap: 0.5 };

/**
 * Wrapping lets the folio link and the profile name move to a further row on a narrow screen
 * instead of overflowing.
 */
const line = {
  display: "flex",
  flexWrap: "wrap",
  alignItems: "baseline",
  columnGap: 0.75,
  fontSize: "0.875rem",
};

/**
 * Together with noWrap, the maximum width cuts a long scheme name with an ellipsis. The full name
 * remains available in the title attribute.
 */
const scheme = { maxWidth: 280, fontSize: "inherit" };
