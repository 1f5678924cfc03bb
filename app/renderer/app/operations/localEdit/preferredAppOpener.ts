import { bridge } from '@shared/bridge';
import { showNativeNotice, zvLimit } from '@shared/ui';

const word = { name: 'Microsoft Word', mark: 'word' };
const excel = { name: 'Microsoft Excel', mark: 'excel' };
const powerPoint = { name: 'Microsoft PowerPoint', mark: 'powerpoint' };

/** On macOS other programs may write these documents in a form that the cloud's viewers can't read. */
const preferredApps = new Map([
  ['doc', word],
  ['docx', word],
  ['xls', excel],
  ['xlsx', excel],
  ['ppt', powerPoint],
  ['pptx', powerPoint],
]);

/** Opens a document with the program that suits it best. */
export class PreferredAppOpener {
  constructor(private readonly localPath: string) {}

  /** Rejects with "cancel" when the user refuses the program, else with the failure. */
  async doOpenWait(): Promise<void> {
    const { fs, nativeMonitor, platform } = bridge();
    const open = () => fs.openFile(this.localPath);
    const preferred = preferredApps.get(/\.([^./]+)$/.exec(this.localPath)?.[1] ?? '');
    if (platform !== 'darwin' || !preferred) return open();
    const { fileDefaultApplication, openFileWithApplication } = nativeMonitor;
    if (!fileDefaultApplication || !openFileWithApplication) return open();
    const usual = nativeMonitor.fileDefaultApplication!(this.localPath);
    if (!usual || usual.toLowerCase().includes(preferred.mark)) return open();
    if (nativeMonitor.openFileWithApplication!(this.localPath, preferred.name)) return;
    if (!(await this.acceptsOther(usual))) throw 'cancel';
    return open();
  }

  private acceptsOther(application: string): Promise<unknown> {
    return showNativeNotice(
      '本地编辑',
      `文件${zvLimit(lastName(this.localPath), 20)}`,
      `将用${lastName(application)}打开，文件格式变化可能导致无法正常同步编辑内容，继续吗？`,
      { text: '确定', action: () => true },
      { text: '取消', action: () => false },
    );
  }
}

function lastName(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1);
}
