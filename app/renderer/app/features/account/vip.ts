import { parseRecord } from '@shared/base/parseRecord';
import { request } from '@shared/requests/request';

export const TYPE = { SVIP: 'svip', VIP: 'vip', NORMAL: 'normal' } as const;
export const PRIVILEGE_TYPE = { RECYCLE_RESERVE: 'recycleReserve' } as const;

export interface Privilege {
  readonly id: string;
  /** One text for each grade of the level. */
  readonly value: readonly string[];
  readonly has: boolean;
}

export interface Privileges {
  svip: { recycleReserve: Privilege };
  vip: Record<string, Privilege>;
  normal: Record<string, Privilege>;
}

export interface CloudConfig {
  cloudPrivilege: Privileges;
  /** False when the service could not be asked. */
  isCloud: boolean;
  error?: unknown;
}

const GRADES = 8;

/** What each level of membership grants, as last heard from the service. */
export const privileges: Privileges = {
  [TYPE.SVIP]: {
    [PRIVILEGE_TYPE.RECYCLE_RESERVE]: {
      id: PRIVILEGE_TYPE.RECYCLE_RESERVE,
      value: Array<string>(GRADES).fill('90天'),
      has: true,
    },
  },
  [TYPE.VIP]: {},
  [TYPE.NORMAL]: {},
};

let isApplied = false;

/** Never rejects. After the first answer it resolves at once, and renews the tables for later. */
export function loadCloudConfig(): Promise<CloudConfig> {
  const known = isApplied ? { cloudPrivilege: copyTables(), isCloud: true } : undefined;
  const fresh = renewTables().then(
    () => ({ cloudPrivilege: copyTables(), isCloud: true }),
    (error: unknown) => ({ cloudPrivilege: copyTables(), isCloud: false, error }),
  );
  return Promise.resolve(known ?? fresh);
}

async function renewTables(): Promise<void> {
  const answer = await request.webapp({ name: 'DiskConfigGet', data: {} });
  for (const { key, value = '' } of answer.key_value_info?.items ?? []) {
    const days = key === 'Recycle_info' ? parseRecord(value).svip : undefined;
    if (!Array.isArray(days)) continue;
    const { svip } = privileges;
    svip.recycleReserve = { ...svip.recycleReserve, value: days.map((count) => `${count}天`) };
  }
  isApplied = true;
}

function copyTables(): Privileges {
  const { svip, vip, normal } = privileges;
  return { svip: { ...svip }, vip: { ...vip }, normal: { ...normal } };
}
