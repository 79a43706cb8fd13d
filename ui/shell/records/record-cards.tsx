/** The cards of a page of records, each under the title of its group. */
import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import { memo, useEffect, useRef } from "react";
import type { FamilyProfile } from "../../../common/records/family";
import type { AccountSummaryBucket } from "../../../common/records/household";
import { LongList } from "../page/long-list";
import { CardWithDocuments } from "../papers/card-with-documents";
import { insuranceFormSectionTitleSx } from "./look";
import type { Group } from "./record-groups";
import type { DialogProps, Item, Loaded, OtherLists, RecordPage } from "./record-page";

/** Where the keyboard goes on when there is no card left. */
export const ADD_BUTTON = "add-record";

export type OpenDialog<Rows> = Pick<DialogProps, "mode" | "recordId" | "type"> & {
  list: keyof Rows;
};

interface CardsProps<
  Rows extends object,
  Account extends AccountSummaryBucket,
  Others extends object,
> {
  page: RecordPage<Rows, Account, Others>;
  groups: readonly Group<Rows>[];
  lists: Loaded<Rows>;
  others: OtherLists<Others>;
  profilesById: ReadonlyMap<number, FamilyProfile>;
  moment: Date;
  onOpen(dialog: OpenDialog<Rows>): void;
  onDelete(item: Item<Rows>): void;
}

export function Cards<
  Rows extends object,
  Account extends AccountSummaryBucket,
  Others extends object,
>({ groups, ...card }: CardsProps<Rows, Account, Others>) {
  // All side by side, so that a card stays as it is when another chip is chosen.
  return (
    <Box sx={card.page.isTwoWide ? twoWide : oneWide}>
      <LongList>
        {groups.flatMap(({ title, items }) => [
          ...(title
            ? [
                <Typography key={title} component="h2" sx={groupTitle}>
                  {title}
                </Typography>,
              ]
            : []),
          ...items.map((item) => <ItemCard key={cardId(item)} item={item} {...card} />),
        ])}
      </LongList>
    </Box>
  );
}

function DrawnItem<
  Rows extends object,
  Account extends AccountSummaryBucket,
  Others extends object,
>(props: Omit<CardsProps<Rows, Account, Others>, "groups"> & { item: Item<Rows> }) {
  const { page, item, onOpen, onDelete, ...read } = props;
  const { list, row, id, name } = item;
  const { Card, documentsOf, typeOf } = page.lists[list];
  return (
    <Box id={cardId(item)}>
      <CardWithDocuments table={documentsOf} id={id} title={name}>
        <Card
          row={row}
          {...read}
          actions={{
            onView: () => onOpen({ list, mode: "view", recordId: id }),
            onEdit: () => onOpen({ list, mode: "edit", recordId: id, type: typeOf?.(row) }),
            onDelete: () => onDelete(item),
          }}
        />
      </CardWithDocuments>
    </Box>
  );
}

/** There can be hundreds, and most of what happens on the page concerns none of them. */
const ItemCard = memo(DrawnItem) as unknown as typeof DrawnItem;

const oneWide = { display: "grid", gap: 1.5 };
const twoWide = {
  ...oneWide,
  gridTemplateColumns: { xs: "minmax(0, 1fr)", md: "repeat(2, minmax(0, 1fr))" },
  "& > div, & > div > *": { height: "100%" },
};

const groupTitle = [
  insuranceFormSectionTitleSx,
  { gridColumn: "1 / -1", "&:not(:first-of-type)": { mt: 1.5 } },
] as const;

export function cardId<Rows>({ list, id }: Item<Rows>): string {
  return `record-${String(list)}-${id}`;
}

/** The keyboard goes on at the card that takes the place of a deleted one. */
export function useFocusAfterDelete<Rows>() {
  const next = useRef<string | null>(null);
  useEffect(() => {
    if (!next.current) return;
    const place = document.getElementById(next.current);
    next.current = null;
    (place?.querySelector("button") ?? place)?.focus({ preventScroll: true });
  });
  return (groups: readonly Group<Rows>[], deleted: Item<Rows>) => {
    const items = groups.flatMap((group) => group.items);
    const at = items.indexOf(deleted);
    const neighbour = items[at + 1] ?? items[at - 1];
    next.current = neighbour ? cardId(neighbour) : ADD_BUTTON;
  };
}
