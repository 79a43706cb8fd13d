/*
 * Lays out card and page controls, one named state after another, over fixed figures. The bars
 * take their shares from `segments`, the rows of people look ids up in a map made from the shared
 * `family`, and clicks on a bar or a menu action end in a snackbar. It has to be rendered below a
 * router and the snackbar provider.
 */
import Box from "@mui/material/Box";
import Paper from "@mui/material/Paper";
import { Route, Routes } from "react-router";
import { CategoryStackedBar } from "../../ui/shell/charts/category-bar";
import { MoreActions } from "../../ui/shell/more-actions";
import { FilterChipGroup } from "../../ui/shell/page/filter-chips";
import { PageContainer } from "../../ui/shell/page/page-container";
import { TabbedPageLayout } from "../../ui/shell/page/tabbed-page-layout";
import { PeopleCoveredRow } from "../../ui/shell/people/covered-people";
import { useSnackbar } from "../../ui/shell/snackbar";
import { family } from "./family";
import type { Sample } from "./page";
import { Kept, State, States } from "./state";

/**
 * Each key serves as both id and label, so Silver: 0 becomes { id: "Silver", label: "Silver",
 * value: 0 }. Object keys can't repeat, which keeps the ids unique.
 */
const segments = (values: Record<string, number>) =>
  Object.entries(values).map(([label, value]) => ({ id: label, label, value }));
/**
 * Adds up to 400,000, so in the state with a totalValue of 800,000 the shares cover only half of
 * the total.
 */
const metals = segments({ "Gold jewellery": 300_000, "Gold coins and bars": 100_000, Silver: 0 });
/**
 * Plots is 9,000 of 13,109,000, about 0.07%: the share too small for its width.
 */
const many = segments({
  Residential: 9_500_000,
  Commercial: 2_400_000,
  "Agricultural land": 1_200_000,
  Plots: 9_000,
});

/**
 * Filled once, when the module loads, with ids 1 to 3. Id 12 in the Owners row has no entry, and
 * members pushed to `family` later don't show up here.
 */
const profilesById = new Map(family.map((member) => [member.id, member]));

const kinds = [
  { id: "all", label: "All", count: 12 },
  { id: "car", label: "Cars", count: 2 },
  { id: "two_wheeler", label: "Two-wheelers", count: 0 },
  { id: "commercial", label: "Commercial" },
];

/**
 * Paths come from the position: Vehicles gets /section/2, and reordering the labels moves the
 * addresses.
 */
const tabs = ["Overview", "Gold & Silver", "Vehicles", "Other"].map((label, at) => ({
  label,
  path: `/section/${at}`,
}));

/**
 * The inner route "*" matches any address, so the tabs and their page show even while the address
 * belongs to no tab.
 */
function Content() {
  const { showSnackbar } = useSnackbar();
  return (
    <States>
      <State name="Shares">
        <CategoryStackedBar segments={metals} />
      </State>
      <State name="Shares of a larger total, each a button">
        <CategoryStackedBar
          segments={metals}
          totalValue={800_000}
          onSegmentClick={({ label }) => showSnackbar(label, "info")}
        />
      </State>
      <State name="A share too small for its width">
        <CategoryStackedBar segments={many} />
      </State>
      <State name="One share alone, and none">
        <CategoryStackedBar segments={metals.slice(0, 1)} showLegend={false} />
        <CategoryStackedBar segments={[]} />
      </State>
      <State name="Chips">
        <Kept initial="car">
          {(value, setValue) => (
            <FilterChipGroup
              ariaLabel="Vehicle type"
              value={value}
              onChange={setValue}
              options={kinds}
            />
          )}
        </Kept>
      </State>
      <State name="Whose record it is">
        <Paper sx={{ display: "grid", gap: 2, p: 2 }}>
          <PeopleCoveredRow label="Owners" profileIds={[2, 3, 12]} profilesById={profilesById} />
          <PeopleCoveredRow
            label="Nominees"
            showPrimary={false}
            profileIds={[1]}
            profilesById={profilesById}
          />
          <PeopleCoveredRow label="Borrowers" profileIds={[]} profilesById={profilesById} />
        </Paper>
      </State>
      <State name="A card's menu">
        <CardMenu />
      </State>
      <State name="Tabs of a section">
        <Box sx={{ minWidth: 0 }}>
          <Routes>
            <Route element={<TabbedPageLayout tabs={tabs} />}>
              <Route path="*" element={<PageContainer>The page below its tabs</PageContainer>} />
            </Route>
          </Routes>
        </Box>
      </State>
    </States>
  );
}

/**
 * The menu sits inside a Paper with its own click handler. A click that MoreActions lets bubble
 * would also report "The card opens", so this state shows whether the two stay apart.
 */
function CardMenu() {
  const { showSnackbar } = useSnackbar();
  // The outer call runs during render and only binds the text; the snackbar appears when the
  // returned function is called.
  const say = (text: string) => () => showSnackbar(text, "info");
  return (
    <Paper sx={{ p: 2 }} onClick={say("The card opens")}>
      <MoreActions
        label="Menu"
        actions={[
          { text: "View", icon: "eye", run: say("View") },
          { text: "Edit", icon: "edit", run: say("Edit") },
          { text: "Delete", icon: "trash", run: say("Delete"), isDanger: true },
        ]}
      />
    </Paper>
  );
}

export const sample: Sample = { title: "Cards and pages", Content };
