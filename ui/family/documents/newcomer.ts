/** A document that was just added comes into sight, on whatever page of the list it has its place. */
import { useRef } from "react";
import { reveal } from "../../shell/papers/vault-list-view";
import type { Pages } from "../../shell/tables/pages";

type Id = string | number;

export function useNewcomer(pages: Pick<Pages<unknown>, "size" | "turnTo">) {
  // Its rows can become more or fewer while a large file is on its way.
  const latest = useRef(pages);
  latest.current = pages;
  const awaited = useRef<Id>(undefined);
  return {
    /** `rows` are all that the list will show. */
    show(id: Id, rows: readonly { id: Id }[]) {
      const at = rows.findIndex((row) => row.id === id);
      if (at < 0) return;
      awaited.current = id;
      latest.current.turnTo(Math.floor(at / latest.current.size));
    },
    /** The `ref` of a row, which scrolls to the newcomer once. */
    rowOf: (id: Id) => (row: HTMLElement | null) => {
      if (!row || awaited.current !== id) return;
      awaited.current = undefined;
      reveal(row);
    },
  };
}
