import { readSettings } from '../settings';
import { APP_NAME, localFolder } from './localFolder';
import { readManifest, type Manifest } from './manifest';
import { execPath } from './runtimeModules';
import { sprintf } from '../text';

/** What only the desktop shell knows; known from the moment it exists. */
export interface PlatformFacts {
  /** May throw when the system names no such folder. */
  downloadsFolder(): string;
  primaryDisplaySize(): { width: number; height: number };
}

/**
 * Where the client keeps its things, in which mode it runs, and how it names itself. Windows read
 * it too, so what they must not see ends with an underscore.
 */
export class Enviroment {
  readonly appName = APP_NAME;
  readonly name_: string;
  readonly version_: string;
  readonly buildVersion_ = 1;
  readonly platform_: 'MAC' | 'WPC';
  readonly devMode_: boolean;
  readonly mainPage_: string;
  /** The debug network address followed by ":80" while one is in force. */
  reqDebugEnv: string | null = null;
  private facts_: PlatformFacts | undefined;
  private kuaIsPrinted_ = false;

  constructor(
    manifest: Manifest,
    private readonly applicationData_: string,
    private readonly systemPlatform_: NodeJS.Platform = process.platform,
    private readonly variables_: NodeJS.ProcessEnv = process.env,
  ) {
    this.name_ = manifest.productName ?? this.appName;
    this.version_ = manifest.version ?? '0.0.0';
    this.platform_ = systemPlatform_ === 'darwin' ? 'MAC' : 'WPC';
    this.devMode_ = manifest.enviroment === 'dev';
    this.mainPage_ = manifest.mainPage ?? 'app';
  }

  connect(facts: PlatformFacts): void {
    this.facts_ = facts;
  }

  get devMode(): boolean {
    return Boolean(this.variables_.DEV_MODE) || this.devMode_;
  }

  get mainPage(): string {
    return this.variables_.MAIN_PAGE || this.mainPage_;
  }

  get localPath(): string {
    return localFolder(this.applicationData_, this.systemPlatform_);
  }

  get downloadPath(): string {
    try {
      const folder = this.facts_?.downloadsFolder();
      if (folder) return folder;
    } catch {
      // The system names no downloads folder.
    }
    return `${this.localPath}/download`;
  }

  get editPath(): string {
    return `${this.downloadPath}/.zvedit`;
  }

  /** An optional file that holds a debug network address. */
  get relqPath(): string {
    return `${this.localPath}/UseRelq`;
  }

  /** The core SDK's cache database. */
  get cachePath(): string {
    return `${this.localPath}/relq`;
  }

  get tempPath(): string {
    return `${this.localPath}/tmp`;
  }

  get logPath(): string {
    return `${this.localPath}/log`;
  }

  get taskPath(): string {
    return `${this.localPath}/task`;
  }

  get localEditPath(): string {
    return `${this.localPath}${this.separator_}localEdit`;
  }

  get localEditBackupPath(): string {
    return `${this.localEditPath}${this.separator_}backup`;
  }

  get relqAppVersion(): string {
    const [major, minor] = this.version_.split('.');
    return sprintf('%s%s.%s.%s', this.platform_, major, minor, this.buildVersion_);
  }

  get relqKua(): string {
    const kua = sprintf(
      'V1_%s_EZV_%s.%s.%s_%s_%s',
      this.platform_,
      ...this.version_.split('.').slice(0, 3),
      this.buildVersion_,
      'WEB_B',
    );
    if (this.devMode && !this.kuaIsPrinted_) console.log(kua);
    this.kuaIsPrinted_ = true;
    return kua;
  }

  get screenPrimaryDisplay(): { size: { width: number; height: number } } {
    return { size: this.facts_?.primaryDisplaySize() ?? { width: 0, height: 0 } };
  }

  private get separator_(): string {
    return this.systemPlatform_ === 'win32' ? '\\' : '/';
  }
}

export const enviroment = new Enviroment(readManifest(execPath()), readSettings().applicationData);
