CREATE TABLE notes (
  id TEXT PRIMARY KEY NOT NULL,
  text TEXT NOT NULL,
  changed_at TEXT NOT NULL
) STRICT, WITHOUT ROWID;

CREATE INDEX notes_by_change ON notes (changed_at DESC);

-- The workspace has one person; the record is the backend's own.
CREATE TABLE person (
  only INTEGER PRIMARY KEY NOT NULL CHECK (only = 1),
  record TEXT NOT NULL
) STRICT;
