import { isOfLostService, KEPT_SERVICE } from '@base/http';
import type { PictureRequest } from '../api';
import type { BrowserPage } from './browser';
import type { Session } from './connection';
import { visitHeader } from '../page/pageScript';
import { withContentPolicy } from './contentPolicy';
import { crashedPage, unreachablePage } from './noticePages';
import type { PageFile } from './pageFiles';
import { LONGEST_PICTURE } from './pictureWeight';
import { weighPicture } from './weighPicture';

export interface PageRequestHandlers {
  /** No request is answered before, so that no page comes up without what it needs. */
  prepared: Promise<unknown>;
  /** Origin that is answered here; no port is open for it. */
  origin: string;
  readFile: (address: string) => Promise<PageFile>;
  /** What to ask for in place of a picture's own address; nothing where that is asked. */
  pictureRequest: (address: string) => PictureRequest | undefined;
  /** The top frame gets a page of the program, which proves by the answer's text that it is one. */
  announceVisit: () => string;
  /** Answers a question of the page's own top frame. */
  answer: (body: string) => string;
  /** Whether the top frame may go to another address. */
  mayNavigate: (address: string) => boolean;
  /** Whether the top frame gets a notice in place of the page, which has crashed too often. */
  takeNotice: () => boolean;
  /** A server of that origin sent the top frame on to an address that is not of the web. */
  redirected: (address: string, from: string) => void;
}

/** In elements. */
const HEAVIEST_PICTURE = 200_000;

export const QUESTION_PATH = '/.shell/question';

interface PausedRequest {
  requestId: string;
  frameId: string;
  resourceType: string;
  /** Either is there once an answer has come, or none can. */
  responseStatusCode?: number;
  responseErrorReason?: string;
  responseHeaders?: { name: string; value: string }[];
  request: {
    url: string;
    method: string;
    headers: Record<string, string>;
    postData?: string;
    postDataEntries?: { bytes?: string }[];
  };
}

interface StreamPart {
  data: string;
  base64Encoded?: boolean;
  eof: boolean;
}

/** Answers what a page asks of its own origin, and watches where its top frame wants to go. */
export function answerRequests(page: BrowserPage, handlers: PageRequestHandlers): void {
  const { session, targetId } = page;
  const { origin } = handlers;

  const kept = process.env[KEPT_SERVICE];
  const prepared = handlers.prepared.catch(() => {});
  session.on<PausedRequest>('Fetch.requestPaused', (paused) => {
    void prepared.then(() => answer(paused));
  });
  session.post('Fetch.enable', {
    patterns: [
      { urlPattern: `${origin}/*` },
      ...(kept ? [{ urlPattern: `${kept}/*` }] : []),
      { urlPattern: '*', resourceType: 'Document' },
      { urlPattern: '*', resourceType: 'Document', requestStage: 'Response' },
      { urlPattern: 'http*', resourceType: 'Image' },
      { urlPattern: '*', resourceType: 'Image', requestStage: 'Response' },
    ],
  });

  function answer(paused: PausedRequest): void {
    const { requestId, frameId, request, resourceType } = paused;
    const isTopFrame = frameId === targetId;
    const isTopPage = isTopFrame && resourceType === 'Document';
    if (paused.responseErrorReason) {
      session.post('Fetch.continueRequest', { requestId });
    } else if (paused.responseStatusCode !== undefined && resourceType === 'Image') {
      // What can't be read, or weighed, is not to keep the page waiting.
      passPicture(session, paused).catch(() =>
        session.post('Fetch.failRequest', { requestId, errorReason: 'Failed' }),
      );
    } else if (paused.responseStatusCode !== undefined) {
      const target = isTopFrame && redirectOutOfTheWeb(paused);
      if (!target) return session.post('Fetch.continueRequest', { requestId });
      handlers.redirected(target, new URL(request.url).origin);
      session.post('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    } else if (isOfLostService(request.url)) {
      session.post('Fetch.failRequest', { requestId, errorReason: 'ConnectionRefused' });
    } else if (isTopPage && !handlers.mayNavigate(request.url)) {
      session.post('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    } else if (isTopPage && handlers.takeNotice()) {
      respond(requestId, ownPage(crashedPage));
    } else if (!request.url.startsWith(`${origin}/`)) {
      const led = resourceType === 'Image' ? handlers.pictureRequest(request.url) : undefined;
      lead(requestId, led);
    } else if (request.url === origin + QUESTION_PATH) {
      const isOwnPage = isTopFrame && header(request.headers, 'origin') === origin;
      if (!isOwnPage || request.method !== 'POST') return respond(requestId, refused);
      const body = Buffer.from(handlers.answer(bodyOf(paused)));
      respond(requestId, { status: 200, headers: { 'cache-control': 'no-store' }, body });
    } else {
      void handlers
        .readFile(request.url)
        .then((file) => respond(requestId, isTopPage ? ownPage(file) : withContentPolicy(file)));
    }
  }

  function lead(requestId: string, led?: PictureRequest): void {
    if (!led) return session.post('Fetch.continueRequest', { requestId });
    if (isOfLostService(led.url)) {
      return session.post('Fetch.failRequest', { requestId, errorReason: 'ConnectionRefused' });
    }
    const headers = Object.entries(led.headers).map(([name, value]) => ({ name, value }));
    session.post('Fetch.continueRequest', { requestId, url: led.url, headers });
  }

  const respond = (requestId: string, file: PageFile) => fulfill(session, requestId, file);
  const ownPage = (file: PageFile): PageFile => {
    const { headers, ...rest } = withContentPolicy(file);
    return { ...rest, headers: { ...headers, ...visitHeader(handlers.announceVisit()) } };
  };
}

/** Whoever has put a picture into a note: it is the window that draws it. */
async function passPicture(session: Session, paused: PausedRequest): Promise<void> {
  const { requestId, responseStatusCode: status = 0, responseHeaders = [] } = paused;
  const headers = new Headers(
    responseHeaders.map(({ name, value }): [string, string] => [name, value]),
  );
  const isDrawn = status < 300 && /svg|multipart/i.test(headers.get('content-type') ?? '');
  if (!isDrawn) return session.post('Fetch.continueRequest', { requestId });
  const body = await readBody(session, requestId);
  if ((await weighPicture(body.toString())) > HEAVIEST_PICTURE) {
    return session.post('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' });
  }
  headers.delete('content-encoding');
  fulfill(session, requestId, { status, headers: Object.fromEntries(headers), body });
}

/** An endless one only to the length that is too much for a picture. */
async function readBody(session: Session, requestId: string): Promise<Buffer> {
  const open = 'Fetch.takeResponseBodyAsStream';
  const { stream: handle } = await session.send<{ stream: string }>(open, { requestId });
  let body = Buffer.alloc(0);
  for (let isAtEnd = false; !isAtEnd && body.length <= LONGEST_PICTURE;) {
    const part = await session.send<StreamPart>('IO.read', { handle });
    body = Buffer.concat([body, Buffer.from(part.data, part.base64Encoded ? 'base64' : 'utf8')]);
    isAtEnd = part.eof;
  }
  session.post('IO.close', { handle });
  return body;
}

/**
 * Shows a page of the program's own where the browser would tell of a broken line in its words.
 * A frame that a server sends out of the web against its page's policy would end the whole browser.
 * Only the browser's own session sees the frames of other sites.
 */
export function mendDocuments(browser: Session, isTopFrame: (frameId: string) => boolean): void {
  browser.on<PausedRequest>('Fetch.requestPaused', (paused) => {
    const { requestId, frameId, responseErrorReason: failure } = paused;
    if (failure && !/^(Aborted|AccessDenied|Blocked)/.test(failure)) {
      fulfill(browser, requestId, unreachablePage);
    } else if (!isTopFrame(frameId) && redirectOutOfTheWeb(paused)) {
      browser.post('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' });
    } else browser.post('Fetch.continueRequest', { requestId });
  });
  browser.post('Fetch.enable', {
    patterns: [{ urlPattern: '*', resourceType: 'Document', requestStage: 'Response' }],
  });
}

function fulfill(session: Session, requestId: string, file: PageFile): void {
  session.post('Fetch.fulfillRequest', {
    requestId,
    responseCode: file.status,
    responseHeaders: Object.entries(file.headers).map(([name, value]) => ({ name, value })),
    body: file.body.toString('base64'),
  });
}

const refused: PageFile = { status: 403, headers: {}, body: Buffer.alloc(0) };

/** A redirect to an address that no page of the web has: such ones are calls to the program. */
function redirectOutOfTheWeb(paused: PausedRequest): string | undefined {
  const { responseStatusCode: status = 0, responseHeaders = [], request } = paused;
  const location = responseHeaders.find(({ name }) => name.toLowerCase() === 'location')?.value;
  if (status < 300 || status > 399 || !location) return undefined;
  if (!URL.canParse(location, request.url)) return undefined;
  const target = new URL(location, request.url);
  return /^https?:$/.test(target.protocol) ? undefined : target.href;
}

function bodyOf({ request }: PausedRequest): string {
  if (!request.postDataEntries) return request.postData ?? '';
  const parts = request.postDataEntries.map(({ bytes }) => Buffer.from(bytes ?? '', 'base64'));
  return Buffer.concat(parts).toString('utf8');
}

function header(headers: Record<string, string>, name: string): string | undefined {
  return Object.entries(headers).find(([key]) => key.toLowerCase() === name)?.[1];
}
