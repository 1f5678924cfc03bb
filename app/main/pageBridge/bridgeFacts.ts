import type {
  DiskBridge,
  JsonEnvelope,
  ListingRecord,
  SdkBridge,
  Served,
  SpaceSdkBridge,
  ZyvoJSBridge,
} from '@bridge';
import type { RequestSpace } from '@protocol';

/** Name under which the bridge's live members are published. */
export const BRIDGE_ROOT = 'zyvo';

type Live =
  | 'relq'
  | 'ui'
  | 'enc'
  | 'upload'
  | 'preferences'
  | 'autoLauncherService'
  | 'shellUploadService'
  | 'preloadService'
  | 'clipboard'
  | 'nativeMonitor'
  | 'loginInfo'
  | 'commandLine'
  | 'promlyData';

/** A whole folder leaves as one text, which the page's bridge parses. */
interface ServedDisk extends Omit<DiskBridge, 'fetchDirFileListAll'> {
  fetchDirFileListAll(dirKey: string): Promise<JsonEnvelope<ListingRecord>>;
}

/** The live members, which a page gets with one question, and what else belongs to its window. */
export interface BridgeRoot extends Pick<ZyvoJSBridge, Live | 'env'> {
  sdk: Omit<SdkBridge, 'disk' | 'inSpace'> & {
    disk: ServedDisk;
    inSpace(space: RequestSpace): { disk: ServedDisk; team: SpaceSdkBridge['team'] };
  };
  app: Served<ZyvoJSBridge['app']>;
  fs: Served<ZyvoJSBridge['fs']>;
  download: Served<ZyvoJSBridge['download']>;
  utilities: { find(name: string): object | undefined };
  calcFileMd5(path: string): Promise<string>;
}

type Mark = 'mainStartTime' | 'mainInitTime' | 'mainIpcTime' | 'mainBaseTime';

/** What does not change while a page lives; it travels with the script and costs no question. */
export interface BridgeFacts extends Pick<ZyvoJSBridge, 'platform' | 'sentryVer' | Mark> {
  env: Omit<ZyvoJSBridge['env'], 'screenPrimaryDisplay' | 'reqDebugEnv'>;
  /** The few environment variables that pages read. */
  variables: Record<string, string>;
}
