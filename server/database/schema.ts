/**
 * The schema's history: a database takes the steps that it has not seen yet. A step that has been
 * released never changes; what comes later is a step of its own. Both engines read them: a semicolon stands only between
 * statements. Times are epoch milliseconds.
 */
export const schema: readonly string[] = [
  `
  CREATE TABLE organisation (
    id BIGINT PRIMARY KEY,
    name TEXT NOT NULL,
    last_change BIGINT NOT NULL
  );

  CREATE TABLE record (
    organisation BIGINT NOT NULL REFERENCES organisation (id),
    kind TEXT NOT NULL,
    record_key TEXT NOT NULL,
    changed BIGINT NOT NULL,
    deleted SMALLINT NOT NULL,
    content TEXT NOT NULL,
    arrivals TEXT NOT NULL,
    PRIMARY KEY (organisation, kind, record_key)
  );
  CREATE INDEX record_changes ON record (organisation, kind, deleted, changed, record_key);

  CREATE TABLE account (
    id BIGINT PRIMARY KEY,
    organisation BIGINT NOT NULL REFERENCES organisation (id),
    email TEXT NOT NULL UNIQUE,
    name TEXT NOT NULL,
    password TEXT,
    verified SMALLINT NOT NULL,
    created BIGINT NOT NULL,
    updated BIGINT NOT NULL
  );

  CREATE TABLE device (
    organisation BIGINT NOT NULL REFERENCES organisation (id),
    uuid TEXT NOT NULL,
    description TEXT NOT NULL,
    first_seen BIGINT NOT NULL,
    last_seen BIGINT NOT NULL,
    PRIMARY KEY (organisation, uuid)
  );

  CREATE TABLE session (
    token TEXT PRIMARY KEY,
    account BIGINT NOT NULL REFERENCES account (id),
    device TEXT NOT NULL,
    expires BIGINT NOT NULL
  );
  CREATE INDEX session_account ON session (account);

  CREATE TABLE ticket (
    secret TEXT PRIMARY KEY,
    purpose TEXT NOT NULL,
    account BIGINT NOT NULL REFERENCES account (id),
    expires BIGINT NOT NULL
  );
  CREATE INDEX ticket_account ON ticket (account, purpose);

  CREATE TABLE picture (
    id TEXT PRIMARY KEY,
    organisation BIGINT NOT NULL REFERENCES organisation (id),
    picture_use TEXT NOT NULL,
    owner TEXT NOT NULL,
    name TEXT NOT NULL,
    type TEXT NOT NULL,
    added BIGINT NOT NULL
  );
  CREATE INDEX picture_place ON picture (organisation, picture_use, owner)
  `,
  'ALTER TABLE picture ADD COLUMN size BIGINT NOT NULL DEFAULT 0',
  `
  CREATE TABLE mark (
    organisation BIGINT NOT NULL REFERENCES organisation (id),
    mark TEXT NOT NULL,
    PRIMARY KEY (organisation, mark)
  )
  `,
  `
  ALTER TABLE device ADD COLUMN own_name TEXT NOT NULL DEFAULT '';
  ALTER TABLE device ADD COLUMN disowned TEXT NOT NULL DEFAULT ''
  `,
  `
  CREATE TABLE attempt (
    subject TEXT PRIMARY KEY,
    times BIGINT NOT NULL,
    ends BIGINT NOT NULL
  );
  CREATE INDEX attempt_end ON attempt (ends);
  CREATE INDEX session_end ON session (expires);
  CREATE INDEX ticket_end ON ticket (expires);

  CREATE TABLE picture_content (
    id TEXT PRIMARY KEY,
    base64 TEXT NOT NULL
  );

  CREATE INDEX record_times ON record (organisation, deleted, changed, kind, record_key)
  `,
  `
  CREATE TABLE store_name (
    name TEXT PRIMARY KEY,
    organisation BIGINT NOT NULL UNIQUE REFERENCES organisation (id)
  )
  `,
  `
  ALTER TABLE ticket ADD COLUMN basis TEXT NOT NULL DEFAULT '';
  UPDATE ticket SET basis = (SELECT email FROM account WHERE account.id = ticket.account) WHERE purpose <> 'code'
  `,
  `
  CREATE TABLE picture_part (
    id TEXT NOT NULL,
    place BIGINT NOT NULL,
    base64 TEXT NOT NULL,
    PRIMARY KEY (id, place)
  );
  INSERT INTO picture_part (id, place, base64)
    WITH RECURSIVE part (id, place) AS (
      SELECT id, 0 FROM picture_content
      UNION ALL
      SELECT part.id, place + 1 FROM part JOIN picture_content ON picture_content.id = part.id
      WHERE (place + 1) * 200000 < length(base64)
    )
    SELECT part.id, place, substr(base64, place * 200000 + 1, 200000)
    FROM part JOIN picture_content ON picture_content.id = part.id;
  DROP TABLE picture_content
  `,
  `
  ALTER TABLE mark ADD COLUMN device TEXT NOT NULL DEFAULT '';
  ALTER TABLE device ADD COLUMN mark TEXT NOT NULL DEFAULT '0'
  `,
];
