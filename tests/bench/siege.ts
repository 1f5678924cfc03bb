import { fork } from 'node:child_process';
import { hash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { readFileSync, rmSync } from 'node:fs';
import { setTimeout as delay } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { addTeam, type TestTeam } from '../../service/teams/testing';
import { heldMegabytes } from '../../service/readers/heldMegabytes';
import { openSession, post, startTestService, type TestUser } from '../../service/testing';
import { startWebHost } from '../samples/webHost';
import type { Figure } from './index';
import { measureCostlyNotes } from './siege/costlyNotes';
import { addGreedyDocuments, askForReadings } from './siege/greedyDocuments';
import { ownReadings } from './siege/ownReadings';
import { startOwnService } from './transfer/ownService';

const LONGEST_WAIT = 200;
/** An upload only has to go on. */
const LONGEST_BLOCK = 1000;
/** For what a reader makes of a small document. */
const LONGEST_READING = 5000;
const LONGEST_PATIENCE = 60_000;
const LARGEST_SERVICE = 1500;
/** Each siege lasts so long at most, whatever is still under way then. */
const DURATION = 8000;
/** Greedy documents are a nuisance for longer. */
const DURATION_OF_READINGS = 40_000;
const NOTES = 30;
const NOTE_LENGTH = 4 << 20;
const PICTURES = 5000;
const BLOCK = 1 << 20;
/** With it this file is the attacker's program, so that only the service has to bear the attack. */
const BESIEGE = 'besiege';

/** What an attacker knows. */
interface Targets {
  address: string;
  /** Of a link to the notes. */
  link: string;
  /** Of a link to very many pictures. */
  album: string;
  /** The page of its folder. */
  folder: string;
  documents: string[];
  /** A host that never comes to the end of an answer. */
  slowHost: string;
}

type Siege = (targets: Targets, user: TestUser) => Promise<unknown>[];

const sieges: Record<string, Siege> = {
  nobody: () => [delay(DURATION)],
  pages: ({ link }) => times(40, () => fetch(link)),
  folders: ({ folder }) => times(300, () => fetch(folder)),
  archives: ({ album }) => times(200, () => fetch(`${album}?download=`)),
  codes: ({ address }) => times(400, () => fetch(`${address}/php/phpqrcode/qrcode.php?${code}`)),
  passwords: ({ address }) => times(400, (number) => guess(address, number)),
  forms: ({ address }) => times(50, () => sendForm(address)),
  previews: ({ documents }, user) => documents.map((key) => preview(user, key)),
  links: ({ slowHost }, { command }) =>
    times(40, () => command('OdAddUrlTask', { url: `${slowHost}/x` })),
  magnets: ({ slowHost }, { command }) =>
    times(40, (number) => command('OdAddUrlTask', { url: magnet(slowHost, number) })),
  readings: ({ address }, user) => [
    askForReadings(user),
    openSession(address, 'sign-in', 'accomplice').then(askForReadings),
  ],
  everything: (...attacker) =>
    Object.entries(sieges).flatMap(([name, begin]) =>
      name === 'everything' ? [] : begin(...attacker),
    ),
};

/** What a user notices while a stranger, or another account, asks for as much as they can. */
export const cases = {
  ...Object.fromEntries(Object.keys(sieges).map((name) => [name, () => measureSiege(name)])),
  notes: measureCostlyNotes,
};

async function measureSiege(name: string): Promise<Figure[]> {
  const web = await startWebHost({}, (_, response) => void response.write('slow'));
  const { dataFolder, team, ...targets } = await prepare(web.address);
  const service = await startOwnService(targets.address, dataFolder, web.name);
  try {
    const user = await openSession(targets.address, 'sign-in', 'other');
    // The first file of all takes longer.
    await upload(user, () => {});
    return await besieged(name, targets, user, team, service.pid);
  } finally {
    await service.stop();
    web.close();
    rmSync(dataFolder, { recursive: true, force: true });
  }
}

async function prepare(slowHost: string) {
  const service = await startTestService();
  const { store, dataFolder, address } = service;
  const user = await service.addUser('busy');
  const note_html_content = '<p>文字 &amp; text</p>'.repeat(NOTE_LENGTH / 24);
  const note_list: string[] = [];
  for (let number = 0; number < NOTES; number += 1) {
    const note = await user.command('NoteAdd', { item_htmltext: { note_html_content } });
    note_list.push(note.note_id!);
  }
  const { raw_url } = await user.command('ZyvoShareAddV2', { note_list });
  const { dir_key } = await user.command('DiskDirCreate', {
    pdir_key: user.mainFolder,
    dir_name: 'album',
  });
  const picture = service.addFile(dir_key!, 'picture.jpg', Buffer.from('picture'));
  store.transaction(() => {
    const folder = store.folders.byKey(dir_key!)!;
    times(PICTURES, (number) => store.files.copy(picture, folder, `${number}.jpg`, 0));
  });
  const { raw_url: album } = await user.command('ZyvoShareAddV2', {
    dir_list: [{ dir_key, pdir_key: user.mainFolder }],
  });
  const text = Buffer.from('文字\n'.repeat(500_000));
  const documents = times(40, (number) => {
    const { top_folder } = store.transaction(() => {
      const group = store.groups.add(user.tickets.uin, `group ${number}`, '', 0);
      return store.spaces.byId(group.space)!;
    });
    return times(3, (part) => {
      const content = Buffer.concat([text, Buffer.from(`${number} ${part}`)]);
      return service.addFile(store.folders.byId(top_folder)!.key, `${part}.txt`, content).key;
    });
  }).flat();
  const [other, accomplice] = [await service.addUser('other'), await service.addUser('accomplice')];
  const team = addTeam(service, 'team', other, [user, accomplice]);
  await addGreedyDocuments(service, [user, accomplice], team.top);
  await service.close();
  return {
    dataFolder,
    team,
    address,
    link: raw_url!,
    album: album!,
    folder: `${album}?dir=${dir_key}`,
    documents,
    slowHost,
  };
}

const times = <Result>(count: number, work: (number: number) => Result): Result[] =>
  Array.from({ length: count }, (_, number) => work(number));

const code = new URLSearchParams({ data: 'x'.repeat(320), size: '10' });

function guess(address: string, number: number) {
  const body = JSON.stringify({ account: `nobody${number}`, password: 'password' });
  return post(`${address}/account/sign-in`, body, { 'content-type': 'application/json' });
}

function sendForm(address: string) {
  const boundary = 'x'.repeat(7000);
  const type = { 'content-type': `multipart/form-data; boundary=${boundary}` };
  const almost = `\r\n--${boundary.slice(1)}`.repeat(140);
  return post(`${address}/vantorup_v2/zyvo?cmd=247121`, `--${boundary}\r\n\r\n${almost}`, type);
}

async function preview({ command }: TestUser, file_id: string) {
  const { https_download_url, cookie_name, cookie } = await command('DiskFileDocDownloadAbs', {
    file_id,
  });
  return fetch(https_download_url!, { headers: { cookie: `${cookie_name}=${cookie}` } });
}

function magnet(tracker: string, number: number): string {
  return `magnet:?xt=urn:btih:${hash('sha1', `${number}`)}&tr=${encodeURIComponent(tracker)}`;
}

async function besieged(
  name: string,
  targets: Targets,
  user: TestUser,
  team: TestTeam,
  pid: number,
): Promise<Figure[]> {
  const own = Object.entries(await ownReadings());
  const attacker = fork(fileURLToPath(import.meta.url), [BESIEGE, name, JSON.stringify(targets)]);
  await once(attacker, 'message');
  const duration = name === 'readings' ? DURATION_OF_READINGS : DURATION;
  const end = performance.now() + duration;
  // The calm afterwards would hide what happened before.
  const lasts = () => attacker.exitCode === null && performance.now() < end;
  const lists: number[] = [];
  const blocks: number[] = [];
  const sizes: number[] = [];
  const readings: Record<string, number[]> = {};
  const keepListing = async () => {
    while (lasts()) {
      const start = performance.now();
      await user.command('DiskDirBatchList', { dir_list: [{ dir_key: user.mainFolder }] });
      lists.push(performance.now() - start);
      sizes.push(heldMegabytes(pid) + sharedMegabytes(pid));
      await delay(20);
    }
  };
  const keepUploading = async () => {
    while (lasts()) await upload(user, (wait) => blocks.push(wait));
  };
  const keepReading = async () => {
    for (let number = 0; lasts(); number += 1) {
      for (const [what, read] of own) {
        const start = performance.now();
        await Promise.race([read(user, `word${number}`, team), delay(LONGEST_PATIENCE)]);
        (readings[what] ??= []).push(performance.now() - start);
      }
    }
  };
  const works = [keepListing(), keepUploading(), keepReading()];
  await Promise.all(works).finally(() => attacker.kill('SIGKILL'));
  const figure = (what: string, values: number[], part: number, aim: number): Figure => ({
    name: `${name}: ${what}`,
    figure: values.sort((a, b) => a - b)[Math.ceil(values.length * part) - 1],
    aim,
    better: 'lower',
    note: `${values.length} times, at most ${values.at(-1)!.toFixed(0)}`,
  });
  return [
    figure('19 of 20 lists of another come within, ms', lists, 0.95, LONGEST_WAIT),
    figure('and blocks of an upload within, ms', blocks, 0.95, LONGEST_BLOCK),
    ...Object.entries(readings).map(([what, waits]) =>
      figure(`and a ${what} within, ms`, waits, 1, LONGEST_READING),
    ),
    figure('memory of the service with its readers, MB', sizes, 1, LARGEST_SERVICE),
  ];
}

async function upload(user: TestUser, onBlock: (wait: number) => void): Promise<void> {
  const content = randomBytes(8 * BLOCK);
  const { server_name, server_port, check_key } = await user.command('DiskFileUpload', {
    pdir_key: user.mainFolder,
    filename: 'film',
    file_size: content.length,
    file_sha: hash('sha1', content),
    file_exist_option: 3,
  });
  for (let offset = 0; offset < content.length; offset += BLOCK) {
    const start = performance.now();
    const query = `check_key=${check_key}&uin=${user.tickets.uin}&offset=${offset}`;
    const block = content.subarray(offset, offset + BLOCK);
    const answer = await post(`http://${server_name}:${server_port}/upload?${query}`, block, {});
    const { retcode } = JSON.parse(answer.body.toString()) as { retcode: number };
    if (retcode !== 0) throw new Error(`The upload ends with ${retcode}`);
    onBlock(performance.now() - start);
    await delay(100);
  }
}

/** Of the program's files, which its readers share. */
function sharedMegabytes(pid: number): number {
  const [, kilobytes] = /RssFile:\s*(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8')) ?? [];
  return Number(kilobytes) / 1024;
}

async function besiege(name: string, targets: Targets): Promise<void> {
  const user = await openSession(targets.address, 'sign-in', 'busy');
  process.send!('ready');
  // Whoever attacks doesn't read what they asked for, and doesn't mind a refusal.
  await Promise.allSettled(sieges[name](targets, user));
}

if (process.argv[2] === BESIEGE) {
  const [name, targets] = process.argv.slice(3);
  await besiege(name, JSON.parse(targets) as Targets);
}
