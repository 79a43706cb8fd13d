/** Adds, edits and shows a property. */
import type { PropertyEntry, RealEstateProperty } from "../../../common/records/assets";
import { RecordDialog } from "../../shell/records/record-dialog";
import type { RecordForm } from "../../shell/records/record-form";
import type { DialogProps } from "../../shell/records/record-page";
import { linkedMembers, linksTo, parseOptionalNum } from "../../shell/records/values";
import { ASSET_BUTTONS, assetFields } from "../asset-fields";
import { realEstatePropertyService } from "./property-service";
import { getPropertyTypeConfig, PROPERTY_TYPE_OPTIONS } from "./property-types";

/**
 * Takes any draft with a type, so the shared fields and the size field below can both use it. An
 * unknown type gets the examples of a home.
 */
const examplesOf = ({ property_type }: { property_type: string }) =>
  getPropertyTypeConfig(property_type).examples;
const fields = assetFields(examplesOf);

/**
 * Describes the dialog as data for RecordDialog. The keys of start are the columns that a new
 * draft begins with, plus owners, which isn't a column but is kept as links.
 */
const form: RecordForm<RealEstateProperty, "owners", PropertyEntry> = {
  called: "property",
  saves: ASSET_BUTTONS,
  // Worked out from the draft, so the words follow the chosen type: "agricultural_land" gives "Add
  // agricultural land" and "Agricultural land added."
  texts: ({ property_type }) => {
    const { addTitle, editTitle, addSuccessMessage } = getPropertyTypeConfig(property_type);
    return { add: addTitle, edit: editTitle, added: addSuccessMessage };
  },
  start: {
    property_type: "residential",
    property_address: "",
    latitude: "",
    longitude: "",
    size_text: "",
    current_value: "",
    purchase_date: "",
    purchase_value: "",
    owners: [],
  },
  type: {
    kind: "choice",
    column: "property_type",
    label: "Property type",
    required: true,
    choices: PROPERTY_TYPE_OPTIONS,
  },
  fields: [
    fields.name,
    [
      {
        kind: "text",
        column: "size_text",
        label: "Size",
        // A function, since the example changes with the type: "e.g. 2,400 sq ft" for commercial.
        placeholder: (draft) => examplesOf(draft).size,
      },
      fields.currentValue,
    ],
    [fields.purchaseDate, fields.purchaseValue],
    { ...fields.owners, placeholder: "Select owners" },
  ],
  notesPlaceholder: "Property address or anything important to remember goes here.",
  // Nobody sees these here, and they stay as they are.
  columns: ({ property_address, latitude, longitude }) => ({
    property_address: property_address || null,
    latitude: parseOptionalNum(latitude),
    longitude: parseOptionalNum(longitude),
  }),
  load: realEstatePropertyService.getProperty,
  // The links become the owners of the draft here, and create and update turn them back. All three
  // must name the same role, "owner", or owners that were saved wouldn't be found again.
  read: ({ property, links }) => [property, { owners: linkedMembers(links, "owner") }],
  create: (property, { owners }) =>
    realEstatePropertyService.createProperty(property, linksTo(owners, "owner")),
  update: (id, property, { owners }) =>
    realEstatePropertyService.updateProperty(id, property, linksTo(owners, "owner")),
};

/**
 * The type is taken out of the props and handed over as the start. Without one, the start adds
 * nothing to the form's own, which is residential.
 */
export const AddRealEstatePropertyModal = ({ type, ...props }: DialogProps) => (
  <RecordDialog form={form} start={type ? { property_type: type } : {}} {...props} />
);
