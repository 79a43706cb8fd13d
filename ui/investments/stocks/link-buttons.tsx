/**
 * The ways to a new demat account. While a portal is being visited, nothing else can be begun, and its
 * button brings back its window.
 */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import { DEPOSITORIES, type Depository } from "../../../common/depositories";
import { MinimalistIcon } from "../../shell/icons";
import { AddMenu } from "../../shell/records/add-menu";
import { ADD_BUTTON } from "../../shell/records/record-cards";

/**
 * Shared by the menu and the pair of buttons, so either can be used with the same state.
 */
interface LinkButtonsProps {
  /** Whose portal is being visited. */
  visited: Depository | null;
  /**
   * Called for a new link and also for the portal already being visited, so the owner has to tell
   * the two apart.
   */
  onLink(depository: Depository): void;
}

/**
 * The order matters: it is that of the menu, and the first one gets the filled button with the
 * plus sign.
 */
const WAYS = ["cdsl", "nsdl"] as const;

const offerOf = (depository: Depository) => `Link ${DEPOSITORIES[depository]} account`;
const openingOf = (depository: Depository) => `Opening ${DEPOSITORIES[depository]}…`;

/**
 * While a portal is visited, `working` carries its text and `onWorking` calls `onLink` for that
 * same depository. With no visit, `working` is undefined.
 */
export function LinkMenu({ visited, onLink }: LinkButtonsProps) {
  return (
    <AddMenu<typeof DEPOSITORIES>
      id={ADD_BUTTON}
      label="Link demat account"
      hint="Log in to auto-import your holdings"
      working={visited ? openingOf(visited) : undefined}
      onWorking={() => visited && onLink(visited)}
      offers={WAYS.map((list) => ({ label: offerOf(list), icon: "globe", list }))}
      onAdd={({ list }) => onLink(list)}
    />
  );
}

/**
 * During a visit to "cdsl", the button for "nsdl" is disabled, while that for "cdsl" stays
 * clickable and shows a spinner and "Opening".
 */
export function FirstLink({ visited, onLink }: LinkButtonsProps) {
  return (
    <Box sx={{ display: "flex", flexWrap: "wrap", justifyContent: "center", gap: 1 }}>
      {WAYS.map((depository, at) => (
        <Button
          key={depository}
          variant={at === 0 ? "contained" : "outlined"}
          disabled={visited !== null && visited !== depository}
          onClick={() => onLink(depository)}
          startIcon={
            visited === depository ? (
              <CircularProgress size={14} color="inherit" />
            ) : (
              at === 0 && <MinimalistIcon name="plus" size="sm" />
            )
          }
        >
          {visited === depository ? openingOf(depository) : offerOf(depository)}
        </Button>
      ))}
    </Box>
  );
}
