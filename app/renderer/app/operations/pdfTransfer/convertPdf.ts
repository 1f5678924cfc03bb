/*
 * Has the service convert a PDF into a Word, Excel or PowerPoint document and tells the user how
 * it went. `convertPdf` turns down files that are too large or don't fit into the space left,
 * before anything is ordered. A `Conversion` then places the order, lets `followConversion` poll
 * the task behind a progress box, and ends in a dialog that offers to open the document or to try
 * again. If the space closes meanwhile, a flag shared by these steps reduces the ending to a
 * toast.
 */
import type { SdkError } from '@bridge';
import { announce } from '@core/changes';
import type { Place } from '@core/place';
import { store } from '@core/store';
import { trackInBox } from '@kit/progress';
import { resultCodes } from '@protocol/resultCodes';
import { namespace } from '@shared/base/console';
import { report } from '@shared/base/report';
import { shownName } from '@shared/base/shownName';
import { FileNode } from '@shared/model/fileNode';
import { unasked } from '@shared/requests/asked';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { request } from '@shared/requests/request';
import type { Space } from '@shared/spaces';
import { linkOn, showWhile, tellFailure, zvConfirm, zvToast } from '@shared/ui';
import { closeWithSpace } from '../closeWithSpace';
import { openLocally } from '../localEdit/editLocally';
import { callerSpace, type OperatorOptions } from '../operatorOptions';
import { refreshIfOutdated } from '../refreshView';
import { followConversion } from './followConversion';

const logger = namespace('pdfTransfer');
/**
 * In bytes: 209715200. A file of exactly this size is refused already.
 */
const TOO_LARGE = 200 * 1024 * 1024;

/**
 * `convertType` is the number that the order carries, `name` is shown and reported, and
 * `extension` makes the name of the result.
 */
const kinds = {
  word: { name: 'Word', convertType: 0, extension: 'docx' },
  excel: { name: 'Excel', convertType: 1, extension: 'xlsx' },
  ppt: { name: 'PPT', convertType: 2, extension: 'pptx' },
};

const refusals = {
  'over size': { msg: '转换失败，文件过大', desc: '目前不支持大于200M的文件进行转化' },
  'over space': { msg: '转换失败，容量不足', desc: '已用容量已超出可用范围，无法进行格式转换' },
};

/**
 * For a task that the service gave up without an error of its own; an error brings its own text.
 */
const unreadable = { msg: '转换失败，无法读取文档', desc: '可能是PDF有密码，也可能是文档读取失败' };

export async function convertPdf(pdf: FileNode, options: OperatorOptions): Promise<void> {
  // A missing or unknown payload means Word.
  const kind = kinds[options.payload as keyof typeof kinds] ?? kinds.word;
  const conversion = new Conversion(pdf, kind, callerSpace(options, pdf), options);
  if (pdf.getSize() >= TOO_LARGE) return conversion.refuse('over size');
  // The size of the result isn't known yet, so that of the PDF is the measure. A refusal here or
  // above returns before the plain report, so it is counted as '_forbid' only.
  if (store.getters['userInfo/spaceLeft'] < pdf.getSize()) return conversion.refuse('over space');
  conversion.report('');
  await conversion.start();
}

class Conversion {
  /** Where the list holds it, and then the document, too. */
  private readonly folder?: FileNode;
  /**
   * For 'plan.pdf' this is 'plan', and the result is expected as 'plan.docx'.
   */
  private readonly baseName: string;
  private readonly resultName: string;
  /** The safebox has locked meanwhile: the document can't be opened, nor its name be told. */
  private isLockedAway = false;

  constructor(
    private readonly pdf: FileNode,
    private readonly kind: (typeof kinds)['word'],
    private readonly space: Space,
    private readonly place: Place,
  ) {
    this.folder = pdf.getParent();
    this.baseName = pdf.getName().replace(/\.pdf$/, '');
    this.resultName = `${this.baseName}.${kind.extension}`;
  }

  async start(): Promise<void> {
    const box = trackInBox({
      title: `PDF转${this.kind.name}文档`,
      msg: `正在将PDF转化为${this.kind.name}`,
      desc: shownName(this.resultName),
      showProcessText: false,
    });
    // Resolves to undefined when the order fails, so that neither ending below runs: the failure
    // has been told here, unless the user had cancelled.
    const answer = this.order()
      .then(({ task_id }) => followConversion(box, task_id))
      .catch((error: SdkError) => {
        if (!box.cancelled.aborted) this.tellRefusedOrder(error);
      });
    // The box goes, but the answer is still awaited. The flag must be set by then, as `finish` and
    // `fail` read it to leave out their dialogs.
    const close = () => {
      this.isLockedAway = true;
      box.end();
    };
    closeWithSpace(this.space, { answer, close });
    const outcome = await answer;
    box.end();
    // A stopped task needs no word, since both branches pass it by.
    if (outcome?.kind === 'finished') await this.finish(outcome.fileId);
    if (outcome?.kind === 'failed') this.fail(outcome.error);
  }

  /**
   * Serves the checks made beforehand as well as a task that runs out of space. Only the latter
   * reason gets a link; for the other one `false` is spread, which adds nothing.
   */
  refuse(reason: keyof typeof refusals): void {
    zvConfirm.alert({
      title: '转换失败',
      ...refusals[reason],
      ...(reason === 'over space' && linkOn({ ret: resultCodes.noSpaceLeft })),
      okBtnText: '确定',
      hideCancelBtn: true,
    });
    this.report('_forbid', { reason });
  }

  /**
   * `event` is the ending of the beacon's name: an empty one stands for the start, the others for
   * '_success', '_error' and '_forbid'.
   */
  report(event: string, more?: object): void {
    report.beacon(`zvweb_pdf_transfer${event}`, {
      mod: this.place.mod,
      type: this.kind.name,
      ...more,
    });
  }

  /**
   * The service gets the name without its '.pdf' ending, and both folder keys along with the
   * file's id.
   */
  private order() {
    const { pdf } = this;
    const file_item = {
      file_id: pdf.getId(),
      filename: this.baseName,
      pdir_key: pdf.getPdirKey(),
      ppdir_key: pdf.getPPdirKey(),
    };
    const data = { file_item, convert_type: this.kind.convertType };
    return unasked(() => request.webapp({ name: 'PdfConvertOffice', data }));
  }

  private tellRefusedOrder(error: SdkError): void {
    tellFailure(error, '转换失败');
    refreshIfOutdated(error, this.place.mod);
    logger.error(`convert fail ret: ${error.ret}`);
    this.report('_error', { ret: error.ret });
  }

  private fail(error?: SdkError): void {
    const ret = error?.ret;
    // Handled before the report, so that running out of space counts as a refusal, whether it
    // shows before or during the conversion.
    if (ret === resultCodes.noSpaceLeft) return this.refuse('over space');
    this.report('_error', { ret: ret ?? '' });
    if (this.isLockedAway) return zvToast.error('转换失败');
    zvConfirm.alert({
      title: '转换失败',
      ...(error ? { msg: '转换失败', desc: error.msg } : unreadable),
      okBtnText: '重试',
      // Places a new order with the same object. The checks of size and space in `convertPdf`
      // aren't repeated, so lacking space then shows through the service's answer.
      ok: () => void this.start(),
      shown: (dialog) => closeWithSpace(this.space, dialog),
    });
  }

  private async finish(fileId?: string): Promise<void> {
    const pdir_key = this.pdf.getPdirKey();
    // Comes before the test for the lock: the folder has a new document and the used space has
    // changed, whether or not a dialog may be shown.
    announce({ space: this.space, into: pdir_key });
    void store.dispatch('userInfo/loadSpaceFlowInfo');
    this.report('_success');
    if (this.isLockedAway) return zvToast.ok('转换成功');
    // The list has to be fresh before the document is looked up in its folder, or the new item
    // would not be found there.
    const listing = store.view(this.place.mod).refresh();
    const document = await showWhile(
      listing.then(() => this.findDocument({ file_id: fileId, pdir_key })),
    );
    zvConfirm.ok({
      title: '转换成功',
      msg: '转换成功',
      desc: '文档已保存到原文档目录下',
      okBtnText: '打开',
      cancelBtnText: '关闭',
      ok: () => openLocally(document, this.place),
      shown: (dialog) => closeWithSpace(this.space, dialog),
    });
  }
  /** Where its name was taken, it has got a number. */
  private async findDocument(keys: { file_id?: string; pdir_key: string }): Promise<FileNode> {
    // Tries the list first, then asks the service for the document's current name. If that fails,
    // too, the expected name has to do, so this lookup ends with a document even when the request
    // is refused.
    const listed = this.folder?.getKid(keys.file_id ?? '');
    if (listed) return listed;
    const document = new FileNode({ ...keys, filename: this.resultName });
    const known = await diskServices('PERSON')
      .fetchFileInfo([document])
      .catch(() => undefined);
    const name = known?.file_list?.[0]?.filename;
    return name ? new FileNode({ ...keys, filename: name }) : document;
  }
}
