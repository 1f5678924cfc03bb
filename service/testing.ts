import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { request as httpRequest } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import {
  commandNumbers,
  decodeAnswer,
  encodeRequest,
  type CommandMessages,
  type CommandName,
  type ExtReqHead,
} from '@protocol';
import type { SignInTickets } from './accounts/signIn';
import type { DriveFile } from './store/files';
import { contentPath } from './transfer/blobStore';
import { startService, type Service, type ServiceOptions } from './service';

/** A signed-in person who sends commands over HTTP, as a client does. */
export interface TestUser {
  tickets: SignInTickets;
  /** Value of the `Authorization` header. */
  authorization: string;
  openid: string;
  mainFolder: string;
  rootFolder: string;
  /** Rejects with a `CommandError` when the service refuses. */
  command<Name extends CommandName>(
    name: Name,
    request: CommandMessages[Name]['request'],
    head?: ExtReqHead,
  ): Promise<CommandMessages[Name]['answer']>;
}

export class CommandError extends Error {
  constructor(
    readonly ret: number,
    message: string,
  ) {
    super(`${ret} ${message}`);
  }
}

export interface TestService extends Service {
  dataFolder: string;
  /** Makes an account and signs it in. */
  addUser(name: string): Promise<TestUser>;
  signInUser(name: string): Promise<TestUser>;
  /** Puts a file into a folder without an upload. With a size instead of a content it has none. */
  addFile(folderKey: string, name: string, content?: Buffer | number): DriveFile;
  /** Where the content lies, or would. */
  contentPath(sha: string): string;
  /** Closes the service and removes its data. */
  remove(): Promise<void>;
}

export const TEST_PASSWORD = 'correct horse';
/** From it on, larger files are later. */
const LAST_MONTH = Date.now() - 30 * 24 * 60 * 60 * 1000;

/** A service with a folder and a port of its own. */
export async function startTestService(
  options: Partial<ServiceOptions> = {},
): Promise<TestService> {
  const dataFolder = options.dataFolder ?? mkdtempSync(join(tmpdir(), 'drive-service-'));
  const service = await startService({
    port: 0,
    log: console.error,
    restBeforeReading: Infinity,
    ...options,
    dataFolder,
  });
  // Not every system finds the names below localhost, and none those below "test".
  const address = service.address.replace(/zyvo\.localhost|[\w.]+\.test\b/, '127.0.0.1');
  return {
    ...service,
    dataFolder,
    addUser: (name) => openSession(address, 'register', name),
    signInUser: (name) => openSession(address, 'sign-in', name),
    addFile(folderKey, name, content = 1000) {
      const { store } = service;
      const folder = store.folders.byKey(folderKey)!;
      const size = typeof content === 'number' ? content : content.length;
      const sha = createHash('sha1')
        .update(typeof content === 'number' ? name : content)
        .digest('hex');
      if (typeof content !== 'number') {
        const path = contentPath(join(dataFolder, 'blobs'), sha);
        mkdirSync(dirname(path), { recursive: true });
        writeFileSync(path, content);
      }
      const { owner: uploader } = store.spaces.byId(folder.space)!;
      return store.transaction(() => {
        store.uploads.addContent(sha, size, '0'.repeat(32));
        return store.files.add(folder, {
          name,
          size,
          sha,
          modified: LAST_MONTH + size,
          details: {},
          uploader,
        });
      });
    },
    contentPath: (sha) => contentPath(join(dataFolder, 'blobs'), sha),
    async remove() {
      await service.close();
      rmSync(dataFolder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

export async function openSession(
  address: string,
  action: 'register' | 'sign-in',
  account: string,
  password = TEST_PASSWORD,
): Promise<TestUser> {
  const signedIn = await post(
    `${address}/account/${action}`,
    JSON.stringify({ account, password }),
    {
      'content-type': 'application/json',
    },
  );
  if (signedIn.status !== 200) throw new Error(`${signedIn.status} ${signedIn.body}`);
  const tickets = JSON.parse(signedIn.body.toString()) as SignInTickets;
  const session = await sendCommand(address, 'none', 'RelqLogin', {
    login_type: 6,
    info: [
      { key: 2, value: String(tickets.uin) },
      { key: 23, value: tickets.st },
      { key: 27, value: tickets.stkey },
    ],
  });
  const [openid, ticket] = [14, 39].map(
    (item) => session.info!.find(({ key }) => key === item)!.value!,
  );
  const authorization = `Ticket ${tickets.uin} ${ticket}`;
  const user = await sendCommand(address, authorization, 'DiskUserInfoGet', {});
  return {
    tickets,
    authorization,
    openid: openid!,
    mainFolder: user.main_dir_key!,
    rootFolder: user.root_dir_key!,
    command: (name, request, head) => sendCommand(address, authorization, name, request, head),
  };
}

/** The `Cookie` header of a browser that the user's client has signed in. */
export async function browserCookie(service: Service, user: TestUser): Promise<string> {
  const address = await jumpAddress(service, user);
  // The user agrees where the service asks.
  const jump = await fetch(address, { method: 'POST', redirect: 'manual' });
  return jump.headers.get('set-cookie')!.split(';')[0];
}

/** What the user's client has a browser open, so that it shows the page signed in. */
export async function jumpAddress(
  { address }: Pick<Service, 'address'>,
  { tickets: { uin }, openid, command }: TestUser,
  page = address,
): Promise<string> {
  const { ticket } = await command('TlLoginTicketGet', { openid });
  const query = { clientuin: String(uin), clientkey: ticket!, s_url: page };
  return `${address}/zvclient_jump?${new URLSearchParams(query)}`;
}

async function sendCommand<Name extends CommandName>(
  address: string,
  authorization: string,
  name: Name,
  request: CommandMessages[Name]['request'],
  head?: ExtReqHead,
): Promise<CommandMessages[Name]['answer']> {
  const { headers, body } = await post(
    `${address}/command/${commandNumbers[name]}`,
    encodeRequest(name, request, head),
    { authorization },
  );
  const code = Number(headers['x-ret']);
  if (code !== 0) {
    throw new CommandError(code, decodeURIComponent(String(headers['x-ret-msg'] ?? '')));
  }
  return decodeAnswer(name, body);
}

interface Answer {
  status: number;
  headers: NodeJS.Dict<string | string[]>;
  body: Buffer;
}

export function post(
  address: string,
  body: Uint8Array | string,
  headers: Record<string, string>,
): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const request = httpRequest(address, { method: 'POST', headers }, (response) => {
      const chunks: Buffer[] = [];
      response.on('data', (chunk: Buffer) => chunks.push(chunk));
      response.on('error', reject);
      response.on('end', () =>
        resolve({
          status: response.statusCode!,
          headers: response.headers,
          body: Buffer.concat(chunks),
        }),
      );
    });
    request.on('error', reject);
    request.end(body);
  });
}
