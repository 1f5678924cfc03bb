/*
 * Takes an SQLite database from whatever form it has to the wanted one by running SQL scripts in a
 * fixed order. The database itself remembers in user_version how many of them it has had, and that
 * count is also the array index of the next one. Scripts do more than create tables: several
 * rewrite rows, and two call JavaScript functions, which must be registered on the connection
 * before the first script runs. Tables, rows and count change together in one transaction for each
 * script, which lets an interrupted run go on where it stopped.
 */
import type { Database } from 'better-sqlite3';
import { keepFormerForm } from './formerForm';
import { nameOrder } from './nameOrder';
import { picturesIn } from './notePictures';

/**
 * Every change of the database's form, in order. A step that was ever released stays as it is;
 * changes come as new steps at the end.
 */
const steps: readonly string[] = [
  `
  CREATE TABLE accounts (
    uin INTEGER PRIMARY KEY,
    kind TEXT NOT NULL CHECK (kind IN ('kesh', 'tolli')),
    name TEXT NOT NULL COLLATE NOCASE,
    nickname TEXT NOT NULL,
    openid TEXT NOT NULL UNIQUE,
    password TEXT NOT NULL,
    independent_password TEXT,
    total_space INTEGER NOT NULL,
    first_sign_in_ended INTEGER NOT NULL DEFAULT 0,
    blocked INTEGER NOT NULL DEFAULT 0,
    created INTEGER NOT NULL,
    UNIQUE (kind, name)
  ) STRICT;

  -- Tickets are kept as digests: who reads the database cannot sign in with them.
  CREATE TABLE tickets (
    digest BLOB PRIMARY KEY,
    purpose TEXT NOT NULL,
    uin INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    session TEXT NOT NULL,
    expires INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX tickets_of_session ON tickets (session);
  CREATE INDEX tickets_by_end ON tickets (expires);

  CREATE TABLE account_values (
    uin INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    key TEXT NOT NULL,
    value TEXT NOT NULL,
    PRIMARY KEY (uin, key)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE spaces (
    id INTEGER PRIMARY KEY,
    kind TEXT NOT NULL,
    owner INTEGER NOT NULL REFERENCES accounts,
    root_key TEXT NOT NULL UNIQUE,
    top_folder INTEGER,
    used_space INTEGER NOT NULL DEFAULT 0
  ) STRICT;
  CREATE INDEX spaces_of_owner ON spaces (owner, kind);

  -- An item in the recycle bin has no parent; what lies below it keeps its place. All of them name
  -- the entry of the bin in "recycled".
  CREATE TABLE recycle_bin (
    id INTEGER PRIMARY KEY,
    space INTEGER NOT NULL REFERENCES spaces,
    old_folder_key TEXT NOT NULL,
    old_path TEXT NOT NULL,
    deleted INTEGER NOT NULL,
    expires INTEGER NOT NULL,
    size INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX recycle_bin_by_end ON recycle_bin (expires);

  CREATE TABLE folders (
    id INTEGER PRIMARY KEY,
    key TEXT NOT NULL UNIQUE,
    space INTEGER NOT NULL REFERENCES spaces,
    parent INTEGER REFERENCES folders,
    name TEXT NOT NULL,
    name_order TEXT NOT NULL,
    created INTEGER NOT NULL,
    modified INTEGER NOT NULL,
    recycled INTEGER REFERENCES recycle_bin,
    UNIQUE (parent, name)
  ) STRICT;
  CREATE INDEX folders_by_name ON folders (parent, name_order, id);
  CREATE INDEX folders_by_time ON folders (parent, modified, id);
  CREATE INDEX folders_of_space ON folders (space, recycled);
  CREATE INDEX folders_in_bin ON folders (recycled) WHERE recycled IS NOT NULL;

  -- File contents that lie complete in the blob folder, by the SHA-1 of the whole content.
  CREATE TABLE contents (
    sha TEXT PRIMARY KEY,
    size INTEGER NOT NULL,
    md5 TEXT NOT NULL
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE files (
    id INTEGER PRIMARY KEY,
    key TEXT NOT NULL UNIQUE,
    space INTEGER NOT NULL REFERENCES spaces,
    folder INTEGER REFERENCES folders,
    name TEXT NOT NULL,
    name_order TEXT NOT NULL,
    size INTEGER NOT NULL,
    sha TEXT NOT NULL REFERENCES contents,
    created INTEGER NOT NULL,
    modified INTEGER NOT NULL,
    version INTEGER NOT NULL DEFAULT 1,
    library INTEGER NOT NULL,
    library_group INTEGER NOT NULL,
    taken INTEGER NOT NULL,
    details TEXT NOT NULL,
    thumb_key TEXT UNIQUE,
    uploader INTEGER NOT NULL,
    recycled INTEGER REFERENCES recycle_bin,
    UNIQUE (folder, name)
  ) STRICT;
  CREATE INDEX files_by_name ON files (folder, name_order, id);
  CREATE INDEX files_by_time ON files (folder, modified, id);
  CREATE INDEX files_of_space ON files (space, recycled);
  CREATE INDEX files_of_content ON files (sha, space);
  CREATE INDEX files_in_bin ON files (recycled) WHERE recycled IS NOT NULL;
  CREATE INDEX library_by_time ON files (space, library, modified, id)
    WHERE recycled IS NULL;
  CREATE INDEX library_by_name ON files (space, library, name_order, id)
    WHERE recycled IS NULL;
  CREATE INDEX library_by_taken ON files (space, library, taken, id)
    WHERE recycled IS NULL;
  CREATE INDEX library_by_size ON files (space, library, size, id)
    WHERE recycled IS NULL;

  CREATE TRIGGER file_added AFTER INSERT ON files BEGIN
    UPDATE spaces SET used_space = used_space + new.size WHERE id = new.space;
  END;
  CREATE TRIGGER file_removed AFTER DELETE ON files BEGIN
    UPDATE spaces SET used_space = used_space - old.size WHERE id = old.space;
  END;
  CREATE TRIGGER file_changed AFTER UPDATE OF size, space ON files BEGIN
    UPDATE spaces SET used_space = used_space - old.size WHERE id = old.space;
    UPDATE spaces SET used_space = used_space + new.size WHERE id = new.space;
  END;

  CREATE TABLE uploads (
    check_key TEXT PRIMARY KEY,
    uin INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    mark TEXT NOT NULL,
    folder INTEGER NOT NULL REFERENCES folders ON DELETE CASCADE,
    name TEXT NOT NULL,
    size INTEGER NOT NULL,
    sha TEXT NOT NULL,
    replace INTEGER NOT NULL,
    details TEXT NOT NULL,
    modified INTEGER NOT NULL,
    batch TEXT NOT NULL,
    expires INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX uploads_of_account ON uploads (uin, mark);
  CREATE INDEX uploads_of_folder ON uploads (folder);
  CREATE INDEX uploads_of_content ON uploads (sha);

  -- Group 1 has no row of its own before it gets a cover: it always exists.
  CREATE TABLE picture_groups (
    space INTEGER NOT NULL REFERENCES spaces,
    number INTEGER NOT NULL,
    name TEXT NOT NULL,
    cover INTEGER REFERENCES files ON DELETE SET NULL,
    PRIMARY KEY (space, number),
    UNIQUE (space, name)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX picture_groups_by_cover ON picture_groups (cover);

  CREATE TABLE activity (
    id INTEGER PRIMARY KEY,
    uin INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    day INTEGER NOT NULL,
    action INTEGER NOT NULL,
    batch TEXT NOT NULL,
    created INTEGER NOT NULL,
    modified INTEGER NOT NULL,
    hidden INTEGER NOT NULL DEFAULT 0
  ) STRICT;
  CREATE INDEX activity_by_time ON activity (uin, day, modified, id);
  CREATE UNIQUE INDEX activity_of_batch ON activity (uin, day, action, batch);
  CREATE TABLE activity_items (
    activity INTEGER NOT NULL REFERENCES activity ON DELETE CASCADE,
    position INTEGER NOT NULL,
    folder INTEGER REFERENCES folders ON DELETE CASCADE,
    file INTEGER REFERENCES files ON DELETE CASCADE,
    PRIMARY KEY (activity, position)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX activity_of_folder ON activity_items (folder);
  CREATE INDEX activity_of_file ON activity_items (file);
  `,
  `
  -- What documents say, for the search; empty for those that cannot be read.
  CREATE TABLE content_texts (
    sha TEXT PRIMARY KEY REFERENCES contents ON DELETE CASCADE,
    text TEXT NOT NULL
  ) STRICT;
  `,
  `
  -- A sender whose connection broke at the very end still learns that its file has arrived.
  CREATE TABLE finished_uploads (
    check_key TEXT PRIMARY KEY,
    uin INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    size INTEGER NOT NULL,
    expires INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  `,
  `
  -- Names were once ordered by their characters' numbers.
  UPDATE folders SET name_order = order_of(name) WHERE parent IS NOT NULL;
  UPDATE files SET name_order = order_of(name);
  `,
  `
  -- Counts of the picture groups, and their newest pictures.
  CREATE INDEX library_by_group ON files (space, library, library_group, modified, id)
    WHERE recycled IS NULL;
  `,
  `
  -- Folders and files of a space, the recycle bin included, without its top folder.
  ALTER TABLE spaces ADD COLUMN items INTEGER NOT NULL DEFAULT -1;
  UPDATE spaces SET items = (SELECT count(*) - 1 FROM folders WHERE space = spaces.id)
    + (SELECT count(*) FROM files WHERE space = spaces.id);
  ${['folders', 'files']
    .map(
      (table) => `
      CREATE TRIGGER ${table}_counted AFTER INSERT ON ${table} BEGIN
        UPDATE spaces SET items = items + 1 WHERE id = new.space;
      END;
      CREATE TRIGGER ${table}_uncounted AFTER DELETE ON ${table} BEGIN
        UPDATE spaces SET items = items - 1 WHERE id = old.space;
      END;
      CREATE TRIGGER ${table}_recounted AFTER UPDATE OF space ON ${table} BEGIN
        UPDATE spaces SET items = items - 1 WHERE id = old.space;
        UPDATE spaces SET items = items + 1 WHERE id = new.space;
      END;`,
    )
    .join('')}
  `,
  `
  CREATE TABLE clock (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    believed INTEGER NOT NULL,
    leapt_to INTEGER
  ) STRICT;

  -- What a document said goes with the last file that held it.
  DELETE FROM content_texts WHERE sha NOT IN (SELECT sha FROM files);
  CREATE TRIGGER text_of_removed AFTER DELETE ON files BEGIN
    DELETE FROM content_texts
      WHERE sha = old.sha AND NOT EXISTS (SELECT 1 FROM files WHERE sha = old.sha);
  END;
  CREATE TRIGGER text_of_replaced AFTER UPDATE OF sha ON files BEGIN
    DELETE FROM content_texts
      WHERE sha = old.sha AND NOT EXISTS (SELECT 1 FROM files WHERE sha = old.sha);
  END;
  `,
  `
  -- A space without a quota of its own counts against that of its owner.
  ALTER TABLE spaces ADD COLUMN total_space INTEGER;

  -- Who announced the upload, and with which proof: the right is asked for again at its end.
  ALTER TABLE uploads ADD COLUMN caller TEXT NOT NULL DEFAULT '';
  UPDATE uploads SET caller = json_object('uin', uin, 'session', '', 'proof', json_object());
  `,
  `
  -- Long changes go through a folder's content in the order of its ids.
  CREATE INDEX files_of_folder ON files (folder, id, size);
  CREATE INDEX folders_of_parent ON folders (parent, id);

  -- Folders whose content has yet to take their "space" and "recycled".
  CREATE TABLE unsettled (
    job TEXT NOT NULL,
    folder INTEGER NOT NULL REFERENCES folders ON DELETE CASCADE,
    last_file INTEGER NOT NULL,
    last_folder INTEGER NOT NULL,
    PRIMARY KEY (job, folder)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX unsettled_by_folder ON unsettled (folder);

  ALTER TABLE recycle_bin ADD COLUMN state TEXT NOT NULL DEFAULT 'kept'
    CHECK (state IN ('kept', 'draft', 'restored', 'cleared'));
  CREATE INDEX recycle_bin_cleared ON recycle_bin (space) WHERE state = 'cleared';

  -- What goes to another space leaves no trace in the one that it came from.
  CREATE TRIGGER file_left AFTER UPDATE OF space ON files WHEN old.space != new.space BEGIN
    DELETE FROM activity_items WHERE file = old.id;
    UPDATE picture_groups SET cover = NULL WHERE cover = old.id;
  END;
  CREATE TRIGGER folder_left AFTER UPDATE OF space ON folders WHEN old.space != new.space BEGIN
    DELETE FROM activity_items WHERE folder = old.id;
  END;
  `,
  `
  CREATE TABLE tasks (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    kind TEXT NOT NULL,
    uin INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    caller TEXT NOT NULL,
    input TEXT NOT NULL,
    state TEXT,
    status TEXT NOT NULL DEFAULT 'open' CHECK (status IN ('open', 'done', 'failed')),
    retcode INTEGER NOT NULL DEFAULT 0,
    retmsg TEXT NOT NULL DEFAULT '',
    starts INTEGER NOT NULL DEFAULT 0,
    created INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX tasks_of_account ON tasks (uin, kind);
  CREATE INDEX tasks_by_status ON tasks (kind, status);
  `,
  `
  -- What is seen in pictures and the keywords that they carry; NULL until it has been read.
  CREATE TABLE picture_words (
    id INTEGER PRIMARY KEY,
    sha TEXT NOT NULL UNIQUE REFERENCES contents ON DELETE CASCADE,
    tries INTEGER NOT NULL DEFAULT 0,
    tags TEXT,
    text TEXT
  ) STRICT;
  CREATE INDEX unread_picture_tags ON picture_words (tries, id DESC) WHERE tags IS NULL;
  CREATE INDEX unread_picture_texts ON picture_words (tries, id DESC) WHERE text IS NULL;
  INSERT OR IGNORE INTO picture_words (sha) SELECT sha FROM files WHERE library = 2 ORDER BY id;

  CREATE TRIGGER picture_added AFTER INSERT ON files WHEN new.library = 2 BEGIN
    INSERT INTO picture_words (sha) VALUES (new.sha) ON CONFLICT DO NOTHING;
  END;
  CREATE TRIGGER picture_changed AFTER UPDATE OF sha, library ON files BEGIN
    INSERT INTO picture_words (sha) SELECT new.sha WHERE new.library = 2 ON CONFLICT DO NOTHING;
    DELETE FROM picture_words
      WHERE sha = old.sha AND NOT EXISTS (SELECT 1 FROM files WHERE sha = old.sha);
  END;
  CREATE TRIGGER picture_removed AFTER DELETE ON files BEGIN
    DELETE FROM picture_words
      WHERE sha = old.sha AND NOT EXISTS (SELECT 1 FROM files WHERE sha = old.sha);
  END;
  `,
  `
  CREATE TABLE appeals (
    id INTEGER PRIMARY KEY,
    uin INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    subject TEXT NOT NULL,
    file TEXT NOT NULL,
    reason TEXT NOT NULL,
    created INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX appeals_of_account ON appeals (uin);
  `,
  `
  -- Accounts that are over their space, or were reset for it.
  CREATE TABLE account_states (
    uin INTEGER PRIMARY KEY REFERENCES accounts ON DELETE CASCADE,
    status INTEGER NOT NULL,
    since INTEGER NOT NULL,
    freezes INTEGER NOT NULL,
    delays INTEGER NOT NULL
  ) STRICT;

  CREATE TABLE service_notices (
    id INTEGER PRIMARY KEY,
    kind TEXT NOT NULL CHECK (kind IN ('bar', 'popup')),
    title TEXT NOT NULL,
    text TEXT NOT NULL,
    link TEXT NOT NULL,
    is_shown INTEGER NOT NULL DEFAULT 1
  ) STRICT;
  CREATE TABLE service_notices_read (
    notice INTEGER NOT NULL REFERENCES service_notices ON DELETE CASCADE,
    uin INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    PRIMARY KEY (notice, uin)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE promotions (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    slot TEXT NOT NULL UNIQUE,
    link TEXT NOT NULL,
    text TEXT NOT NULL,
    clicks INTEGER NOT NULL DEFAULT 0,
    picture BLOB
  ) STRICT;

  -- What people write to whoever runs the service.
  CREATE TABLE feedback (
    id INTEGER PRIMARY KEY,
    uin INTEGER REFERENCES accounts ON DELETE CASCADE,
    subject TEXT NOT NULL,
    text TEXT NOT NULL,
    contact TEXT NOT NULL,
    created INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX feedback_by_sender ON feedback (uin, created);
  `,
  `
  CREATE TABLE shares (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    key TEXT NOT NULL UNIQUE,
    maker INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    space INTEGER NOT NULL REFERENCES spaces ON DELETE CASCADE,
    name TEXT NOT NULL,
    kind TEXT NOT NULL,
    created INTEGER NOT NULL,
    sealed_password TEXT,
    password_version INTEGER NOT NULL DEFAULT 0,
    visits INTEGER NOT NULL DEFAULT 0,
    downloads INTEGER NOT NULL DEFAULT 0,
    saves INTEGER NOT NULL DEFAULT 0
  ) STRICT;
  CREATE INDEX shares_of_space ON shares (space, id);
  CREATE TABLE share_items (
    id INTEGER PRIMARY KEY,
    share INTEGER NOT NULL REFERENCES shares ON DELETE CASCADE,
    folder INTEGER REFERENCES folders ON DELETE CASCADE,
    file INTEGER REFERENCES files ON DELETE CASCADE
  ) STRICT;
  CREATE INDEX share_items_of_share ON share_items (share, id);
  CREATE UNIQUE INDEX share_items_of_folder ON share_items (folder, share);
  CREATE UNIQUE INDEX share_items_of_file ON share_items (file, share);
  CREATE TRIGGER folder_leaves_shares AFTER UPDATE OF space ON folders WHEN new.space != old.space
  BEGIN DELETE FROM share_items WHERE folder = new.id; END;
  CREATE TRIGGER file_leaves_shares AFTER UPDATE OF space ON files WHEN new.space != old.space
  BEGIN DELETE FROM share_items WHERE file = new.id; END;
  -- Who was let in last when, by which password, and where their copy of the first file lies.
  CREATE TABLE share_guests (
    share INTEGER NOT NULL REFERENCES shares ON DELETE CASCADE,
    uin INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    admitted INTEGER NOT NULL,
    password_version INTEGER NOT NULL,
    copy TEXT,
    PRIMARY KEY (share, uin)
  ) STRICT, WITHOUT ROWID;
  ALTER TABLE activity_items ADD COLUMN share INTEGER REFERENCES shares ON DELETE CASCADE;
  CREATE INDEX activity_of_share ON activity_items (share) WHERE share IS NOT NULL;

  CREATE TABLE mail_contacts (
    uin INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    address TEXT NOT NULL,
    used INTEGER NOT NULL,
    PRIMARY KEY (uin, address)
  ) STRICT, WITHOUT ROWID;
  `,
  `
  -- The groups that every account has are not stored; the ids of these begin above theirs.
  CREATE TABLE note_groups (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    uin INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    name TEXT NOT NULL,
    UNIQUE (uin, name)
  ) STRICT;
  INSERT INTO sqlite_sequence VALUES ('note_groups', 100);

  -- The long columns stand last, so that a list reads none of them.
  CREATE TABLE notes (
    id INTEGER PRIMARY KEY,
    key TEXT NOT NULL UNIQUE,
    uin INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    group_id INTEGER NOT NULL,
    type INTEGER NOT NULL,
    subtype INTEGER NOT NULL,
    title TEXT NOT NULL,
    summary TEXT NOT NULL,
    thumb TEXT NOT NULL,
    md5 TEXT NOT NULL,
    version INTEGER NOT NULL,
    created INTEGER NOT NULL,
    modified INTEGER NOT NULL,
    clear_time INTEGER,
    words TEXT NOT NULL,
    content TEXT NOT NULL
  ) STRICT;
  CREATE INDEX notes_of_account ON notes (uin, clear_time, group_id);

  ALTER TABLE activity_items ADD COLUMN note INTEGER REFERENCES notes ON DELETE CASCADE;
  CREATE INDEX activity_of_note ON activity_items (note);
  `,
  `
  ALTER TABLE folders ADD COLUMN creator INTEGER;

  CREATE TABLE shared_groups (
    space INTEGER PRIMARY KEY REFERENCES spaces,
    description TEXT NOT NULL,
    type INTEGER NOT NULL,
    news TEXT NOT NULL DEFAULT '',
    news_time INTEGER NOT NULL DEFAULT 0
  ) STRICT;
  CREATE TABLE group_members (
    id INTEGER PRIMARY KEY,
    space INTEGER NOT NULL REFERENCES shared_groups ON DELETE CASCADE,
    uin INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    has_news INTEGER NOT NULL DEFAULT 0,
    UNIQUE (space, uin)
  ) STRICT;
  CREATE INDEX groups_of_member ON group_members (uin);

  CREATE TABLE inboxes (
    key TEXT PRIMARY KEY,
    folder INTEGER NOT NULL UNIQUE REFERENCES folders ON DELETE CASCADE,
    is_closed INTEGER NOT NULL DEFAULT 0,
    deadline INTEGER NOT NULL DEFAULT 0
  ) STRICT, WITHOUT ROWID;
  CREATE TABLE inbox_senders (
    file INTEGER PRIMARY KEY REFERENCES files ON DELETE CASCADE,
    name TEXT NOT NULL
  ) STRICT;
  -- Only folders of a drive collect.
  CREATE TRIGGER inbox_left AFTER UPDATE OF space ON folders WHEN old.space != new.space BEGIN
    DELETE FROM inboxes WHERE folder = old.id;
  END;
  `,
  `
  CREATE TABLE safeboxes (
    uin INTEGER PRIMARY KEY REFERENCES accounts ON DELETE CASCADE,
    space INTEGER NOT NULL REFERENCES spaces ON DELETE CASCADE,
    password TEXT NOT NULL,
    wrong_tries INTEGER NOT NULL,
    wrong_day INTEGER NOT NULL
  ) STRICT;

  -- Also of users who have an independent password and no safebox.
  CREATE TABLE recovery_methods (
    uin INTEGER PRIMARY KEY REFERENCES accounts ON DELETE CASCADE,
    phone TEXT,
    mail TEXT,
    first_question INTEGER,
    second_question INTEGER,
    answers TEXT
  ) STRICT;
  `,
  `
  ALTER TABLE share_items ADD COLUMN note INTEGER REFERENCES notes ON DELETE CASCADE;
  CREATE UNIQUE INDEX share_items_of_note ON share_items (note, share);
  `,
  `
  CREATE TABLE note_pictures (
    key TEXT PRIMARY KEY,
    uin INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    announced TEXT NOT NULL,
    size INTEGER NOT NULL,
    asked INTEGER NOT NULL,
    sha TEXT,
    UNIQUE (uin, announced, size)
  ) STRICT;
  `,
  `
  CREATE TABLE clippings (
    key TEXT PRIMARY KEY,
    uin INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    items TEXT NOT NULL,
    ends INTEGER NOT NULL
  ) STRICT;
  `,
  `
  ALTER TABLE shares ADD COLUMN auth_level INTEGER NOT NULL DEFAULT 40;
  ALTER TABLE shares ADD COLUMN visit_limit INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE shares ADD COLUMN expires INTEGER NOT NULL DEFAULT 0;
  CREATE TABLE share_visitors (
    id INTEGER PRIMARY KEY,
    share INTEGER NOT NULL REFERENCES shares ON DELETE CASCADE,
    use TEXT NOT NULL,
    name TEXT NOT NULL,
    time INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX visitors_of_share ON share_visitors (share, use, id);
  `,
  `
  CREATE TABLE teams (
    space INTEGER PRIMARY KEY REFERENCES spaces ON DELETE CASCADE,
    most_members INTEGER NOT NULL,
    mail TEXT NOT NULL DEFAULT '',
    phone TEXT NOT NULL DEFAULT '',
    view_watermark INTEGER NOT NULL DEFAULT 0,
    share_watermark INTEGER NOT NULL DEFAULT 0
  ) STRICT;
  CREATE TABLE team_members (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    space INTEGER NOT NULL REFERENCES teams ON DELETE CASCADE,
    uin INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    name TEXT NOT NULL,
    level INTEGER NOT NULL,
    inviter INTEGER,
    joined INTEGER NOT NULL,
    UNIQUE (space, uin)
  ) STRICT;
  CREATE INDEX teams_of_member ON team_members (uin);

  -- One group of each team always holds everybody.
  CREATE TABLE team_groups (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    space INTEGER NOT NULL REFERENCES teams ON DELETE CASCADE,
    name TEXT NOT NULL,
    holds_all INTEGER NOT NULL DEFAULT 0,
    UNIQUE (space, name)
  ) STRICT;
  CREATE TABLE team_group_members (
    member_group INTEGER NOT NULL REFERENCES team_groups ON DELETE CASCADE,
    member INTEGER NOT NULL REFERENCES team_members ON DELETE CASCADE,
    PRIMARY KEY (member, member_group)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX members_of_team_group ON team_group_members (member_group);

  -- A level holds for all below the folder, up to where the same member or group has another one.
  -- 30: the folder's owner. 0: taken off, although a folder above gives a level.
  CREATE TABLE team_levels (
    folder INTEGER NOT NULL REFERENCES folders ON DELETE CASCADE,
    member INTEGER REFERENCES team_members ON DELETE CASCADE,
    member_group INTEGER REFERENCES team_groups ON DELETE CASCADE,
    level INTEGER NOT NULL,
    UNIQUE (folder, member),
    UNIQUE (folder, member_group),
    CHECK ((member IS NULL) != (member_group IS NULL))
  ) STRICT;
  CREATE INDEX levels_of_team_member ON team_levels (member);
  CREATE INDEX levels_of_team_group ON team_levels (member_group);
  CREATE UNIQUE INDEX owners_of_team_folders ON team_levels (folder) WHERE level = 30;

  -- Whoever makes a folder directly in a team owns it, or else the team's creator does.
  CREATE TRIGGER team_folder_made AFTER INSERT ON folders WHEN EXISTS (
    SELECT 1 FROM teams JOIN spaces ON id = space WHERE space = new.space AND top_folder = new.parent
  ) BEGIN
    INSERT OR REPLACE INTO team_levels (folder, member, level)
    SELECT new.id, id, 30 FROM team_members WHERE space = new.space
      AND (uin = new.creator OR level = 10)
      AND NOT EXISTS (SELECT 1 FROM team_levels WHERE folder = new.id AND team_levels.level = 30)
    ORDER BY uin = new.creator DESC LIMIT 1;
  END;
  CREATE TRIGGER team_folder_came AFTER UPDATE OF parent ON folders WHEN EXISTS (
    SELECT 1 FROM teams JOIN spaces ON id = space WHERE space = new.space AND top_folder = new.parent
  ) BEGIN
    INSERT OR REPLACE INTO team_levels (folder, member, level)
    SELECT new.id, id, 30 FROM team_members WHERE space = new.space
      AND (uin = new.creator OR level = 10)
      AND NOT EXISTS (SELECT 1 FROM team_levels WHERE folder = new.id AND team_levels.level = 30)
    ORDER BY uin = new.creator DESC LIMIT 1;
  END;

  CREATE TABLE team_invitations (
    key TEXT PRIMARY KEY,
    space INTEGER NOT NULL REFERENCES teams ON DELETE CASCADE,
    inviter INTEGER NOT NULL,
    needs_review INTEGER NOT NULL,
    ends INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  `,
  `
  -- "by" did what it tells, or wishes to join. A decided wish has the decision and who took it.
  CREATE TABLE team_notices (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    space INTEGER NOT NULL REFERENCES teams ON DELETE CASCADE,
    type INTEGER NOT NULL,
    text TEXT NOT NULL,
    by INTEGER NOT NULL,
    inviter INTEGER,
    time INTEGER NOT NULL,
    decision INTEGER,
    decider INTEGER
  ) STRICT;
  CREATE INDEX notices_of_team ON team_notices (space);
  CREATE TABLE received_team_notices (
    member INTEGER NOT NULL REFERENCES team_members ON DELETE CASCADE,
    notice INTEGER NOT NULL REFERENCES team_notices ON DELETE CASCADE,
    was_read INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (member, notice)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX receivers_of_notice ON received_team_notices (notice);
  `,
  // A link is named after its items. Those that go into a safebox take their names along.
  `
  CREATE TRIGGER folder_unnames_shares BEFORE UPDATE OF space ON folders
  WHEN (SELECT kind FROM spaces WHERE id = new.space) = 'safebox'
  BEGIN
    UPDATE shares SET name = '分享的文件'
    WHERE id IN (SELECT share FROM share_items WHERE folder = new.id);
  END;
  CREATE TRIGGER file_unnames_shares BEFORE UPDATE OF space ON files
  WHEN (SELECT kind FROM spaces WHERE id = new.space) = 'safebox'
  BEGIN
    UPDATE shares SET name = '分享的文件'
    WHERE id IN (SELECT share FROM share_items WHERE file = new.id);
  END;
  `,
  `
  CREATE TABLE team_log_places (
    id INTEGER PRIMARY KEY,
    space INTEGER NOT NULL REFERENCES teams ON DELETE CASCADE,
    path TEXT NOT NULL,
    UNIQUE (space, path)
  ) STRICT;
  CREATE TABLE team_records (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    space INTEGER NOT NULL REFERENCES teams ON DELETE CASCADE,
    uin INTEGER NOT NULL,
    member TEXT NOT NULL,
    action TEXT NOT NULL,
    type INTEGER NOT NULL,
    batch TEXT NOT NULL,
    place INTEGER NOT NULL REFERENCES team_log_places,
    created INTEGER NOT NULL,
    modified INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX records_of_team ON team_records (space, id);
  CREATE INDEX records_of_batch ON team_records (space, uin, batch, place);
  CREATE INDEX records_of_place ON team_records (place);
  CREATE TABLE team_record_items (
    id INTEGER PRIMARY KEY,
    record INTEGER NOT NULL REFERENCES team_records ON DELETE CASCADE,
    key TEXT NOT NULL,
    name TEXT NOT NULL,
    detail TEXT NOT NULL,
    is_file INTEGER NOT NULL,
    is_own INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX items_of_team_record ON team_record_items (record, id);
  `,
  `
  -- "reach" counts the bytes of all answers that the account got up to this one.
  CREATE TABLE answers (
    id INTEGER PRIMARY KEY,
    command BLOB NOT NULL,
    uin INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    is_answer INTEGER NOT NULL,
    nonce BLOB NOT NULL,
    content BLOB NOT NULL,
    tag BLOB NOT NULL,
    reach INTEGER NOT NULL,
    ends INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX answers_to_command ON answers (command, id);
  CREATE INDEX answers_of_account ON answers (uin, reach);
  CREATE INDEX answers_by_end ON answers (ends);
  `,
  `
  -- Who was put out of a team comes back by none of the invitations of that time.
  CREATE TABLE closed_team_invitations (
    invitation TEXT NOT NULL REFERENCES team_invitations ON DELETE CASCADE,
    uin INTEGER NOT NULL,
    PRIMARY KEY (invitation, uin)
  ) STRICT, WITHOUT ROWID;
  -- The folder of which a notice tells.
  ALTER TABLE team_notices ADD COLUMN folder TEXT;
  -- Folders that were made for restored items while their own one was still in the recycle bin.
  CREATE TABLE stand_ins (
    folder INTEGER PRIMARY KEY REFERENCES folders ON DELETE CASCADE,
    original INTEGER NOT NULL REFERENCES folders ON DELETE CASCADE
  ) STRICT;
  CREATE INDEX stand_ins_of_folder ON stand_ins (original);
  `,
  `
  ALTER TABLE uploads ADD COLUMN replaced TEXT NOT NULL DEFAULT '';
  ALTER TABLE uploads ADD COLUMN sender TEXT NOT NULL DEFAULT '';
  ALTER TABLE finished_uploads ADD COLUMN file TEXT NOT NULL DEFAULT '{}';
  `,
  `
  -- Files that were to replace another one, whose content had become this version meanwhile.
  CREATE TABLE files_beside (
    file INTEGER PRIMARY KEY REFERENCES files ON DELETE CASCADE,
    meant INTEGER NOT NULL REFERENCES files ON DELETE CASCADE,
    version INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX files_beside_meant ON files_beside (meant);
  `,
  `
  -- Contents of pictures and films that came with the day of their last change.
  CREATE TABLE undated (
    sha TEXT PRIMARY KEY REFERENCES contents ON DELETE CASCADE
  ) STRICT, WITHOUT ROWID;
  INSERT INTO undated SELECT DISTINCT sha FROM files WHERE library IN (2, 4);
  `,
  `
  -- When a file got its present content, unless that is its first one. Of earlier times only the date
  -- that came with the content is known.
  ALTER TABLE files ADD COLUMN replaced INTEGER;
  UPDATE files SET replaced = max(created, modified) WHERE version > 1;
  `,
  `
  CREATE TABLE client_settings (key TEXT PRIMARY KEY, value TEXT NOT NULL) STRICT, WITHOUT ROWID;
  `,
  `
  -- What came back into a restored folder didn't always follow it when that was deleted or went to
  -- another space meanwhile.
  INSERT INTO unsettled
  SELECT 'left behind', id, 0, 0 FROM folders AS above
  WHERE EXISTS (SELECT 1 FROM files WHERE folder = above.id
      AND (space != above.space OR recycled IS NOT above.recycled))
    OR EXISTS (SELECT 1 FROM folders WHERE parent = above.id
      AND (space != above.space OR recycled IS NOT above.recycled));
  `,
  `
  -- The latest number of a picture group. None is given twice: a client that hasn't heard of a deletion
  -- would mean another group by it.
  ALTER TABLE spaces ADD COLUMN last_picture_group INTEGER NOT NULL DEFAULT 1;
  UPDATE spaces SET last_picture_group =
    coalesce((SELECT max(number) FROM picture_groups WHERE space = spaces.id), 1);
  `,
  `
  -- The saving of a link that is under way now also keeps what it could not save.
  UPDATE tasks SET state = json_object('done', CAST(state AS INTEGER))
  WHERE kind = 'save-share' AND json_type(state) = 'integer';
  `,
  `
  -- Whoever brought a picture first: the unread ones are read by turns.
  ALTER TABLE picture_words ADD COLUMN uploader INTEGER NOT NULL DEFAULT 0;
  UPDATE picture_words
    SET uploader = coalesce((SELECT uploader FROM files WHERE sha = picture_words.sha LIMIT 1), 0)
    WHERE tags IS NULL OR text IS NULL;
  DROP INDEX unread_picture_tags;
  DROP INDEX unread_picture_texts;
  CREATE INDEX unread_picture_tags ON picture_words (tries, uploader, id DESC) WHERE tags IS NULL;
  CREATE INDEX unread_picture_texts ON picture_words (tries, uploader, id DESC) WHERE text IS NULL;
  DROP TRIGGER picture_added;
  DROP TRIGGER picture_changed;
  CREATE TRIGGER picture_added AFTER INSERT ON files WHEN new.library = 2 BEGIN
    INSERT INTO picture_words (sha, uploader) VALUES (new.sha, new.uploader) ON CONFLICT DO NOTHING;
  END;
  CREATE TRIGGER picture_changed AFTER UPDATE OF sha, library ON files BEGIN
    INSERT INTO picture_words (sha, uploader) SELECT new.sha, new.uploader WHERE new.library = 2
      ON CONFLICT DO NOTHING;
    DELETE FROM picture_words
      WHERE sha = old.sha AND NOT EXISTS (SELECT 1 FROM files WHERE sha = old.sha);
  END;

  -- These were read as what another name of the same content said, and are read again.
  DELETE FROM content_texts WHERE text = '' AND EXISTS (
    SELECT 1 FROM files WHERE files.sha = content_texts.sha
      AND (name LIKE '%.pdf' OR name LIKE '%.docx' OR name LIKE '%.xlsx' OR name LIKE '%.pptx'));
    `,
  `
  CREATE INDEX recycle_bin_by_place ON recycle_bin (old_folder_key);
  `,
  `
  CREATE INDEX recycle_bin_kept ON recycle_bin (space, deleted, size) WHERE state = 'kept';
  CREATE INDEX contents_without_digest ON contents (sha) WHERE md5 = '';
  CREATE INDEX note_pictures_of_content ON note_pictures (sha);

  -- A group may be a small part of a long library, and any part of its order.
  DROP INDEX library_by_group;
  CREATE INDEX group_by_time ON files (space, library, library_group, modified, id)
    WHERE recycled IS NULL AND library_group != 0;
  CREATE INDEX group_by_name ON files (space, library, library_group, name_order, id)
    WHERE recycled IS NULL AND library_group != 0;
  CREATE INDEX group_by_taken ON files (space, library, library_group, taken, id)
    WHERE recycled IS NULL AND library_group != 0;
  CREATE INDEX group_by_size ON files (space, library, library_group, size, id)
    WHERE recycled IS NULL AND library_group != 0;

  -- "folders" and "files" are those outside the recycle bin, without the top folder.
  ALTER TABLE spaces ADD COLUMN folders INTEGER NOT NULL DEFAULT -1;
  ALTER TABLE spaces ADD COLUMN files INTEGER NOT NULL DEFAULT 0;
  UPDATE spaces SET
    folders = (SELECT count(*) - 1 FROM folders WHERE space = spaces.id AND recycled IS NULL),
    files = (SELECT count(*) FROM files WHERE space = spaces.id AND recycled IS NULL);
  DROP TRIGGER file_added;
  DROP TRIGGER file_removed;
  DROP TRIGGER file_changed;
  ${['files', 'folders']
    .map((table) => {
      const bytes = (sign: string, row: string) =>
        table === 'files' ? `used_space = used_space ${sign} ${row}.size,` : '';
      const count = (sign: string, row: string) => `
        UPDATE spaces SET ${bytes(sign, row)} items = items ${sign} 1,
          ${table} = ${table} ${sign} (${row}.recycled IS NULL) WHERE id = ${row}.space;`;
      return `
      DROP TRIGGER ${table}_counted;
      DROP TRIGGER ${table}_uncounted;
      DROP TRIGGER ${table}_recounted;
      CREATE TRIGGER ${table}_counted AFTER INSERT ON ${table} BEGIN ${count('+', 'new')} END;
      CREATE TRIGGER ${table}_uncounted AFTER DELETE ON ${table} BEGIN ${count('-', 'old')} END;
      CREATE TRIGGER ${table}_recounted
      AFTER UPDATE OF ${table === 'files' ? 'size, ' : ''}space, recycled ON ${table}
      BEGIN ${count('-', 'old')} ${count('+', 'new')} END;`;
    })
    .join('')}
  `,
  `
  -- Which items may hold a keyword, without their texts. Those that have changed since wait in "unindexed";
  -- an entry is twice the id of a file, and one more than that of a folder.
  CREATE VIRTUAL TABLE search_index
    USING fts5(grams, content='', contentless_delete=1, detail=none, tokenize='ascii');
  CREATE TABLE unindexed (entry INTEGER PRIMARY KEY) STRICT;
  INSERT INTO unindexed SELECT id * 2 FROM files UNION ALL SELECT id * 2 + 1 FROM folders;
  CREATE TRIGGER file_found AFTER INSERT ON files
  BEGIN INSERT OR IGNORE INTO unindexed VALUES (new.id * 2); END;
  CREATE TRIGGER file_found_otherwise AFTER UPDATE OF name, space, sha ON files
  BEGIN INSERT OR IGNORE INTO unindexed VALUES (new.id * 2); END;
  CREATE TRIGGER file_lost AFTER DELETE ON files
  BEGIN INSERT OR IGNORE INTO unindexed VALUES (old.id * 2); END;
  CREATE TRIGGER folder_found AFTER INSERT ON folders
  BEGIN INSERT OR IGNORE INTO unindexed VALUES (new.id * 2 + 1); END;
  CREATE TRIGGER folder_found_otherwise AFTER UPDATE OF name, space ON folders
  BEGIN INSERT OR IGNORE INTO unindexed VALUES (new.id * 2 + 1); END;
  CREATE TRIGGER folder_lost AFTER DELETE ON folders
  BEGIN INSERT OR IGNORE INTO unindexed VALUES (old.id * 2 + 1); END;
  CREATE TRIGGER picture_words_found AFTER UPDATE OF text, tags ON picture_words
  WHEN new.text != '' OR new.tags != ''
  BEGIN INSERT OR IGNORE INTO unindexed SELECT id * 2 FROM files WHERE sha = new.sha; END;

  -- Documents whose text nobody has asked for yet.
  CREATE TABLE unread_documents (
    space INTEGER NOT NULL,
    file INTEGER NOT NULL,
    PRIMARY KEY (space, file)
  ) STRICT, WITHOUT ROWID;
  INSERT INTO unread_documents SELECT space, id FROM files
    WHERE library = 1 AND sha NOT IN (SELECT sha FROM content_texts);
  CREATE TRIGGER document_added AFTER INSERT ON files WHEN new.library = 1 BEGIN
    INSERT INTO unread_documents SELECT new.space, new.id
      WHERE NOT EXISTS (SELECT 1 FROM content_texts WHERE sha = new.sha);
  END;
  CREATE TRIGGER document_changed AFTER UPDATE OF sha, library, space ON files BEGIN
    DELETE FROM unread_documents WHERE space = old.space AND file = old.id;
    INSERT INTO unread_documents SELECT new.space, new.id
      WHERE new.library = 1 AND NOT EXISTS (SELECT 1 FROM content_texts WHERE sha = new.sha);
  END;
  CREATE TRIGGER document_removed AFTER DELETE ON files
  BEGIN DELETE FROM unread_documents WHERE space = old.space AND file = old.id; END;
  CREATE TRIGGER document_read AFTER INSERT ON content_texts BEGIN
    DELETE FROM unread_documents
      WHERE (space, file) IN (SELECT space, id FROM files WHERE sha = new.sha);
    INSERT OR IGNORE INTO unindexed SELECT id * 2 FROM files WHERE sha = new.sha AND new.text != '';
  END;
  CREATE TRIGGER document_unread AFTER DELETE ON content_texts BEGIN
    INSERT OR IGNORE INTO unread_documents SELECT space, id FROM files
      WHERE sha = old.sha AND library = 1;
  END;
  `,
  `
  -- A bin is cleared in one go, whose length depends on that of its indexes.
  DROP INDEX recycle_bin_kept;
  CREATE INDEX recycle_bin_kept ON recycle_bin (space) WHERE state = 'kept';
  `,
  `
  -- Where the reading of a long text ended within a character, all of it was taken for another coding.
  DELETE FROM content_texts
    WHERE (SELECT size FROM contents WHERE sha = content_texts.sha) > 1000000
      AND EXISTS (
        SELECT 1 FROM files WHERE files.sha = content_texts.sha
          AND (name LIKE '%.txt' OR name LIKE '%.text' OR name LIKE '%.md' OR name LIKE '%.csv'));
  `,
  `
  -- The saving of a link that is under way now counts its items and the notes after them apart.
  UPDATE tasks
    SET state = json_set(state, '$.done', items, '$.note', json_extract(state, '$.done') - items)
    FROM (
      SELECT id AS saving,
        json_array_length(input, '$.folders') + json_array_length(input, '$.files') AS items
      FROM tasks WHERE kind = 'save-share'
    )
    WHERE id = saving AND json_extract(state, '$.done') > items;
  `,
  `
  -- Whose a file is. "uploader" names who brought its present content; of earlier times only that is known.
  ALTER TABLE files ADD COLUMN creator INTEGER NOT NULL DEFAULT 0;
  UPDATE files SET creator = uploader;
  `,
  `
  -- "used_space" and "items" of a space leave out what was cleared and only waits to be freed.
  ALTER TABLE recycle_bin ADD COLUMN items INTEGER NOT NULL DEFAULT 0;
  UPDATE recycle_bin SET items = (SELECT count(*) FROM folders WHERE recycled = recycle_bin.id)
    + (SELECT count(*) FROM files WHERE recycled = recycle_bin.id);
  UPDATE spaces SET used_space = used_space - cleared.size, items = spaces.items - cleared.items
    FROM (SELECT space, sum(size) AS size, sum(items) AS items FROM recycle_bin
      WHERE state = 'cleared' GROUP BY space) AS cleared
    WHERE cleared.space = spaces.id;
  CREATE TRIGGER entry_changed AFTER UPDATE OF state, size, items ON recycle_bin
  WHEN 'cleared' IN (old.state, new.state) BEGIN
    UPDATE spaces SET
      used_space = used_space + old.size * (old.state = 'cleared') - new.size * (new.state = 'cleared'),
      items = items + old.items * (old.state = 'cleared') - new.items * (new.state = 'cleared')
      WHERE id = new.space;
  END;
  CREATE TRIGGER entry_freed AFTER DELETE ON recycle_bin WHEN old.state = 'cleared' BEGIN
    UPDATE spaces SET used_space = used_space + old.size, items = items + old.items
      WHERE id = old.space;
  END;
  `,
  `
  -- Files that were deleted in a safebox: who still edits one elsewhere is to lay nothing of it open.
  CREATE TABLE files_sealed (
    key TEXT PRIMARY KEY,
    owner INTEGER NOT NULL REFERENCES accounts
  ) STRICT, WITHOUT ROWID;
  CREATE TRIGGER file_sealed AFTER DELETE ON files BEGIN
    INSERT OR IGNORE INTO files_sealed
      SELECT old.key, owner FROM spaces WHERE id = old.space AND kind = 'safebox';
  END;
  `,
  `
  -- Texts of which an older service has read only a part. They serve until they are read anew.
  CREATE TABLE outdated_texts (
    sha TEXT PRIMARY KEY REFERENCES content_texts ON DELETE CASCADE
  ) STRICT, WITHOUT ROWID;
  INSERT INTO outdated_texts SELECT DISTINCT sha FROM files JOIN content_texts USING (sha)
    WHERE name LIKE '%.doc_' OR name LIKE '%.dot_' OR name LIKE '%.xls_' OR name LIKE '%.xlt_'
      OR name LIKE '%.ppt_';
  UPDATE files SET library = 1, library_group = iif(name LIKE '%.odt', 1, iif(name LIKE '%.ods', 2, 3))
    WHERE name LIKE '%.odt' OR name LIKE '%.ods' OR name LIKE '%.odp';
  `,
  `
  -- "begun" is the time of a document's first save of those that the record stands for.
  ALTER TABLE team_record_items ADD COLUMN begun INTEGER NOT NULL DEFAULT 0;
  CREATE INDEX records_of_item ON team_record_items (key);
  `,
  `
  -- Which pictures the texts of notes name; with the last note the picture goes. Any other one waits for
  -- a note since the time that stands in "awaited".
  ALTER TABLE note_pictures RENAME TO former_pictures;
  CREATE TABLE note_pictures (
    id INTEGER PRIMARY KEY,
    key TEXT NOT NULL UNIQUE,
    uin INTEGER REFERENCES accounts ON DELETE SET NULL,
    announced TEXT NOT NULL,
    size INTEGER NOT NULL,
    awaited INTEGER,
    sha TEXT,
    UNIQUE (uin, announced, size)
  ) STRICT;
  INSERT INTO note_pictures (key, uin, announced, size, awaited, sha)
    SELECT key, uin, announced, size, unixepoch() * 1000, sha FROM former_pictures;
  DROP TABLE former_pictures;
  CREATE INDEX note_pictures_of_content ON note_pictures (sha);

  CREATE TABLE named_pictures (
    note INTEGER NOT NULL REFERENCES notes ON DELETE CASCADE,
    picture INTEGER NOT NULL REFERENCES note_pictures ON DELETE CASCADE,
    PRIMARY KEY (note, picture)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX notes_of_picture ON named_pictures (picture);
  INSERT INTO named_pictures
    SELECT notes.id, note_pictures.id FROM notes CROSS JOIN json_each(pictures_in(content))
      CROSS JOIN note_pictures ON note_pictures.key = value
    WHERE instr(content, '/notepic/');
  UPDATE note_pictures SET awaited = NULL WHERE id IN (SELECT picture FROM named_pictures);

  CREATE TRIGGER pictures_cleared BEFORE DELETE ON notes BEGIN
    DELETE FROM note_pictures
      WHERE id IN (SELECT picture FROM named_pictures WHERE note = old.id) AND awaited IS NULL
        AND NOT EXISTS (
          SELECT 1 FROM named_pictures WHERE picture = note_pictures.id AND note != old.id);
  END;
  `,
  `
  -- By which invitation somebody came, or wishes to come.
  ALTER TABLE team_members ADD COLUMN invitation TEXT;
  ALTER TABLE team_notices ADD COLUMN invitation TEXT;

  -- Links and invitations end with the membership by which they were made.
  CREATE TRIGGER team_member_gone AFTER DELETE ON team_members BEGIN
    DELETE FROM shares WHERE space = old.space AND maker = old.uin;
    DELETE FROM team_invitations WHERE space = old.space AND inviter = old.uin;
  END;
  CREATE TRIGGER team_manager_gone AFTER UPDATE OF level ON team_members WHEN new.level > 20 BEGIN
    DELETE FROM team_invitations WHERE space = new.space AND inviter = new.uin;
  END;
  CREATE TRIGGER group_member_gone AFTER DELETE ON group_members BEGIN
    DELETE FROM shares WHERE kind = 'invitation' AND maker = old.uin AND id IN (
      SELECT share FROM share_items JOIN spaces ON top_folder = folder WHERE spaces.id = old.space);
  END;
  DELETE FROM shares WHERE space IN (SELECT space FROM teams)
    AND (space, maker) NOT IN (SELECT space, uin FROM team_members);
  DELETE FROM shares WHERE kind = 'invitation' AND NOT EXISTS (
    SELECT 1 FROM share_items JOIN spaces ON top_folder = folder
    JOIN group_members ON group_members.space = spaces.id WHERE share = shares.id AND uin = maker);
  DELETE FROM team_invitations
    WHERE (space, inviter) NOT IN (SELECT space, uin FROM team_members WHERE level <= 20);
  `,
  `
  -- What is closed to somebody waits for them while they are not in the team: "member" is then their uin,
  -- with a minus. -1: taken off, although a group of theirs has a level on the folder itself.
  CREATE TEMP TABLE former_levels AS SELECT * FROM team_levels ORDER BY rowid;
  DROP TABLE team_levels;
  CREATE TABLE team_levels (
    folder INTEGER NOT NULL REFERENCES folders ON DELETE CASCADE,
    member INTEGER,
    member_group INTEGER REFERENCES team_groups ON DELETE CASCADE,
    level INTEGER NOT NULL,
    UNIQUE (folder, member),
    UNIQUE (folder, member_group),
    CHECK ((member IS NULL) != (member_group IS NULL))
  ) STRICT;
  INSERT INTO team_levels SELECT * FROM former_levels ORDER BY rowid;
  DROP TABLE former_levels;
  CREATE INDEX levels_of_team_member ON team_levels (member);
  CREATE INDEX levels_of_team_group ON team_levels (member_group);
  CREATE UNIQUE INDEX owners_of_team_folders ON team_levels (folder) WHERE level = 30;
  CREATE INDEX shut_team_folders ON team_levels (folder) WHERE level <= 0;
  -- Until now that group still let them in. One that was given its level later was to do so.
  UPDATE team_levels SET level = -1 WHERE level = 0 AND EXISTS (
    SELECT 1 FROM team_levels AS given JOIN team_group_members AS members USING (member_group)
    WHERE given.folder = team_levels.folder AND members.member = team_levels.member
      AND given.level > 0 AND given.rowid < team_levels.rowid
  );

  CREATE TRIGGER team_member_left AFTER DELETE ON team_members BEGIN
    DELETE FROM team_levels WHERE member = old.id AND level > 0;
    UPDATE team_levels SET member = -old.uin WHERE member = old.id;
  END;
  CREATE TRIGGER team_member_came AFTER INSERT ON team_members BEGIN
    UPDATE team_levels SET member = new.id WHERE member = -new.uin
      AND folder IN (SELECT id FROM folders WHERE space = new.space);
  END;
  `,
  `
  -- What was given to somebody waits for them as well. Their groups decide whether it comes back.
  DROP TRIGGER team_member_left;
  CREATE TRIGGER team_member_left AFTER DELETE ON team_members BEGIN
    DELETE FROM team_levels WHERE member = old.id AND level = 30;
    UPDATE OR REPLACE team_levels SET member = -old.uin WHERE member = old.id;
  END;
  DROP TRIGGER team_member_came;
  CREATE TRIGGER team_member_came AFTER INSERT ON team_members BEGIN
    UPDATE team_levels SET member = new.id WHERE member = -new.uin AND level <= 0
      AND folder IN (SELECT id FROM folders WHERE space = new.space);
  END;
  `,
  `
  -- Until then there is room for a picture in the space of whoever uploads it, although no note names it yet.
  ALTER TABLE note_pictures ADD COLUMN held_until INTEGER;
  CREATE INDEX note_pictures_with_room ON note_pictures (uin, held_until) WHERE held_until IS NOT NULL;
  `,
  `
  -- "day": its start, in milliseconds.
  CREATE TABLE day_counts (
    uin INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    what TEXT NOT NULL,
    day INTEGER NOT NULL,
    count INTEGER NOT NULL,
    PRIMARY KEY (uin, what)
  ) STRICT, WITHOUT ROWID;
  INSERT INTO day_counts
    SELECT uin, 'safebox guesses', wrong_day, wrong_tries FROM safeboxes WHERE wrong_tries > 0;
  ALTER TABLE safeboxes DROP COLUMN wrong_tries;
  ALTER TABLE safeboxes DROP COLUMN wrong_day;
  `,
];

/** A newer service has written the database, and this one can't read it. */
export class NewerDatabase extends Error {}

/** The form that this service gives a database. */
export const newestForm = steps.length;

/**
 * Brings a database to the present form, or to the one that `target` steps make. A crash on the way
 * leaves it in the form of one step.
 */
export function migrate(database: Database, target = steps.length): void {
  // The number lies in the header of the database file and is 0 in a new one, so an empty database
  // starts at the first step. With `simple` the library returns the bare value instead of a list
  // of rows. It counts the steps that are done: a database at 3 has the tables up to
  // finished_uploads, and steps[3], which computes name_order anew, is the next to run. Nothing
  // else here tells which steps have run, so the number must serve no other purpose.
  const version = database.pragma('user_version', { simple: true }) as number;
  // Compared with all known steps, not with `target`: only a form for which there is no step here
  // is refused. A database beyond the target but within the list passes and keeps its form,
  // because no step leads back: at version 5 with target 3, the loop below finds 5 < 3 false and
  // ends at once. An equal number passes too and leaves no step to run.
  if (version > steps.length) {
    // Thrown before anything is registered or written, so the database stays as it was found. The
    // error has a class of its own, by which a caller can tell this case from a failing SQL
    // statement. Going on would be wrong even if many queries still worked: a step may rebuild a
    // table or bring in values that earlier queries don't know, as the one did that added -1 to
    // the levels in team_levels.
    throw new NewerDatabase(
      `The database has form ${version}, but this service knows only ${steps.length}. ` +
        'Use the service that wrote it, or a newer one.',
    );
  }
  // For the step that fills name_order from the names. A function belongs to the connection, not
  // to the file, so without this the step would fail for want of order_of. The step stores
  // results: if nameOrder ever sorts differently, databases that are past it keep the old values,
  // and lookups that compare name_order with a fresh nameOrder(name), as LibraryFiles does for
  // files of the same name, would miss their rows. Such a change therefore needs a new step that
  // calls order_of again.
  database.function('order_of', { deterministic: true }, nameOrder as never);
  // An SQL function can return just a single value, so the keys travel as JSON text, which
  // json_each in the step unfolds into rows: '["a","b"]' becomes two rows, each joined to the
  // picture with that key, and '[]' becomes none. A key without a picture in the table drops out
  // in the join. The step inserts into named_pictures without OR IGNORE and its primary key is
  // note and picture, so a key that came twice for one note would make the whole step fail.
  const keysIn = (content: string) => JSON.stringify(picturesIn(content));
  // Called for notes whose content holds '/notepic/'. The step depends on today's picturesIn: a
  // change of what that finds also changes what older databases get when they pass this step,
  // while those already past it keep the pairs they have. A picture that is found has its
  // `awaited` set to NULL and then goes with the last note that names it; one that isn't found
  // keeps the time of the migration there, in milliseconds.
  database.function('pictures_in', { deterministic: true }, keysIn as never);
  // Done once, before the first step and outside its transaction, while the database still has the
  // form it came with: on the way from 3 to 6 this sees form 3, not 4 or 5. A new database, at 0,
  // has nothing to keep, and one that has reached the target won't be changed, so both are passed
  // over. If this throws, no step has run yet and the next start begins from the same form.
  if (version > 0 && version < target) keepFormerForm(database);
  // `next` is both the index of the step to run and the number of steps done before it. From
  // version 3 to target 5 it runs steps[3] and steps[4], and the database ends at 5. Each step
  // relies on exactly what the earlier ones left, down to names: one drops the triggers file_added
  // and folders_counted, which must exist by then. So none may be skipped, swapped or put in
  // between. A target beyond the list would find no SQL to run; it has to lie between 0 and
  // steps.length.
  for (let next = version; next < target; next += 1) {
    database.transaction(() => {
      // Runs all statements of the step in turn, and triggers from earlier steps fire on its
      // changes: turning .odt files into documents also enters them in unread_documents through
      // document_changed, unless their text is stored. The order within a step can matter for this
      // reason. Where recycle_bin gets its `items`, they are filled before entry_changed is
      // created. With the trigger already there, a cleared entry of 4 items would take 4 off its
      // space during the filling and 4 more in the UPDATE of spaces that follows, 8 in all.
      database.exec(steps[next]);
      database.pragma(`user_version = ${next + 1}`);
    })();
  }
}
