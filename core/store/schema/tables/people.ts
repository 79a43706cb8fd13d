/** Family members, their identity documents, e-mail addresses and phone numbers. */
import {
  CREATED_AT,
  DISPLAY_ORDER,
  flag,
  LINK_ID,
  needs,
  RECORD_ID,
  type Table,
  TIMES,
} from "../table";

export const people: Table[] = [
  {
    name: "profiles",
    columns: `
      ${RECORD_ID},
      name TEXT NOT NULL,
      date_of_birth TEXT,
      gender TEXT,
      relationship TEXT,
      image_url TEXT,
      ${TIMES}`,
    unique: {
      one_profile_per_name: "(TRIM(name) COLLATE NOCASE) WHERE TRIM(name) <> ''",
    },
  },
  {
    name: "pans",
    columns: `
      ${RECORD_ID},
      pan TEXT NOT NULL UNIQUE,
      name TEXT,
      ${TIMES}`,
  },
  identityDocument("aadhaars"),
  identityDocument("driving_licenses"),
  identityDocument("voter_ids"),
  identityDocument("passports"),
  {
    name: "phones",
    columns: `
      ${RECORD_ID},
      phone TEXT NOT NULL UNIQUE,
      ${TIMES}`,
  },
  {
    name: "emails",
    columns: `
      ${RECORD_ID},
      email TEXT NOT NULL UNIQUE,
      name TEXT,
      provider TEXT NOT NULL DEFAULT 'unknown',
      ${flag("provider_connected")},
      ${flag("is_master_account")},
      ${flag("backup_enabled")},
      ${TIMES}`,
    unique: {
      one_master_account: "(is_master_account) WHERE is_master_account = 1",
    },
  },
  {
    name: "profile_links",
    columns: `
      ${LINK_ID},
      profile_id INTEGER NOT NULL ${needs("profiles")},
      entity_table TEXT NOT NULL,
      entity_id INTEGER NOT NULL,
      ${flag("is_primary")},
      ${DISPLAY_ORDER},
      ${CREATED_AT},
      UNIQUE (entity_table, entity_id, profile_id)`,
    unique: {
      one_primary_link_per_kind: "(profile_id, entity_table) WHERE is_primary = 1",
      one_holder_per_document:
        "(entity_table, entity_id) WHERE entity_table NOT IN ('emails', 'phones')",
    },
  },
];

function identityDocument(name: string): Table {
  return {
    name,
    columns: `
      ${RECORD_ID},
      identifier TEXT NOT NULL UNIQUE,
      name TEXT,
      ${TIMES}`,
  };
}
