/** What a page's cards and dialogs name besides its own records. */
import { useState } from "react";
import { logger } from "../bridge/logger";
import { useLatestAnswer } from "../latest-answer";
import { readList, Unread } from "./record-lists";
import type { ListSource, OtherList, OtherLists } from "./record-page";

type Sources<Others> = { readonly [List in keyof Others]: ListSource };

export function useOtherLists<Others extends object>(sources = {} as Sources<Others>) {
  const names = Object.keys(sources) as (keyof Others)[];
  const each = (listOf: (name: keyof Others, at: number) => OtherList<unknown>) =>
    Object.fromEntries(names.map((name, at) => [name, listOf(name, at)])) as OtherLists<Others>;
  const [others, setOthers] = useState(() => each(() => ({ rows: [] })));
  const latest = useLatestAnswer();

  const reload = async () => {
    if (names.length === 0) return;
    const reading = names.map((name) =>
      readList(sources[name]).catch((error) => {
        logger.error(`${String(name)} could not be read`, error);
        return new Unread(sources[name].unloaded);
      }),
    );
    await latest.ask(
      Promise.all(reading),
      (answers) =>
        setOthers((last) =>
          each((name, at) => {
            const rows = answers[at] ?? [];
            // What can't be read any more stays as it was.
            return rows instanceof Unread ? { ...last[name], problem: rows.reason } : { rows };
          }),
        ),
      () => {},
    );
  };
  return { others, reload };
}
