import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { JsonEnvelope, LoginInfo, SdkError } from '@bridge/records';
import { loadCoreSdk, type CoreModule } from '@native/api/core';
import { Enviroment } from '@main/common';
import {
  DiskInvoker,
  FeedInvoker,
  NoteInvoker,
  RelqLoginInfoType,
  RelqLoginType,
  SDKService,
  TeamInvoker,
  UserInvoker,
  type RelqRequest,
  type SdkReadbale,
} from '..';

export interface SignInTickets {
  uin: number;
  st: string;
  stkey: string;
}

/** The main process's road to the drive, as it is after a sign-in, with data folders of its own. */
export interface TestClient {
  sdk: SDKService;
  relq: RelqRequest;
  user: UserInvoker;
  disk: DiskInvoker;
  team: TeamInvoker;
  feed: FeedInvoker;
  note: NoteInvoker;
  info: Record<number, string>;
  cookies: object[];
  folder: string;
  /** `keepData`: for a next start on the same machine. */
  close(keepData?: boolean): void;
}

export async function signInClient(
  address: string,
  tickets: SignInTickets,
  folder = mkdtempSync(join(tmpdir(), 'drive-client-')),
): Promise<TestClient> {
  const native = loadCoreSdk();
  const RelqSDKJSObject = native.RelqSDKJSObject as new (
    address?: string,
  ) => InstanceType<CoreModule['RelqSDKJSObject']>;
  const atService = class extends RelqSDKJSObject {
    constructor() {
      super(address);
    }
  };
  const enviroment = new Enviroment({ version: '1.0.0' }, folder);
  const sdk = new SDKService({ ...native, RelqSDKJSObject: atService }, enviroment);
  const info = await login(sdk, tickets);
  const uin = info[RelqLoginInfoType.UIN];
  const context = { loginType: 'kesh' as LoginInfo['loginType'], openid: '', uin };
  const request = sdk.request(uin);
  request.setContext(context);
  const relq = sdk.relqRequest();
  relq.setContext({ ...context, accessToken: '', refreshToken: '' });
  const cookies: object[] = [];
  return {
    sdk,
    relq,
    user: new UserInvoker(request),
    disk: new DiskInvoker(request, { set: (cookie) => Promise.resolve(void cookies.push(cookie)) }),
    team: new TeamInvoker(request),
    feed: new FeedInvoker(request),
    note: new NoteInvoker(request),
    info,
    cookies,
    folder,
    close(keepData) {
      sdk.destroy();
      if (!keepData) rmSync(folder, { recursive: true, force: true });
    },
  };
}

/** Every answer of a listing up to the last one, the service's. */
export function answers<Value>(listing: SdkReadbale<Value>, count: number): Promise<Value[]> {
  const received: Value[] = [];
  return new Promise((resolve, reject) => {
    listing.then(
      (value) => {
        received.push(value);
        if (received.length === count) resolve(received);
      },
      (error: SdkError) => reject(error),
    );
  });
}

export function parsed<Value>({ str }: JsonEnvelope<Value>): Value {
  return JSON.parse(str) as Value;
}

function login(sdk: SDKService, { uin, st, stkey }: SignInTickets) {
  const { UIN, ST, STKEY } = RelqLoginInfoType;
  return new Promise<Record<number, string>>((resolve, reject) => {
    sdk.login(
      RelqLoginType.CT_LOGIN,
      { [UIN]: String(uin), [ST]: st, [STKEY]: stkey },
      (_type, info) => resolve(info),
      (error) => reject(new Error(error.GetSdkDesc() || error.GetBizDesc())),
    );
  });
}
