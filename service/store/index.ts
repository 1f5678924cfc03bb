/*
 * Gathers the parts that read and write the drive's metadata into one object, all over the same
 * database connection. Whatever several of them do within one transaction therefore stands or
 * falls together. Parts that need others get them through their constructors, which fixes the
 * order in which they are made. The remaining methods act on the connection as a whole: they
 * bracket work in a transaction, open a second store on the same file, empty the write-ahead log
 * and close.
 */
import { Accounts } from './accounts';
import { AccountStates } from './accountStates';
import { Activity } from './activity';
import { Answers } from './answers';
import { ApartFolders } from './apartFolders';
import { Changes } from './changes';
import { ClientSettings } from './clientSettings';
import { Clipboards } from './clipboards';
import { Commits } from './commits';
import { openSnapshot, type Database } from './database';
import { DayCounts } from './dayCounts';
import { Feedback } from './feedback';
import { Files } from './files';
import { Folders } from './folders';
import { Groups } from './groups';
import { Inboxes } from './inboxes';
import { LibraryChanges } from './libraryChanges';
import { LibraryFiles } from './libraryFiles';
import { NoteGroups } from './noteGroups';
import { NotePictures } from './notePictures';
import { Notes } from './notes';
import { Promotions } from './promotions';
import { PictureWords } from './pictureWords';
import { RecycleBin } from './recycleBin';
import { Search } from './search';
import { ServiceNotices } from './serviceNotices';
import { Shares } from './shares';
import { Spaces } from './spaces';
import { StandIns } from './standIns';
import { Tasks } from './tasks';
import { TeamInvitations } from './teamInvitations';
import { TeamLevels } from './teamLevels';
import { TeamNotices } from './teamNotices';
import { TeamPassages } from './teamPassages';
import { TeamLog } from './teamLog';
import { Teams } from './teams';
import { Tickets } from './tickets';
import { Trees } from './trees';
import { Uploads } from './uploads';

/**
 * All metadata of the drive, in one SQLite database. Its parts check no rights: the commands do.
 * Changes that belong together are made within one `transaction`.
 */
export class Store {
  readonly commits: Commits;
  readonly changes: Changes;
  readonly answers: Answers;
  readonly accounts: Accounts;
  readonly accountStates: AccountStates;
  readonly serviceNotices: ServiceNotices;
  readonly promotions: Promotions;
  readonly clientSettings: ClientSettings;
  readonly feedback: Feedback;
  readonly tickets: Tickets;
  /**
   * The columns used_space, items, folders and files of a space are kept by triggers in the
   * database, so code that also changed them by hand would count twice. A new space starts with
   * items and folders at -1; inserting its top folder brings both to 0, so that folder is not
   * counted.
   */
  readonly spaces: Spaces;
  readonly folders: Folders;
  readonly files: Files;
  readonly groups: Groups;
  readonly teams: Teams;
  /**
   * In team_levels a positive member is an id of team_members, and a negative one is the uin of
   * somebody who is not in the team: 10001 is kept as -10001. When they join again, a trigger
   * turns only their levels of 0 or less back into the new member's.
   */
  readonly teamLevels: TeamLevels;
  readonly teamPassages: TeamPassages;
  readonly teamInvitations: TeamInvitations;
  readonly teamNotices: TeamNotices;
  readonly teamLog: TeamLog;
  readonly inboxes: Inboxes;
  readonly apartFolders: ApartFolders;
  readonly trees: Trees;
  /**
   * A cleared entry stops counting at once, although its files are freed later. With an entry of
   * 100 bytes, the change to 'cleared' takes 100 off used_space, deleting its files takes off the
   * same 100 again, and deleting the entry itself adds 100 back.
   */
  readonly recycleBin: RecycleBin;
  readonly uploads: Uploads;
  readonly libraries: LibraryFiles;
  readonly libraryChanges: LibraryChanges;
  /**
   * Triggers note what has changed in the table unindexed, as twice the id for a file and one more
   * for a folder: file 7 is 14, folder 7 is 15. An even entry is thus a file, an odd one a folder.
   */
  readonly search: Search;
  readonly pictureWords: PictureWords;
  readonly shares: Shares;
  readonly clipboards: Clipboards;
  readonly activity: Activity;
  readonly notes: Notes;
  readonly noteGroups: NoteGroups;
  readonly notePictures: NotePictures;
  readonly dayCounts: DayCounts;
  readonly tasks: Tasks;

  /**
   * The clock counts in milliseconds, as Date.now does, and goes only to the parts that take a
   * time; another one can be passed to control what they take for the present.
   */
  constructor(
    readonly database: Database,
    now: () => number = Date.now,
  ) {
    this.commits = new Commits(database);
    this.changes = new Changes(database);
    this.answers = new Answers(database, now);
    this.accounts = new Accounts(database, now);
    this.tickets = new Tickets(database, now);
    this.spaces = new Spaces(database, now);
    // Needs accounts and spaces, which must be assigned above: a field that is read before its
    // assignment would be handed over as undefined.
    this.accountStates = new AccountStates(database, this.accounts, this.spaces, now);
    this.serviceNotices = new ServiceNotices(database);
    this.promotions = new Promotions(database);
    this.clientSettings = new ClientSettings(database);
    this.feedback = new Feedback(database, now);
    this.folders = new Folders(database, now);
    this.files = new Files(database, now);
    this.groups = new Groups(database, this.spaces, now);
    this.teams = new Teams(database, this.spaces, now);
    this.teamLevels = new TeamLevels(database, this.teams);
    this.teamPassages = new TeamPassages(database, this.teamLevels);
    this.teamInvitations = new TeamInvitations(database, now);
    this.teamNotices = new TeamNotices(database, now);
    this.teamLog = new TeamLog(database, now);
    this.inboxes = new Inboxes(database);
    this.apartFolders = new ApartFolders(database);
    this.trees = new Trees(database, this.folders);
    // Kept in a local variable, since nothing but the recycle bin gets it; it has to come after
    // folders, files and trees and before the bin.
    const standIns = new StandIns(database, this.folders, this.files, this.trees);
    this.recycleBin = new RecycleBin(database, this.folders, this.files, this.trees, standIns, now);
    this.uploads = new Uploads(database, this.files, now);
    this.libraries = new LibraryFiles(database);
    // Records nothing yet: its triggers come into being when follow() is called on it, and they
    // are temporary, so they see changes by this connection alone.
    this.libraryChanges = new LibraryChanges(database);
    this.search = new Search(database);
    this.pictureWords = new PictureWords(database);
    this.notePictures = new NotePictures(database, now);
    // The pictures come first here, although the fields are declared the other way round, because
    // the notes take them as an argument.
    this.notes = new Notes(database, this.notePictures, now);
    this.noteGroups = new NoteGroups(database);
    this.dayCounts = new DayCounts(database, now);
    this.tasks = new Tasks(database, now);
    this.shares = new Shares(database, now);
    this.clipboards = new Clipboards(database, now);
    this.activity = new Activity(database, now);
  }

  /** All or nothing. When the outermost one returns, the changes are on the disk. */
  transaction<Result>(work: () => Result): Result {
    // The library's transaction() only wraps the work; the second pair of brackets runs it. An
    // exception rolls back and is passed on. A call within another one becomes a savepoint, so an
    // inner failure that is caught undoes the inner changes alone. The work must be synchronous:
    // what follows an await would run after the commit.
    return this.database.transaction(work)();
  }

  /** The store as it is now, for reading while it goes on changing. Close it soon. */
  snapshot(): Store {
    // Opens the same file by its name as another connection with parts of its own. What parts hold
    // in memory, such as the logs of library changes or the contents noted as unreadable, starts
    // empty there. Closing the snapshot leaves this store open.
    return new Store(openSnapshot(this.database.name));
  }

  /** The write-ahead log still holds what was deleted. While a snapshot reads it, it stays. */
  emptyLog(): void {
    // Remembered because the setting belongs to the connection, and all other statements on it
    // need their usual patience again afterwards.
    const patience = this.database.pragma('busy_timeout', { simple: true }) as number;
    // The library works synchronously, so waiting here for a reader to finish would hold up the
    // whole process. With 0 the checkpoint gives up at once.
    this.database.pragma('busy_timeout = 0');
    // Copies the log into the database file and cuts it to length zero. If a reader stands in the
    // way, SQLite says so in the result row and doesn't throw, so the log then simply stays until
    // a later call. Not to be called within a transaction, where a checkpoint fails with an error.
    this.database.pragma('wal_checkpoint(TRUNCATE)');
    this.database.pragma(`busy_timeout = ${patience}`);
  }

  close(): void {
    this.database.close();
  }
}
