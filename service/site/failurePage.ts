import { answerText } from '../http/bodies';
import { showMessage, type Visitor } from './layout';

/** Tells why a request came to nothing: programs by `text`, people at a browser by a page. */
export function answerFailure(visit: Visitor, status: number, text: string): void {
  const { accept, 'sec-fetch-dest': place = 'document' } = visit.request.headers;
  if (place !== 'document' || !accept?.includes('text/html')) {
    return answerText(visit.response, status, text);
  }
  showMessage(visit, status, status === 404 ? '页面不存在或已失效' : '页面打开失败，请稍后重试');
}
