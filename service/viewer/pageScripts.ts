/** A framed page that is there has the keyboard in place of the client, whose previewer closes by these keys. */
export const keysScript = `
const tell = (what) => parent.postMessage('zyvo:previewer:' + what, '*');
tell('there');
let pressed;
addEventListener('keydown', ({ key, target }) => {
  pressed = target.closest('input, textarea') ? '' : key;
});
addEventListener('keyup', ({ key }) => {
  const isClosing = key === 'Escape' || key === 'Backspace';
  if (isClosing && key === pressed) tell('close');
  // It went down in the client, just before this page got the keyboard.
  if (isClosing && pressed === undefined) tell('keyup:' + key);
  pressed = undefined;
});
`;

/** Draws the pages of a PDF in a worker that tells once a second that it is not held up. */
export const rendererScript = `
import './legacy/build/pdf.renderer.min.mjs';
// What fails here unforeseen would have the library draw in the page from then on.
addEventListener('error', (event) => event.preventDefault());
const page = new BroadcastChannel(location.href);
const tell = () => page.postMessage('alive');
tell();
setInterval(tell, 1000);
`;

/** Draws the pages that are in view, with text that can be selected. A PDF's own scripts never run. */
export const pdfScript = `
const container = document.querySelector('.pdf');
const status = document.querySelector('[role=status]');
function showNotice(text) {
  status.textContent = text;
  status.className = 'notice';
  status.parentElement.replaceChildren(status);
}

const load = (path) =>
  import(path).catch((error) => {
    showNotice('加载失败，请稍后重试');
    throw error;
  });
const library = await load('./legacy/build/pdf.min.mjs');
const { EventBus, LinkTarget, PDFLinkService, PDFViewer, RenderingStates } =
  await load('./legacy/web/pdf_viewer.mjs');
const beside = (path) => new URL(path, import.meta.url).href;
const renderer = beside('renderer.js?' + Math.random());
library.GlobalWorkerOptions.workerSrc = beside('legacy/build/pdf.worker.min.mjs');
library.GlobalWorkerOptions.rendererSrc = renderer;

const eventBus = new EventBus();
const linkService = new PDFLinkService({ eventBus, externalLinkTarget: LinkTarget.BLANK });
const annotationMode = library.AnnotationMode.ENABLE;
const viewer = new PDFViewer({ container, eventBus, linkService, annotationMode });
linkService.setViewer(viewer);

let place;
eventBus.on('updateviewarea', ({ location }) => (place = location.pdfOpenParams.slice(1)));
const fit = () => (viewer.currentScaleValue = 'auto');
const tellPage = () => (status.textContent = viewer.currentPageNumber + ' / ' + viewer.pagesCount);
eventBus.on('pagechanging', tellPage);
eventBus.on('pagesinit', () => {
  const former = place;
  givenUp.forEach(leaveOut);
  fit();
  if (former) linkService.setHash(former);
  tellPage();
  status.className = 'page-number';
  addEventListener('resize', fit);
});
const takeKeyboard = () => container.focus({ preventScroll: true });
addEventListener('focus', takeKeyboard);
if (document.hasFocus()) takeKeyboard();

// A small page can take for ever to draw. When the worker has been silent for so many seconds, the file is
// opened anew without that page. A browser that draws without the worker never hears it, and gives up nothing.
const LONGEST_SILENCE = 15;
const givenUp = new Set();
const begun = new Set();
let silence = NaN;
let suspect;
eventBus.on('pagerender', ({ source }) => {
  begun.delete(source);
  begun.add(source);
});
new BroadcastChannel(renderer).onmessage = () => (silence = 0);
setInterval(() => {
  silence++;
  if (silence === 2) {
    // It holds up those that were begun after it.
    suspect = [...begun].find((view) => view.renderingState === RenderingStates.RUNNING);
  }
  if (silence === LONGEST_SILENCE) {
    if (suspect) givenUp.add(suspect.id);
    open();
  }
}, 1000);

function leaveOut(number) {
  const view = viewer.getPageView(number - 1);
  view.draw = async () => {
    view.renderingState = RenderingStates.FINISHED;
    const notice = document.createElement('p');
    notice.className = 'notice';
    notice.textContent = '该页无法预览，请下载后查看';
    view.div.append(notice);
  };
}

async function open() {
  try {
    const pdf = await library.getDocument({
      url: container.dataset.content,
      // Faulty pages have thousands of warnings, and the page would do nothing else but write them down.
      verbosity: library.VerbosityLevel.ERRORS,
      cMapUrl: beside('cmaps/'),
      standardFontDataUrl: beside('standard_fonts/'),
      wasmUrl: beside('wasm/'),
      iccUrl: beside('iccs/'),
    }).promise;
    const former = viewer.pdfDocument;
    viewer.setDocument(pdf);
    linkService.setDocument(pdf);
    begun.clear();
    former?.loadingTask.destroy();
  } catch (error) {
    const isLocked = error.name === 'PasswordException';
    showNotice((isLocked ? '该文件已加密' : '该文件无法预览') + '，请下载后查看');
  }
}
open();
`;
