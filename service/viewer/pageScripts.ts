/** A framed page has the keyboard in place of the client, whose previewer closes by these keys. */
export const keysScript = `
let pressed;
addEventListener('keydown', ({ key, target }) => {
  pressed = target.closest('input, textarea') ? '' : key;
});
addEventListener('keyup', ({ key }) => {
  const tell = (what) => parent.postMessage('zyvo:previewer:' + what, '*');
  const isClosing = key === 'Escape' || key === 'Backspace';
  if (isClosing && key === pressed) tell('close');
  // It went down in the client, just before this page got the keyboard.
  if (isClosing && pressed === undefined) tell('keyup:' + key);
  pressed = undefined;
});
`;

/** Draws the pages that are in view, with text that can be selected. A PDF's own scripts never run. */
export const pdfScript = `
const library = await import('./legacy/build/pdf.min.mjs');
const { EventBus, LinkTarget, PDFLinkService, PDFViewer } = await import('./legacy/web/pdf_viewer.mjs');
const beside = (path) => new URL(path, import.meta.url).href;
library.GlobalWorkerOptions.workerSrc = beside('legacy/build/pdf.worker.min.mjs');

const container = document.querySelector('.pdf');
const status = document.querySelector('[role=status]');
const eventBus = new EventBus();
const linkService = new PDFLinkService({ eventBus, externalLinkTarget: LinkTarget.BLANK });
const annotationMode = library.AnnotationMode.ENABLE;
const viewer = new PDFViewer({ container, eventBus, linkService, annotationMode });
linkService.setViewer(viewer);

const fit = () => (viewer.currentScaleValue = 'auto');
const tellPage = () => (status.textContent = viewer.currentPageNumber + ' / ' + viewer.pagesCount);
eventBus.on('pagechanging', tellPage);
eventBus.on('pagesinit', () => {
  fit();
  tellPage();
  status.className = 'page-number';
  addEventListener('resize', fit);
});
const takeKeyboard = () => container.focus({ preventScroll: true });
addEventListener('focus', takeKeyboard);
if (document.hasFocus()) takeKeyboard();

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
  viewer.setDocument(pdf);
  linkService.setDocument(pdf);
} catch (error) {
  const isLocked = error.name === 'PasswordException';
  status.textContent = (isLocked ? '该文件已加密' : '该文件无法预览') + '，请下载后查看';
}
`;
