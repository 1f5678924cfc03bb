/*
 * Walks at random through what two users can do with notes, pictures and shares, and keeps a
 * simple model of it beside the real service. A deed sends its command first and then changes the
 * model, and check() compares the two by picture addresses, used space and files on disk. Walks
 * share the service, its users and the clock, so run() ends by resetting both accounts. The
 * model's objects are compared by identity, so notes and links must hold the very Picture objects
 * of the list.
 */
import { hash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { walkAtRandom } from '@tests/randomWalks';
import { manage } from '../manage';
import { post, startTestService, type TestService, type TestUser } from '../testing';

const DAY = 24 * 60 * 60 * 1000;
const STEPS = 60;
/**
 * Sizes are 1000, 2000, 4000 and 8000 bytes. Latin1 makes one byte of each sign, so \x89 stays the
 * single byte with which a PNG starts.
 */
const contents = [0, 1, 2, 3].map((number) =>
  Buffer.from(`\x89PNG ${number}`.padEnd(1000 * 2 ** number), 'latin1'),
);
/** However a text came by a picture, it names it. */
const roads = ['http://old.test:81', 'https://gate.test/mv_tls_gate=old.test', ''];

interface Picture {
  owner: string;
  key: string;
  /**
   * One of the contents above, not a copy: check() compares with ===.
   */
  content: Buffer;
  /**
   * Its address has to answer 404 from now on.
   */
  isGone?: boolean;
  /** Uploaded, and no text has been stored with it since. */
  isOnItsWay?: boolean;
}

interface Note {
  owner: string;
  note_id: string;
  text: string;
  /**
   * Those that the text names and that were not gone when it was stored.
   */
  pictures: Picture[];
  /**
   * Deleted, but not yet cleared. Its text and pictures still count as used space, and it can be
   * restored.
   */
  isDeleted?: boolean;
}

interface Link {
  share_key: string;
  note: Note;
  hasEnded?: boolean;
  /** Where its page had shown the note's pictures. */
  seen: [address: string, picture: Picture][];
}

const names = ['ann', 'bob'];
const users: Record<string, TestUser> = {};
let service: TestService;
let time: number;

beforeAll(async () => {
  time = Date.now();
  // The service asks for the time through this function, so a walk lets days pass by changing the
  // variable.
  service = await startTestService({ now: () => time });
  service.store.database.pragma('synchronous = OFF');
  for (const name of names) users[name] = await service.addUser(name);
});
afterAll(() => service.remove());

class Walk {
  private readonly pictures: Picture[] = [];
  private readonly links: Link[] = [];
  private notes: Note[] = [];
  private texts = 0;

  constructor(
    private readonly random: () => number,
    /** Who has the first content as a file, too. */
    private filed: string | undefined,
  ) {
    // A file and a picture can then have the same content, which must stay on disk while either
    // needs it.
    if (filed) service.addFile(users[filed].mainFolder, 'same.png', contents[0]);
  }

  private readonly deeds = {
    upload: async () => {
      const content = this.pick(contents)!;
      const owner = this.pick(names)!;
      const user = users[owner];
      const file = { file_size: content.length, file_sha: hash('sha1', content) };
      const announced = (await user.command('NotePreUpload', { file })).file!;
      // With the flag set, the service has the content already, and nothing is sent.
      if (!announced.fast_flag) {
        const query = `check_key=${announced.check_key}&uin=${user.tickets.uin}&offset=0`;
        await post(`${service.address}/upload?${query}`, content, {});
      }
      const key = announced.https_raw_url!.split('/notepic/')[1];
      // An announcement can answer a key that the model has already. Its entry is used again, so
      // that one picture never stands in the list twice.
      const known = this.pictures.find((picture) => picture.key === key);
      const picture = known ?? { owner, key, content };
      if (!known) this.pictures.push(picture);
      picture.isOnItsWay = true;
    },
    write: async () => {
      const [owner, written] = [this.pick(names)!, this.newText()];
      const { note_id = '' } = await users[owner].command('NoteAdd', written.request);
      // note() is called only after the command has succeeded, as it changes the pictures' state
      // in the model.
      this.notes.push({ owner, note_id, ...written.note() });
    },
    rewrite: async () => {
      const note = this.pick(this.notes.filter(({ isDeleted }) => !isDeleted));
      if (!note) return;
      const { request, note: written } = this.newText();
      await users[note.owner].command('NoteModify', { note_id: note.note_id, ...request });
      // Pictures that only the former text named are not marked as gone here. They lose their
      // place when a clear, a reset or the passing of days reaches them.
      Object.assign(note, written());
    },
    share: async () => {
      const note = this.pick(this.notes.filter(({ isDeleted }) => !isDeleted));
      if (!note) return;
      const { share_key = '', raw_url } = await users[note.owner].command('ZyvoShareAddV2', {
        note_list: [note.note_id],
      });
      const link: Link = { share_key, note, seen: [] };
      this.links.push(link);
      // The pages of a walk's first two links are enough. Later links keep an empty list of seen
      // addresses.
      if (this.links.length > 2) return;
      const page = await (await fetch(raw_url!)).text();
      const shown = [...page.matchAll(/<img src="([^"]*)" alt="" \/>/g)].map(([, src]) => src);
      // The page has to show pictures by addresses of its own, and must not give away a key.
      for (const { key } of this.pictures) expect(page).not.toContain(key);
      const inText = [...note.text.matchAll(/notepic\/(\w+)/g)].map(([, key]) => key);
      expect(shown).toHaveLength(inText.length);
      // Images and keys pair up by their place in the text. A text may name keys A, B and C of
      // which B was gone: the page still has three images, note.pictures holds A and C, and C gets
      // shown[2].
      link.seen = note.pictures.map((picture) => [shown[inText.indexOf(picture.key)], picture]);
    },
    save: async () => {
      const link = this.pick(this.links.filter((each) => this.isOpen(each)));
      if (!link) return;
      const owner = names.find((name) => name !== link.note.owner)!;
      const { tickets, mainFolder, command } = users[owner];
      const order = { share_key: link.share_key, dst_pdir_key: mainFolder };
      const saving = await command('ZyvoSharePartSaveData', order);
      // Saving goes on after the command has answered, so the progress is asked for until it
      // reaches 100.
      while ((await command('ZyvoShareSaveProgressQuery', saving)).status !== 100);
      const { notes } = service.store;
      const keys = notes.list(tickets.uin, 0).map((id) => notes.byId(id)!.key);
      // Asked for twice, it comes once.
      const note_id = keys.find((key) => this.notes.every((note) => note.note_id !== key));
      if (note_id) {
        // The copy takes the text that the note has now, not the one it had when shared. It names
        // the same Picture objects, which therefore outlive the first note.
        this.notes.push({ ...this.written(link.note.text, link.note.pictures), owner, note_id });
      }
    },
    end: async () => {
      const link = this.pick(this.links);
      if (!link || link.hasEnded) return;
      const share_key_list = [link.share_key];
      await users[link.note.owner].command('ZyvoShareDelete', { share_key_list });
      link.hasEnded = true;
    },
    // A deleted note stays in the list, as it can come back and still takes room.
    delete: () => this.change('NoteDelete', (note) => (note.isDeleted = true)),
    restore: () => this.change('NoteRecycleRestore', (note) => (note.isDeleted = false)),
    // The command is sent for notes that are not deleted, too, and those have to survive it.
    clear: () => this.change('NoteRecycleClear', (note) => note.isDeleted && this.clear(note)),
  };

  async run(): Promise<void> {
    for (let step = 0; step < STEPS; step += 1) await this.pick(Object.values(this.deeds))!();
    await this.check();
    for (const link of this.links) {
      for (const [address, picture] of link.seen) {
        // An address from a share page works only while the link is open and the note still names
        // that picture. A rewritten text can therefore end it as well.
        const isShown = this.isOpen(link) && link.note.pictures.includes(picture);
        expect((await fetch(service.address + address)).status).toBe(isShown ? 200 : 404);
      }
    }

    await this.reset('ann');
    // Days 0 to 30 make 31 rounds, the same 31 days that are taken back below. Each round lets the
    // service clear what has passed its time.
    for (let day = 0; day <= 30; day += 1) {
      time += DAY;
      service.store.notes.clearEnded();
      service.store.notePictures.removeForgotten();
    }
    this.notes = this.notes.filter(({ isDeleted }) => !isDeleted);
    // After so many days it no longer matters whether a picture was on its way: without a note it
    // is gone.
    this.forgetUnnamed(names);
    await this.check();
    // The clock returns to where it stood, so that the next walk starts from the same time.
    time -= 31 * DAY;
    await this.reset('bob');
    // What she has announced anew waits, though his notes have named it until now. The next walk has the same contents.
    await this.reset('ann');
  }

  private async reset(name: string): Promise<void> {
    await manage(service.store, ['state', name, 'reset', 'delete-all-files']);
    await manage(service.store, ['state', name, 'normal']);
    if (this.filed === name) this.filed = undefined;
    // filter() has made a new array, so clear() can take notes out of this.notes during the loop.
    for (const note of this.notes.filter(({ owner }) => owner === name)) this.clear(note);
    // Pictures of this account that were still on their way go too, but one that the other user's
    // note names stays.
    this.forgetUnnamed([name]);
    await this.check();
  }

  private async check(): Promise<void> {
    const { store, address, contentPath } = service;
    for (const { key, isGone } of this.pictures) {
      expect((await fetch(`${address}/notepic/${key}`)).status).toBe(isGone ? 404 : 200);
    }
    for (const name of names) {
      const notes = this.notes.filter(({ owner }) => owner === name);
      // A picture counts once for an account, however many of its notes name it, and whoever
      // uploaded it. Two notes of 80 and 120 signs with one picture of 2000 bytes make 2200, not
      // 4200.
      const named = new Set(notes.flatMap(({ pictures }) => pictures));
      const sizes = [
        ...notes.map(({ text }) => text.length),
        ...[...named].map(({ content }) => content.length),
        this.filed === name ? contents[0].length : 0,
      ];
      const sum = sizes.reduce((one, other) => one + other, 0);
      expect(store.spaces.usedBy(users[name].tickets.uin)).toBe(sum);
    }
    for (const content of contents) {
      // One content can belong to several pictures of both users, and one that is not gone is
      // enough to keep it.
      const isNeeded =
        (this.filed && content === contents[0]) ||
        this.pictures.some((picture) => picture.content === content && !picture.isGone);
      if (isNeeded) expect(existsSync(contentPath(hash('sha1', content)))).toBe(true);
      // A file's content waits for the next sweep.
      else if (content !== contents[0]) {
        expect(existsSync(contentPath(hash('sha1', content)))).toBe(false);
      }
    }
  }

  /** Some pictures, of whomever, and perhaps such as are gone. */
  private newText() {
    const chosen = this.pictures.filter(() => this.random() < 0.3);
    const images = chosen.map(({ key }) => `${this.pick(roads)}/notepic/${key}`);
    const isMarkdown = this.random() < 0.5;
    const number = (this.texts += 1);
    const markdown_content = `${number} ${images.map((src) => `![](${src})`).join(' ')}`;
    const note_html_content = `<p>${number}</p>${images.map((src) => `<img src="${src}">`).join('')}`;
    const request = isMarkdown
      ? { note_type: 6, item_markdown: { markdown_content } }
      : { note_type: 2, item_htmltext: { note_html_content } };
    const text = isMarkdown ? markdown_content : note_html_content;
    return { request, note: () => this.written(text, chosen) };
  }

  /** A text has been stored. */
  private written(text: string, chosen: Picture[]): Pick<Note, 'text' | 'pictures'> {
    // Naming a picture that is gone does not bring it back.
    const pictures = chosen.filter(({ isGone }) => !isGone);
    for (const picture of pictures) picture.isOnItsWay = false;
    return { text, pictures };
  }

  private async change(
    name: 'NoteDelete' | 'NoteRecycleRestore' | 'NoteRecycleClear',
    change: (note: Note) => unknown,
  ): Promise<void> {
    // Picks among all notes, deleted ones included, so a command also meets notes that are already
    // in the state it asks for.
    const note = this.pick(this.notes);
    if (!note) return;
    await users[note.owner].command(name, { note_ids: [note.note_id] });
    change(note);
  }

  private clear(note: Note): void {
    // The note has to leave the list first, or isNamed() would still find its pictures in it.
    this.notes.splice(this.notes.indexOf(note), 1);
    for (const picture of note.pictures) {
      // A picture uploaded again since a text was last stored with it stays, even if this was the
      // last note to name it.
      picture.isGone = !picture.isOnItsWay && !this.isNamed(picture);
    }
  }

  private forgetUnnamed(owners: string[]): void {
    for (const picture of this.pictures) {
      // Unlike clear(), this pays no heed to isOnItsWay.
      if (owners.includes(picture.owner) && !this.isNamed(picture)) picture.isGone = true;
    }
  }

  private isNamed(picture: Picture): boolean {
    return this.notes.some(({ pictures }) => pictures.includes(picture));
  }

  /**
   * Restoring a deleted note opens its link again, while clearing the note closes it for good.
   */
  private isOpen({ hasEnded, note }: Link): boolean {
    return !hasEnded && !note.isDeleted && this.notes.includes(note);
  }

  private pick<Item>(items: readonly Item[]): Item | undefined {
    // An empty list gives undefined, which the deeds take as nothing to do.
    return items[Math.floor(this.random() * items.length)];
  }
}

it(
  'keeps a picture exactly as long as a note names it, and counts it for whoever has that note',
  () => walkAtRandom((random) => new Walk(random, random() < 0.5 ? 'ann' : undefined).run()),
  120_000,
);
