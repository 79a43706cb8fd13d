/** How accounts are added: on the page of their scheme, to which the overview leads. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import { useEffect } from "react";
import { useLocation, useNavigate } from "react-router";
import { capitalized } from "../../../common/text";
import { MinimalistIcon } from "../../shell/icons";
import { AddMenu } from "../../shell/records/add-menu";
import type { AddOffer } from "../../shell/records/record-page";
import { useOpenPortal } from "./epf/epf-portal";
import { trackIn } from "./scheme";
import type { Rows, SchemeName } from "./section";

export const LINK: AddOffer<Rows> = { label: "Link from EPFO portal", icon: "globe", list: "epf" };

const OFFERS: AddOffer<Rows>[] = [
  { ...LINK, section: "EPF" },
  { label: "Add EPF account", icon: "plus", list: "epf" },
  { label: "Add PPF account", icon: "plus", list: "ppf", section: "PPF" },
  { label: "Add NPS account", icon: "plus", list: "nps", section: "NPS" },
];

/** What a navigation carries that asks a scheme's page to add an account. */
const addRequest = (name: SchemeName) => `open${capitalized(name)}Modal`;

export function FixedIncomeAddMenu() {
  const navigate = useNavigate();
  const openPortal = useOpenPortal();
  return (
    <AddMenu
      offers={OFFERS}
      onAdd={({ label, list }) => {
        const path = `/assets/fixed-income/${list}`;
        const source = { source: "overview" };
        if (label === LINK.label) {
          trackIn("epf", "add_clicked", source);
          navigate(path);
          openPortal();
        } else {
          trackIn(list, list === "epf" ? "add_manual_clicked" : "add_clicked", source);
          navigate(path, { state: { [addRequest(list)]: "add" } });
        }
      }}
    />
  );
}

/** Answers the overview's request once: back and forward don't repeat it. */
export function useAddRequest(name: SchemeName, add: () => void) {
  const { state, pathname } = useLocation();
  const navigate = useNavigate();
  const isAsked = state?.[addRequest(name)] === "add";
  // biome-ignore lint/correctness/useExhaustiveDependencies: for each request, and for nothing else
  useEffect(() => {
    if (!isAsked) return;
    add();
    navigate(pathname, { replace: true });
  }, [isAsked]);
}

interface FirstAccountProps {
  /** "Add PPF account" */
  text: string;
  onAdd(): void;
  /** Where accounts also come from a portal, which then is the first choice. */
  onLink?(): void;
}

export function FirstAccount({ text, onAdd, onLink }: FirstAccountProps) {
  const plus = <MinimalistIcon name="plus" size="sm" />;
  return (
    <Box sx={{ display: "flex", flexWrap: "wrap", justifyContent: "center", gap: 1 }}>
      {onLink && (
        <Button variant="contained" startIcon={plus} onClick={onLink}>
          {LINK.label}
        </Button>
      )}
      <Button
        variant={onLink ? "outlined" : "contained"}
        startIcon={!onLink && plus}
        onClick={onAdd}
      >
        {text}
      </Button>
    </Box>
  );
}
