/*
 * Shows the form fields and record pickers in their various states. Where a value should change,
 * `Kept` holds it and hands the field the value and its setter; read-only, disabled and empty
 * examples get a fixed value and a handler that does nothing. The record pickers share one set of
 * accessors for the made-up vehicles.
 */
import { DateInputWithPicker } from "../../ui/shell/fields/date-field";
import { ChoiceField, FormTextField } from "../../ui/shell/fields/form-field";
import { EntityChipMultiSelect } from "../../ui/shell/fields/record-picker";
import { SearchField } from "../../ui/shell/fields/search-field";
import type { Sample } from "./page";
import { Kept, State, States } from "./state";

/**
 * The second vehicle has an empty plate, so the pickers also meet a record whose subtitle is an
 * empty string.
 */
const vehicles = [
  { id: 1, name: "Maruti Swift", plate: "KA 01 AB 1234" },
  { id: 2, name: "Royal Enfield Classic 350", plate: "" },
];
/**
 * Tells a picker how to read a vehicle, and is spread into each of the three pickers below. A
 * selection holds the ids that getItemId returns, so an initial value of [1] stands for Maruti
 * Swift.
 */
const ofVehicles = {
  getItemId: ({ id }: (typeof vehicles)[0]) => id,
  getPrimaryLabel: ({ name }: (typeof vehicles)[0]) => name,
  getSubtitle: ({ plate }: (typeof vehicles)[0]) => plate,
  // Without `as const` the return type would widen to string and no longer name one particular
  // icon.
  getIcon: () => "car" as const,
};
/**
 * Shared by two states. Clicking it adds no vehicle, so the list stays as it is.
 */
const createAction = { label: "Add a vehicle", onClick: () => {} };

/**
 * The casts on the initial values give the state its full type: a bare "" or [] says nothing of
 * the choices or numbers that are to follow. The output beside the first date field prints the
 * value exactly as the field reports it, which makes visible what a partly typed or cleared date
 * hands to its form. Dates go in as year-month-day text, such as 2024-03-12.
 */
function Content() {
  return (
    <States>
      <State name="Text">
        <FormTextField label="Display name" required placeholder="e.g. HDFC salary account" />
      </State>
      <State name="Choice">
        <Kept initial={"" as "" | "savings" | "current"}>
          {(value, setValue) => (
            <ChoiceField<"savings" | "current">
              label="Account type"
              emptyHint="Select a type"
              choices={[
                { value: "savings", label: "Savings" },
                { value: "current", label: "Current" },
              ]}
              value={value}
              onChange={setValue}
            />
          )}
        </Kept>
      </State>
      <State name="Date in a form">
        <Kept initial="">
          {(value, setValue) => (
            <>
              <DateInputWithPicker
                label="Investment date"
                variant="outlined"
                fullWidth
                required
                value={value}
                onChange={setValue}
              />
              <output aria-label="Value">{value}</output>
            </>
          )}
        </Kept>
      </State>
      <State name="Date by itself">
        <Kept initial="2024-03-12">
          {(value, setValue) => <DateInputWithPicker value={value} onChange={setValue} />}
        </Kept>
      </State>
      <State name="Date, to read and disabled">
        <DateInputWithPicker value="2024-03-12" onChange={() => {}} readOnly />
        <DateInputWithPicker value="2024-03-12" onChange={() => {}} disabled variant="outlined" />
      </State>
      <State name="Search">
        <Kept initial="pin">
          {(value, setValue) => (
            <SearchField label="Search credentials" value={value} onChange={setValue} />
          )}
        </Kept>
      </State>
      <State name="Records to link">
        <Kept initial={[] as number[]}>
          {(value, setValue) => (
            <EntityChipMultiSelect
              {...ofVehicles}
              label="Vehicles"
              items={vehicles}
              value={value}
              onChange={setValue}
              createAction={createAction}
            />
          )}
        </Kept>
      </State>
      <State name="One record at most">
        <Kept initial={[1]}>
          {(value, setValue) => (
            <EntityChipMultiSelect
              {...ofVehicles}
              label="Financed vehicle"
              items={vehicles}
              value={value}
              onChange={setValue}
              maxSelection={1}
              markPrimary={false}
            />
          )}
        </Kept>
      </State>
      <State name="No records to link">
        <EntityChipMultiSelect
          {...ofVehicles}
          label="Vehicles"
          items={[]}
          value={[]}
          onChange={() => {}}
          emptyListPrimary="You haven't added any vehicles yet."
          emptyListSubtitle="Add one first, then link it here."
          emptyListIcon="car"
          createAction={createAction}
        />
      </State>
    </States>
  );
}

/**
 * The export must keep the name `sample`, since page.tsx picks exactly that name out of each
 * module.
 */
export const sample: Sample = { title: "Fields", Content };
