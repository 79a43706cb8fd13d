/** Removes imported folios from the vault: one by one, or all of a family member. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import ToggleButton from "@mui/material/ToggleButton";
import ToggleButtonGroup from "@mui/material/ToggleButtonGroup";
import Typography from "@mui/material/Typography";
import { useEffect, useState } from "react";
import type { FolioDeleteEntry, FolioDeleteGroup } from "../../../../common/records/funds";
import { logger } from "../../../shell/bridge/logger";
import { SearchField } from "../../../shell/fields/search-field";
import { useLatestAnswer } from "../../../shell/latest-answer";
import { EmptyState } from "../../../shell/page/empty-state";
import { usePages } from "../../../shell/tables/pages";
import { trackFunds } from "../../fund-events";
import { FAMILY_DATA_MODAL_MAX_WIDTH_PX } from "../../fund-texts";
import { mutualFundsService } from "../funds-service";
import { FolioDeleteCard, ProfileGroupCard } from "./delete-cards";
import { DeleteFolioQuestion, DeleteGroupQuestion } from "./delete-questions";

interface DeleteMutualFundsDataModalProps {
  open: boolean;
  onClose(): void;
  /** Awaited after each deletion. */
  onDataChanged(): unknown;
}

const MODES = {
  folio: {
    label: "Folio",
    search: "Search folio number or scheme name",
    noMatch: "No folios match your search. Try different keywords.",
  },
  profile: {
    label: "Family member",
    search: "Search family member",
    noMatch: "No family members match your search. Try different keywords.",
  },
};
type Mode = keyof typeof MODES;

/** Stays in the page, so that it remembers how many rows a page of it has. */
export function DeleteMutualFundsDataModal({ open, ...props }: DeleteMutualFundsDataModalProps) {
  const keptSize = useState(10);
  return open && <OpenDialog {...props} keptSize={keptSize} />;
}

interface OpenDialogProps extends Omit<DeleteMutualFundsDataModalProps, "open"> {
  keptSize: [number, (size: number) => void];
}

function OpenDialog({ onClose, onDataChanged, keptSize }: OpenDialogProps) {
  const { groups, problem, load } = useFolioGroups();
  const [mode, setMode] = useState<Mode>("folio");
  const [search, setSearch] = useState("");
  const [isRefreshing, setRefreshing] = useState(false);
  const [folio, setFolio] = useState<FolioDeleteEntry | null>(null);
  const [group, setGroup] = useState<FolioDeleteGroup | null>(null);

  const folios = groups?.flatMap((each) => each.folios) ?? [];
  const wanted = search.trim().toLowerCase();
  const matches = (...texts: string[]) => texts.some((text) => text.toLowerCase().includes(wanted));
  const cards =
    mode === "folio"
      ? folios
          .filter(({ folioNumber, schemeName }) => matches(folioNumber, schemeName))
          .map((each) => (
            <FolioDeleteCard
              key={each.id}
              folio={each}
              deleting={isRefreshing}
              onDelete={() => setFolio(each)}
            />
          ))
      : (groups ?? [])
          .filter(({ name }) => matches(name))
          .map((each) => (
            <ProfileGroupCard
              key={each.identifier}
              group={each}
              deleting={isRefreshing}
              onDelete={() => setGroup(each)}
            />
          ));
  const { shown, page, pager } = usePages(cards, { anewWith: [mode, search], keptSize });

  const refresh = async () => {
    setRefreshing(true);
    await load();
    try {
      await onDataChanged();
    } catch (error) {
      logger.error("The page could not be loaded again after a deletion", error);
    }
    setRefreshing(false);
  };

  const list = () => {
    if (problem) return <EmptyState headline={problem} />;
    if (!groups) return <CircularProgress size={32} aria-label="Loading" sx={{ m: "64px auto" }} />;
    if (folios.length === 0) return <EmptyState headline="No folios to delete." />;
    if (cards.length === 0) return <EmptyState headline={MODES[mode].noMatch} />;
    return shown;
  };

  return (
    <Dialog
      open
      onClose={isRefreshing ? undefined : onClose}
      aria-labelledby="delete-funds"
      slotProps={{ paper: { sx: paper } }}
    >
      <DialogTitle id="delete-funds">Delete mutual fund data</DialogTitle>
      <Box sx={{ display: "grid", gap: 2, px: 3, pb: 2 }}>
        <ModeChoice
          mode={mode}
          onChoose={(chosen) => {
            setMode(chosen);
            trackFunds("delete_modal_tab_selected", { tab: chosen });
          }}
        />
        <SearchField label={MODES[mode].search} value={search} onChange={setSearch} />
      </Box>
      <DialogContent
        // Each list begins at its top, however far the last one was scrolled.
        key={[mode, search, page].join()}
        dividers
        sx={{ display: "grid", alignContent: "start", gap: 1.5, py: 2 }}
      >
        {list()}
      </DialogContent>
      <DialogActions sx={{ pt: 1.5, pb: 1.5 }}>
        {cards.length > 0 && !problem && <Box sx={{ mr: "auto" }}>{pager}</Box>}
        <Button variant="text" disabled={isRefreshing} onClick={onClose}>
          Close
        </Button>
      </DialogActions>
      {folio && (
        <DeleteFolioQuestion folio={folio} onClose={() => setFolio(null)} onDeleted={refresh} />
      )}
      {group && (
        <DeleteGroupQuestion group={group} onClose={() => setGroup(null)} onDeleted={refresh} />
      )}
    </Dialog>
  );
}

/** As high as the window allows, so that it doesn't jump while somebody searches. */
const paper = { width: "100%", maxWidth: FAMILY_DATA_MODAL_MAX_WIDTH_PX, height: 720 };

interface ModeChoiceProps {
  mode: Mode;
  onChoose(mode: Mode): void;
}

function ModeChoice({ mode, onChoose }: ModeChoiceProps) {
  return (
    <Box sx={{ display: "flex", alignItems: "center", gap: 1.5 }}>
      <Typography id="delete-by" variant="body2">
        Delete by:
      </Typography>
      <ToggleButtonGroup
        exclusive
        size="small"
        aria-labelledby="delete-by"
        value={mode}
        onChange={(_, chosen: Mode | null) => chosen && onChoose(chosen)}
      >
        {Object.entries(MODES).map(([value, { label }]) => (
          <ToggleButton key={value} value={value} aria-label={`Delete by ${label.toLowerCase()}`}>
            {label}
          </ToggleButton>
        ))}
      </ToggleButtonGroup>
    </Box>
  );
}

/** The last ones stay while they are loaded once more. */
function useFolioGroups() {
  const [loaded, setLoaded] = useState<{ groups?: FolioDeleteGroup[]; problem?: string }>({});
  const latest = useLatestAnswer();
  const [load] = useState(
    () => () =>
      latest.ask(
        mutualFundsService.getFolioGroupsForDelete(),
        (answer) =>
          setLoaded(answer.success ? { groups: answer.data } : { problem: problemOf(answer) }),
        (error) => setLoaded({ problem: problemOf(error) }),
      ),
  );
  useEffect(() => {
    load();
  }, [load]);
  return { ...loaded, load };
}

const problemOf = (failure: unknown) =>
  (failure as { message?: string } | null)?.message || "Failed to load folio details.";
