/** Decides one by one which family member something belongs to. A table says what is linked. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import Typography from "@mui/material/Typography";
import { useId, useState } from "react";
import type { AccountSummaryBucket } from "../../../common/records/household";
import { SearchField } from "../../shell/fields/search-field";
import { EmptyState } from "../../shell/page/empty-state";
import { FamilyAccountFilter } from "../../shell/people/account-filter";
import { AddMemberModal } from "../../shell/people/add-member-modal";
import { usePages } from "../../shell/tables/pages";
import { FAMILY_DATA_MODAL_MAX_WIDTH_PX } from "../fund-texts";
import type { Linkable, LinkKind } from "./link-kind";
import { LinkRow } from "./link-row";
import { type LinksProps, useLinks } from "./use-links";

/**
 * `LinkDialog` holds what outlives one opening, and `Links` inside it does the work of a single
 * one. Rows come from `useLinks`, are narrowed by the search, cut into pages and drawn as
 * `LinkRow`s. A pick waits in `Links` until Save hands it to `useLinks`, and is forgotten once
 * that answers true.
 */
interface LinkDialogProps<Row extends Linkable, Bucket extends AccountSummaryBucket> {
  kind: LinkKind<Row, Bucket>;
  open: boolean;
  onClose(): void;
  /** After each saved change, even when the dialog has closed meanwhile. */
  onDataChanged(): unknown;
  /** The family accounts to begin with; without them, all. */
  initialSelectedBuckets?: readonly string[];
}

/** Stays in the page, so that it remembers how many rows a page of it has. */
export function LinkDialog<Row extends Linkable, Bucket extends AccountSummaryBucket>(
  props: LinkDialogProps<Row, Bucket>,
) {
  const { kind, open, onClose } = props;
  // Kept out here because the content of a closed `Dialog` is unmounted. The accounts are still
  // there at the next opening, and a refresh that ends after closing still has somewhere to put
  // them.
  const [accounts, setAccounts] = useState<readonly Bucket[]>([]);
  // The whole pair of value and setter goes down to `usePages`. A size kept in `Links` would be 10
  // again at each opening.
  const keptSize = useState(10);
  const titleId = useId();
  return (
    <Dialog
      open={open}
      onClose={onClose}
      aria-labelledby={titleId}
      slotProps={{ paper: { sx: { width: "100%", maxWidth: FAMILY_DATA_MODAL_MAX_WIDTH_PX } } }}
    >
      <DialogTitle id={titleId}>Link {kind.called} to family</DialogTitle>
      <DialogContent>
        <Links {...props} accounts={accounts} onAccountsChange={setAccounts} keptSize={keptSize} />
      </DialogContent>
      <DialogActions>
        <Button variant="text" onClick={onClose}>
          Close
        </Button>
      </DialogActions>
    </Dialog>
  );
}

interface AllProps<Row extends Linkable, Bucket extends AccountSummaryBucket>
  extends LinksProps<Row, Bucket> {
  keptSize: [number, (size: number) => void];
}

/**
 * Mounted anew with each opening, so search, picks and rows start empty and `useLinks` reads
 * everything again.
 */
function Links<Row extends Linkable, Bucket extends AccountSummaryBucket>(
  props: AllProps<Row, Bucket>,
) {
  const { kind, accounts, keptSize } = props;
  const links = useLinks(props);
  const [search, setSearch] = useState("");
  // By row id, with three cases: no entry means nothing was picked, null means picked as nobody's,
  // a number is the picked member. `{ 7: null }` says that row 7 is to be unlinked.
  const [pending, setPending] = useState<Readonly<Record<number, number | null>>>({});
  // The row for which a new member is being made; while it is set, the modal shows.
  const [lacksMember, setLacksMember] = useState<Row | null>(null);

  const pick = (row: Row, profileId: number | null) =>
    setPending((last) => ({ ...last, [row.id]: profileId }));
  // Takes the entry out and doesn't set it to null, since null would be a pick of nobody.
  const forget = (row: Row) => setPending(({ [row.id]: _, ...others }) => others);

  // Both sides are lowercased, so " RAO " finds "Asha Rao". An absent text counts as no match.
  const query = search.trim().toLowerCase();
  const matches = links.rows.filter((row) =>
    kind.searched(row).some((text) => text?.toLowerCase().includes(query)),
  );
  // The search runs over all listed rows before they are cut into pages, so it also finds what
  // would stand on a later page.
  const { shown, pager } = usePages(matches, { anewWith: [search, links.selected], keptSize });

  // The order matters, since a failure and an empty selection both leave `rows` empty too: each
  // must be told before the more general sentences below it. Undefined means that there are rows
  // to show. While something loads, the spinner takes precedence over this text.
  const emptiness = () => {
    if (links.problem) return links.problem;
    if (links.selected.length === 0)
      return `Select at least one family account to view ${kind.called}.`;
    if (links.rows.length === 0) return `No ${kind.called} match the selected family accounts.`;
    if (matches.length === 0) return `No ${kind.called} match your search. Try different keywords.`;
  };
  const empty = emptiness();

  return (
    <>
      <Typography variant="body2" sx={{ mb: 2 }}>
        {kind.introduction}
      </Typography>
      {accounts.length > 0 && (
        <FamilyAccountFilter
          accounts={kind.options(accounts)}
          selectedAccounts={links.selected}
          onAccountsChange={links.select}
          align="right"
        />
      )}
      <SearchField
        {...kind.search}
        disabled={links.isOpening}
        value={search}
        onChange={setSearch}
        sx={{ my: 2 }}
      />
      {links.isLoading ? (
        <Box sx={{ display: "grid", placeItems: "center", minHeight: 220 }}>
          <CircularProgress size={32} aria-label="Loading" />
        </Box>
      ) : empty ? (
        <EmptyState headline={empty} />
      ) : (
        <>
          {shown.map((row) => (
            <LinkRow
              key={row.id}
              row={row}
              Card={kind.Card}
              profiles={links.profiles}
              status={links.statusOf(row.id)}
              pending={pending[row.id]}
              onPick={(profileId) => pick(row, profileId)}
              onCreateMember={() => setLacksMember(row)}
              onSave={async (profileId) => (await links.save(row, profileId)) && forget(row)}
              onCancel={() => forget(row)}
            />
          ))}
          {pager}
        </>
      )}
      {lacksMember && (
        <AddMemberModal
          onMemberCreated={(member) => {
            // The profile joins the list first, so that the picker has an entry for the id picked
            // next. This only picks the new member for the row; the link is saved when Save is
            // clicked.
            links.addProfile(member);
            pick(lacksMember, member.id);
          }}
          onClose={() => setLacksMember(null)}
        />
      )}
    </>
  );
}
