/** Saved logins, notes, and the documents vault with its folders and attachments. */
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

export const papers: Table[] = [
  {
    name: "credentials",
    columns: `
      ${RECORD_ID},
      title TEXT NOT NULL,
      username TEXT,
      password TEXT,
      notes TEXT,
      url TEXT,
      owner_profile_id INTEGER ${needs("profiles")},
      source TEXT,
      ${TIMES}`,
  },
  {
    name: "notes",
    columns: `
      ${RECORD_ID},
      title TEXT NOT NULL,
      body TEXT NOT NULL DEFAULT '',
      sort_order INTEGER NOT NULL DEFAULT 0,
      ${flag("is_pinned")},
      ${TIMES},
      UNIQUE (title COLLATE NOCASE)`,
    unique: {
      one_pinned_note: "(is_pinned) WHERE is_pinned = 1",
    },
  },
  {
    name: "document_folders",
    columns: `
      ${RECORD_ID},
      name TEXT NOT NULL,
      sort_order INTEGER NOT NULL DEFAULT 0,
      ${TIMES},
      UNIQUE (name COLLATE NOCASE)`,
  },
  {
    name: "documents",
    columns: `
      ${RECORD_ID},
      doc_uuid TEXT NOT NULL UNIQUE,
      local_path TEXT NOT NULL,
      original_filename TEXT NOT NULL,
      file_size_bytes INTEGER NOT NULL,
      mime_type TEXT NOT NULL,
      content_hash TEXT NOT NULL UNIQUE,
      status TEXT NOT NULL DEFAULT 'active' CHECK (status IN ('active', 'deleted')),
      folder_id INTEGER ${needs("document_folders")},
      ${TIMES}`,
  },
  {
    name: "document_links",
    columns: `
      ${LINK_ID},
      doc_id INTEGER NOT NULL ${needs("documents")},
      entity_table TEXT NOT NULL,
      entity_id INTEGER NOT NULL,
      label TEXT,
      ${DISPLAY_ORDER},
      ${CREATED_AT},
      UNIQUE (entity_table, entity_id, doc_id)`,
  },
];
